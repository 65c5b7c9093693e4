import type { TranslateService } from '@ngx-translate/core';

import { localFaults } from '../../src/app/pages/mst/sto/sto-list-data';
import { insert } from '../../src/testing/rows';
import { aloneFor, db, holdAccount } from './account-page';

const FAULTS = 2000;

/** Makes this address a device with 2,000 faults. */
export async function prepare(url: string): Promise<void> {
  await holdAccount(url);
  const ids = async (sql: string) =>
    (await db.query<{ id: number }>({ sql, parameters: [] })).rows.map(({ id }) => id);
  const objects = await ids('SELECT id FROM vrk_objekte');
  const prios = await ids('SELECT id FROM vrk_prioritaeten WHERE typ = 1');
  const rooms = await ids('SELECT id FROM vrk_raumbuch WHERE geschoss > 0');
  const faults = Array.from({ length: FAULTS }, (_, i) => ({
    id: 1_000_000 + i,
    objekt_id: objects[i % objects.length],
    raum_id: rooms[i % rooms.length],
    beschreibung: `Leuchte ${(i * 7919) % FAULTS} flackert`,
    datum: `2027-03-${10 + (i % 20)} 08:00:00`,
    st_prioritaet: `${prios[i % prios.length]}`,
  }));
  await insert(db, 'vrk_stoerung', ...faults);
}

/** How long SQLite alone takes for what the page reads. */
export function alone(): Promise<number> {
  // it has nothing to translate
  return aloneFor((reader) => localFaults(reader, {} as TranslateService));
}
