import { sql } from 'kysely';

import type { Entries } from '../../platform/sqlite/records';
import type { Db, DbService } from '../db/db.service';
import { putRecords } from '../db/reply-list';
import { among, qb } from '../db/statements';
import { INVENTORY, INVENTORY_RESULT } from '../records/equipment';
import type { Server } from '../server/call';
import type { Delivery } from '../transfer/download/delivery';
import { countResults } from './results';

interface Reply {
  readonly datainventur: readonly Entries[];
  /** May be missing where there are no results. */
  readonly datainventurdetail?: readonly Entries[] | null;
}

interface Inventories extends Delivery {
  /** Of these it is known what others have counted, though that may be nothing. */
  readonly known: readonly number[];
}

const INVENTORIES = INVENTORY.replyList('datainventur', { online_id: 'id' });
const RESULTS = INVENTORY_RESULT.replyList('datainventurdetail', {
  online_inventur_id: 'inventur_id',
});

/** Those that somebody has counted in on this device: only what he said of an item names him. */
const COUNTED = qb
  .selectFrom('vrk_equipment_inventur_detail')
  .select('inventur_id')
  .where('bearbeiter', '>', 0);

/**
 * Asks the server for inventories with their results. Runs in `DownloadRoad.go`. What was counted here
 * stays, and what others have counted comes to it.
 */
export async function fetchInventories(
  server: Server,
  ids: readonly number[],
): Promise<Inventories> {
  const { datainventur, datainventurdetail } = await server.call<Reply>(
    'downloadInventur',
    {},
    { body: { data1: ids }, lists: ['datainventur'], mayLack: ['datainventurdetail'] },
  );
  const came = datainventur.map(({ id }) => Number(id));
  const results = datainventurdetail ?? [];
  const keyOf = ({ inventur_id, equipment_id }: Entries) => `${inventur_id} ${equipment_id}`;
  return {
    known: datainventurdetail ? ids : came,
    clashes: (db) => counted(db, came),
    async store(tx, stay) {
      const { rows } = await tx.query(COUNTED.select('equipment_id'));
      const here = new Set(rows.map(keyOf));
      await tx.querybatch([
        qb
          .deleteFrom('vrk_equipment_inventur_detail')
          .where(sql`inventur_id || ' ' || equipment_id`, 'in', among(results.map(keyOf)))
          .where('bearbeiter', '=', 0),
        putRecords(
          INVENTORIES,
          datainventur.filter(({ id }) => !stay.has(Number(id))),
        ),
        putRecords(
          RESULTS,
          results.filter((result) => !here.has(keyOf(result))),
        ),
        countResults('SELECT value FROM json_each(?)', [JSON.stringify([...stay])]),
      ]);
      return { count: came.length, pictures: [] };
    },
  };
}

/**
 * An upload takes the place of all results on the server: those of others have to be among them.
 * Completes with the inventories that may go up.
 */
export async function fetchOthersResults(
  server: Server,
  db: DbService,
  ids: readonly number[],
): Promise<readonly number[]> {
  const { known, clashes, store } = await fetchInventories(server, ids);
  const stay = new Set((await clashes(db)).map(({ online_id }) => online_id));
  await db.transaction((tx) => store(tx, stay));
  return known;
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
