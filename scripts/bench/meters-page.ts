import { setBezeichnung } from '../../src/app/services/meters/designation';
import { stockRows } from '../../src/app/services/transfer/download/stock-rows';
import { insert } from '../../src/testing/rows';
import { aloneFor, db, holdAccount } from './account-page';

const METERS = 10_000;

/** Makes this address a device with the whole stock of 10,000 meters, 500 of them changed. */
export async function prepare(url: string): Promise<void> {
  await holdAccount(url);
  const { rows: rooms } = await db.query<{ raum_id: number; objekt_id: number; geb_id: number }>({
    sql: `SELECT R.id AS raum_id, R.objekt_id, F.gebaeude AS geb_id FROM vrk_raumbuch R
      JOIN vrk_raumbuch F ON F.id = R.geschoss`,
    parameters: [],
  });
  const reading = { ev_bemerkung: '', ev_zaehlerstand: '1234.50', online_id: '7', dif: '12.50' };
  const verbrauch = JSON.stringify(
    Array.from({ length: 12 }, (_, i) => ({
      id: `${i}`,
      ev_datum: `2026-${10 + (i % 3)}-01`,
      ...reading,
    })),
  );
  const meters = Array.from({ length: METERS }, (_, i) => ({
    ...rooms[i % rooms.length],
    id: 1_000_000 + i,
    online_id: i + 1,
    online: 0,
    in_bearbeitung: i % 20 ? 0 : 1,
    e_datensammler: `Z-${(i * 7919) % METERS}`,
    e_bezeichnung: 'Stromzähler',
    verbrauch,
  }));
  await insert(db, 'vrk_energie', ...meters);
  await db.query(
    setBezeichnung(
      'id',
      meters.map(({ id }) => id),
    ),
  );
}

/** How long SQLite alone takes for what the list reads at first, and with an empty filter. */
export async function alone(): Promise<[number, number]> {
  const list = {
    element: 'energie',
    columns: ['e_datensammler'],
    building: 'geb_id',
  } as const;
  const filter = { objekt_id: 0, gebaeude_id: 0 };
  return [
    await aloneFor((reader) => stockRows(reader, list, { ...filter, changed: 1 })),
    await aloneFor((reader) => stockRows(reader, list, { ...filter, changed: 0 })),
  ];
}
