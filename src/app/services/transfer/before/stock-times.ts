import type { Db } from '../../db/db.service';
import type { Server } from '../../server/call';
import { sentRecords } from '../download/sent-records';

/**
 * Those of the items that somebody else has edited on the server since the whole stock came from there.
 * Forms leave the time that came with an item.
 */
export async function editedInStock(
  db: Db,
  server: Server,
  items: readonly { readonly id: number; readonly online_id: number }[],
  userId: number,
): Promise<ReadonlySet<number>> {
  const ids = items.map(({ online_id }) => online_id);
  const { dataeq } = await sentRecords(server, 'downloadEq', ids);
  const others = dataeq
    .filter((item) => Number(item['bearbeitet_von']) !== userId)
    .map((item) => [item['id'], item['zeitstempel']]);
  const { rows } = await db.query<{ id: number }>({
    sql: `SELECT item.id FROM vrk_equipment item JOIN json_each(?) there
      ON item.online_id = there.value ->> 0 AND item.zeitstempel <> there.value ->> 1`,
    parameters: [JSON.stringify(others)],
  });
  return new Set(rows.map(({ id }) => id));
}
