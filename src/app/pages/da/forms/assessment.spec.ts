/*
 * Follows installation 8 through checkzb and assess on one database, where the order of the calls
 * matters: bw turns true only after assess has stored it. Of the three rows for object 1, checkzb
 * has to pass over 3 and 4.
 */
import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { assess } from '../../../services/evaluation/checks/assessed';
import { checkzb } from './assessment';

it('an installation becomes an element of the assessment once, if its object has one', async () => {
  const db = testDatabase();
  await insert(
    db,
    'vrk_zustandsbewertung',
    { zb_id: 3, objekt_id: 1, zb_typ: 'anlage', online_id: -70 },
    { zb_id: 4, objekt_id: 1, zb_typ: 'raum' },
    { zb_id: 5, objekt_id: 1, zb_typ: 'anlage', elemente: '["7"]' },
  );
  expect(await checkzb(db, 8, 1)).toEqual({ id: 5, bw: false });
  // 8 is given twice and 7 is an element already: each call succeeds, yet the stored list grows by
  // one entry.
  for (const id of [8, 8, 7]) expect(await assess(db, 5, [id])).toBe(true);
  expect(await checkzb(db, 8, 1)).toEqual({ id: 5, bw: true });
  const { rows } = await db.query({
    sql: 'SELECT elemente FROM vrk_zustandsbewertung WHERE zb_id = 5',
    parameters: [],
  });
  expect(rows).toEqual([{ elemente: '["7","8"]' }]);
  expect([await checkzb(db, 8, 2), await assess(db, 6, [8])]).toEqual([undefined, false]);
});
