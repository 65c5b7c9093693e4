import { testDatabase } from '../../../../testing/database';
import { A, B, C } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import type { DbService } from '../../db/db.service';
import { replyList } from '../../db/reply-list';
import { recordDelivery, type RecordReply } from './record-delivery';

let db: DbService;
beforeEach(() => (db = testDatabase()));

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;

async function keep(reply: RecordReply) {
  const delivery = recordDelivery(reply);
  const found = await delivery.clashes(db);
  const stay = new Set(found.map(({ online_id }) => online_id));
  return { found, stored: await db.transaction((tx) => delivery.store(tx, stay)) };
}

it('leaves what is marked as changed, and replaces the others under their ids', async () => {
  await insert(
    db,
    'vrk_energie',
    { id: A, online_id: 1, e_bezeichnung: 'mine', in_bearbeitung: 1 },
    { id: B, online_id: 2, e_bezeichnung: 'old' },
  );
  await insert(db, 'vrk_energie_spez', { target_id: A, value: 'mine' }, { target_id: B });
  const ids = ['1', '2', '3'];
  const { found, stored } = await keep({
    kind: 'energie',
    columns: replyList('dataeq', 'vrk_energie', 'id online_id e_bezeichnung'),
    records: ids.map((online_id) => ({ id: 9, online_id, e_bezeichnung: `new ${online_id}` })),
    values: ids.map((e_id) => ({ e_id, spez: '7', value: `new ${e_id}` })),
    owner: 'e_id',
  });
  expect(found).toEqual([{ online_id: 1, name: 'mine', changed: true }]);
  expect(stored).toEqual({ count: 3, pictures: [] });
  const rows = [
    [A, 'mine'],
    [B, 'new 2'],
    [C, 'new 3'],
  ];
  const named = (list: Record<string, unknown>[]) => list.map(({ id, name }) => [id, name]);
  expect(named(await sql('SELECT id, e_bezeichnung AS name FROM vrk_energie'))).toEqual(rows);
  const values = 'SELECT target_id AS id, value AS name FROM vrk_energie_spez ORDER BY target_id';
  expect(named(await sql(values))).toEqual(rows);
});

it('keeps the ids of the server where records have them', async () => {
  const stock: RecordReply = {
    kind: 'equipment',
    serverIds: true,
    columns: replyList('dataeq', 'vrk_equipment', 'id online_id bezeichnung'),
    // one without a server id would go up as a new one
    records: [{ online_id: 12, bezeichnung: 'Leiter' }, { bezeichnung: 'Eimer' }],
  };
  await keep(stock);
  expect((await keep(stock)).stored).toEqual({ count: 1, pictures: [] });
  expect(await sql('SELECT id, online_id FROM vrk_equipment')).toEqual([{ id: 12, online_id: 12 }]);

  // one that came otherwise has the number of the next
  await insert(db, 'vrk_equipment', { id: 13, online_id: 5 });
  await keep({ ...stock, records: [{ online_id: 13 }, { online_id: 14 }] });
  expect(await sql('SELECT id, online_id FROM vrk_equipment ORDER BY id')).toEqual([
    { id: 12, online_id: 12 },
    { id: 13, online_id: 5 },
    { id: 14, online_id: 14 },
    { id: A, online_id: 13 },
  ]);
});
