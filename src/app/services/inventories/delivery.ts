import type { Entries } from '../../platform/sqlite/records';
import type { Db } from '../db/db.service';
import { putRecords, replyList } from '../db/reply-list';
import { among, qb } from '../db/statements';
import type { Server } from '../server/call';
import type { Delivery } from '../transfer/delivery';

interface Reply {
  readonly datainventur: readonly Entries[];
  readonly datainventurdetail: readonly Entries[];
}

const INVENTORIES = replyList(
  'datainventur',
  'vrk_equipment_inventur',
  'id bezeichnung objekt_id ultimatum_ist ok nok',
  { online_id: 'id' },
);
const RESULTS = replyList(
  'datainventurdetail',
  'vrk_equipment_inventur_detail',
  'inventur_id objekt_id gebaeude_id geschoss raum_id equipment_id vorhanden bemerkung',
  { online_inventur_id: 'inventur_id' },
);

/** Those that somebody has counted in on this device: only a count stores who did it. */
export const COUNTED = qb
  .selectFrom('vrk_equipment_inventur_detail')
  .select('inventur_id')
  .where('bearbeiter', '>', 0);

/** Asks the server for inventories with their results. Runs in `DownloadRoad.go`. */
export async function fetchInventories(server: Server, ids: readonly number[]): Promise<Delivery> {
  const { datainventur, datainventurdetail } = await server.call<Reply>(
    'downloadInventur',
    {},
    { body: { data1: ids }, lists: ['datainventur', 'datainventurdetail'] },
  );
  const came = datainventur.map(({ id }) => Number(id));
  const of = (stay: ReadonlySet<number>, records: readonly Entries[], inventory: string) =>
    records.filter((record) => !stay.has(Number(record[inventory])));
  return {
    clashes: (db) => counted(db, came),
    async store(tx, stay) {
      const fresh = came.filter((id) => !stay.has(id));
      await tx.querybatch([
        qb.deleteFrom('vrk_equipment_inventur_detail').where('inventur_id', 'in', among(fresh)),
        putRecords(INVENTORIES, of(stay, datainventur, 'id')),
        putRecords(RESULTS, of(stay, datainventurdetail, 'inventur_id')),
      ]);
      return { count: came.length, locks: { inventur: came }, pictures: [] };
    },
  };
}

async function counted(db: Db, ids: readonly number[]) {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_equipment_inventur')
      .select(['id', 'bezeichnung'])
      .where('id', 'in', among(ids))
      .where('id', 'in', COUNTED),
  );
  return rows.map(({ id, bezeichnung }) => ({
    online_id: id,
    name: bezeichnung ?? '',
    changed: true,
  }));
}
