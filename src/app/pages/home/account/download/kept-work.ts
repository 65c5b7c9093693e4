import type { Files } from '../../../../platform/files';
import type { Records } from '../../../../platform/sqlite/records';
import type { Db, DbService, Tx } from '../../../../services/db/db.service';
import { dump, type DumpedRows, restore } from '../../../../services/db/dump';
import {
  columnsOf,
  TABLE_NAMES,
  type TableName,
  tablesOfReset,
} from '../../../../services/db/schema';
import { PLACE_KINDS, type PlaceKind, PLACES } from '../../../../services/elements/kinds';
import { isTold } from '../../../../services/elements/spez';
import { AHEAD } from '../../../../services/elements/upload-state';
import { ACCOUNT_LISTS } from './account-lists';
import { checkData } from './unsent-work';

/** Of a record that the server sent all the same, the one from here stays. */
const REPLACE = 'INSERT OR REPLACE';

const VALUES = ['target_id', 'spez_id', 'online_id', 'value'];

/**
 * Saves unsent work in files of its own, while the account's tables are made anew. Without any such
 * work there are no files.
 */
export async function keepWork(db: Db, files: Files): Promise<Blob[]> {
  if (!(await checkData(db))) return [];
  const kept = { 'dataf.json': moduleParts(), 'dataa.json': PLACE_KINDS.flatMap(collectedParts) };
  const saved: Blob[] = [];
  for (const [name, parts] of Object.entries(kept)) {
    await files.write(name, await dump(db, parts));
    saved.push(await files.read(name));
  }
  return saved;
}

/** By table the server's ids of what comes back from the files: its reply leaves them out. */
export async function keptIds(db: Db): Promise<Record<string, readonly number[]>> {
  const ids: Record<string, readonly number[]> = {};
  for (const { table, where } of PLACE_KINDS.flatMap(collectedParts)) {
    const { rows } = await db.query<{ online_id: number }>({
      sql: `SELECT online_id FROM ${table} WHERE (${where}) AND online_id > 0`,
      parameters: [],
    });
    ids[table] = rows.map(({ online_id }) => online_id);
  }
  return ids;
}

/** Puts the work of one file into the fresh tables. */
export async function restoreWork(db: DbService, tx: Tx, file: Blob): Promise<void> {
  const owners = new Map<TableName, TableName>(
    PLACE_KINDS.map((kind) => [PLACES[kind].values, PLACES[kind].table]),
  );
  await db.withRecords(file, async (records) => {
    // An update of the app may have brought other tables and columns.
    for (const table of TABLE_NAMES) {
      const owner = owners.get(table);
      // what comes with its record is the latest
      if (owner) await restoreValues(tx, records, table, owner in records.lists);
      else await restore(tx, records, { table, columns: columnsOf(table), verb: REPLACE });
    }
  });
}

/** The wipe of the device calls it: kept work and backups name all that the account holds. */
export async function removeAccountFiles(
  files: Files,
  which = /^(data[af]\.|bkp_|bilder_)/,
): Promise<void> {
  for (const { name, isFile } of await files.list(''))
    if (isFile && which.test(name)) await files.removeFile(name);
}

/** The modules' work: whatever lies in tables that the server's reply doesn't fill. */
function moduleParts(): DumpedRows[] {
  const filled = new Set<TableName>(ACCOUNT_LISTS.map(([{ table }]) => table));
  const tables = tablesOfReset(2).filter((table) => !filled.has(table));
  return tables.map((table) => ({ table }));
}

function collectedParts(kind: PlaceKind): DumpedRows[] {
  const { table, values } = PLACES[kind];
  const where = AHEAD[kind];
  const ofThem = `${isTold(kind)} AND target_id IN (SELECT id FROM ${table} WHERE ${where})`;
  return [
    { table, where },
    { table: values, where: ofThem, columns: VALUES },
  ];
}

/** The server may have sent the same fields, with ids of its own: each keeps one value. */
async function restoreValues(
  tx: Tx,
  records: Records,
  table: TableName,
  latest: boolean,
): Promise<void> {
  if (!records.lists[table]?.count) return;
  const names = VALUES.join(', ');
  const fields = (of: string) => `(target_id, spez_id) IN (SELECT target_id, spez_id FROM ${of})`;
  await tx.querybatch([statement(`CREATE TEMP TABLE kept_values (${names})`)]);
  await restore(tx, records, { table, columns: VALUES, into: 'kept_values' });
  await tx.querybatch([
    statement(`DELETE FROM ${latest ? table : 'kept_values'}
      WHERE ${fields(latest ? 'kept_values' : table)}`),
    statement(`INSERT INTO ${table} (${names}) SELECT ${names} FROM kept_values`),
    statement('DROP TABLE kept_values'),
  ]);
}

const statement = (sql: string) => ({ sql, parameters: [] });
