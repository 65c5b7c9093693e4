import type { Files } from '../../../../platform/files';
import type { Db } from '../../../../services/db/db.service';
import { type TableName, TABLES } from '../../../../services/db/schema';
import { qb } from '../../../../services/db/statements';
import { ELEMENTS } from '../../../../services/elements/kinds';
import { FIRST_LOCAL_ID, highestID, setlastID } from '../../../../services/server/ids';

/** Sets the counters of local ids to the highest ids that are there. */
export function lastidsupdaten(db: Db, files: Files): Promise<void> {
  return setCounters(db, files, () => true);
}

/** Moves up the counters that lag behind, so that the next new record finds its id free. */
export function raiseCounters(db: Db, files: Files): Promise<void> {
  return setCounters(db, files, (highest, lastid) => highest > lastid);
}

async function setCounters(
  db: Db,
  files: Files,
  wanted: (highest: number, lastid: number) => boolean,
): Promise<void> {
  const folders = await photoFolders(files);
  const { rows } = await db.query(qb.selectFrom('vrk_lastids').select(['tabelle', 'lastid']));
  const counters = new Map(rows.map(({ tabelle, lastid }) => [tabelle as TableName, lastid]));
  for (const table of new Set([...counters.keys(), ...folders.keys()])) {
    if (!(table in TABLES)) continue;
    const highest = Math.max((await highestID(db, table)) ?? 0, folders.get(table) ?? 0);
    const lastid = counters.get(table);
    if (!highest || !wanted(highest, lastid ?? 0)) continue;
    if (lastid !== undefined) await setlastID(db, table, highest);
    else await db.query(qb.insertInto('vrk_lastids').values({ tabelle: table, lastid: highest }));
  }
}

/**
 * The highest ids of this device that folders of photos are named after, by table. When the app is
 * killed while it puts a photo away, the file stays behind: a new record must not find it.
 */
async function photoFolders(files: Files): Promise<Map<TableName, number>> {
  const highest = new Map<TableName, number>();
  for (const { table, bilder } of Object.values(ELEMENTS))
    for (const kind of bilder)
      for (const { name } of await files.list(`Tarvo/${kind}`)) {
        const id = Number(name.slice(1));
        if (id >= Math.max(FIRST_LOCAL_ID, highest.get(table) ?? 0)) highest.set(table, id);
      }
  return highest;
}
