import type { Db } from '../../../../services/db/db.service';
import { TABLES, type TableName } from '../../../../services/db/schema';
import { qb } from '../../../../services/db/statements';
import { highestID, setlastID } from '../../../../services/server/ids';

/** Sets the counters of local ids to the highest ids that are there. */
export function lastidsupdaten(db: Db): Promise<void> {
  return setCounters(db, () => true);
}

/** Moves up the counters that lag behind, so that the next new record finds its id free. */
export function raiseCounters(db: Db): Promise<void> {
  return setCounters(db, (highest, lastid) => highest > lastid);
}

async function setCounters(
  db: Db,
  wanted: (highest: number, lastid: number) => boolean,
): Promise<void> {
  const { rows } = await db.query(qb.selectFrom('vrk_lastids').select(['tabelle', 'lastid']));
  for (const { tabelle, lastid } of rows) {
    if (!tabelle || !(tabelle in TABLES)) continue;
    const highest = await highestID(db, tabelle as TableName);
    if (highest !== null && wanted(highest, lastid)) {
      await setlastID(db, tabelle as TableName, highest);
    }
  }
}
