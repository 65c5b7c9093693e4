import { insert } from '../../../testing/rows';
import { testDatabase } from '../../../testing/database';
import { qb } from '../db/statements';
import { spezBereinigen } from './deletions';

it('keeps the values of objects in data collection and all that was not sent', async () => {
  const db = testDatabase();
  const known = { online_id: 1, objekt_id: 1, in_bearbeitung: 0 };
  await insert(db, 'vrk_objekte', { id: 1, in_bearbeitung: 0 }, { id: 2, in_bearbeitung: 1 });
  await insert(
    db,
    'vrk_raumbuch',
    { ...known, id: 1 },
    { ...known, id: 2, in_bearbeitung: 1 },
    { ...known, id: 3, online_id: 0 },
    { ...known, id: 4, objekt_id: 2 },
  );
  await insert(
    db,
    'vrk_anlagen',
    { ...known, id: 1 },
    { ...known, id: 2, in_bearbeitung: 1 },
    { ...known, id: 4, objekt_id: 2 },
  );
  await insert(
    db,
    'vrk_anlagen_teile',
    { id: 1, online_id: 1, anlage_id: 1 },
    { id: 2, online_id: 2, anlage_id: 2 },
    { id: 3, online_id: 0, anlage_id: 1 },
    { id: 4, online_id: 4, anlage_id: 4 },
  );
  const tables = [
    'vrk_spezifikation_value_raum',
    'vrk_spezifikation_value_anlagen',
    'vrk_spezifikation_value_bauteile',
  ] as const;
  const values = [0, 1, 2, 3, 4].map((target_id) => ({ target_id, spez_id: 1, value: 'x' }));
  for (const table of tables) await insert(db, table, ...values);

  await spezBereinigen(db);
  for (const table of tables) {
    const { rows } = await db.query(qb.selectFrom(table).select('target_id'));
    expect(rows.map(({ target_id }) => target_id)).toEqual([0, 2, 3, 4]);
  }
});
