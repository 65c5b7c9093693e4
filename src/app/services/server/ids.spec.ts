import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import type { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { getlastID, setlastID } from './ids';

let db: DbService;
beforeEach(() => (db = testDatabase()));

it('starts at 1000000, above what is there, and goes on from the counter', async () => {
  await insert(db, 'vrk_zustandsbewertung', { zb_id: 12 });
  await insert(db, 'vrk_tx', { tx_id: 1000041 });
  expect(await getlastID(db, 'vrk_zustandsbewertung')).toBe(1000000);
  expect(await getlastID(db, 'vrk_tx')).toBe(1000042);
  await setlastID(db, 'vrk_tx', 1000100);
  expect(await getlastID(db, 'vrk_tx')).toBe(1000101);
});

it('gives no new check the number of a deleted one that a defect still names', async () => {
  await insert(db, 'vrk_mangel', { id: 1000000, qc_id: 1000007 });
  expect(await getlastID(db, 'vrk_raumbuch_quickcheck')).toBe(1000008);
});

it('hands overlapping askers ids of their own, also from inside a transaction', async () => {
  const inTransaction = db.transaction(async (tx) => [
    await getlastID(tx, 'vrk_ticket'),
    await getlastID(tx, 'vrk_ticket', 10),
  ]);
  const outside = [getlastID(db, 'vrk_ticket', 5), getlastID(db, 'vrk_ticket')];
  expect(await inTransaction).toEqual([1000000, 1000001]);
  expect(await Promise.all(outside)).toEqual([1000011, 1000016]);
});

it('stops the caller when there is no id to give, and leaves the counter alone', async () => {
  await getlastID(db, 'vrk_ticket');
  const refuse =
    'CREATE TRIGGER full BEFORE UPDATE ON vrk_lastids BEGIN SELECT raise(ABORT, "full"); END';
  await db.query({ sql: refuse.replaceAll('"', "'"), parameters: [] });
  await expect(getlastID(db, 'vrk_ticket')).rejects.toThrow('full');
  const { rows } = await db.query(qb.selectFrom('vrk_lastids').select('lastid'));
  expect(rows).toEqual([{ lastid: 1000000 }]);
});
