import type { Records } from '../../platform/sqlite/records';
import type { Db, Tx } from './db.service';
import { whenMissing } from './reply-list';
import { type TableName, TABLES } from './schema';
import { insertText } from './statements';

/** The tables of the account's data on this device, each with its columns. */
export type Tables = ReadonlyMap<string, readonly string[]>;

/** The rows of a table that go into a file: all, or those of a condition written by the app. */
export interface DumpedRows {
  readonly table: string;
  readonly where?: string;
  readonly columns?: readonly string[];
}

/** Rows in one piece of text, because Android hands over no more than two megabytes at once. */
const PIECE = 10;

/** The system's own table, which some devices have. */
export const FOREIGN = 'android_metadata';

/** What the server keeps for this device is no part of the account's data. */
const OF_DEVICE = 'lokal_locks' satisfies TableName;

export async function getTabellen(db: Db): Promise<Tables> {
  const { rows } = await db.query<{ name: string; column: string }>({
    sql: `SELECT T.name, C.name AS "column" FROM sqlite_master T, pragma_table_info(T.name) C
      WHERE T.type = 'table' ORDER BY T.name, C.cid`,
    parameters: [],
  });
  const tables = new Map<string, string[]>();
  for (const { name, column } of rows) {
    if (name !== FOREIGN && name !== OF_DEVICE)
      tables.set(name, [...(tables.get(name) ?? []), column]);
  }
  return tables;
}

/**
 * Rows as JSON: a list with an object for each table, which holds the table's rows under its name.
 * The database writes the text, so that many rows don't hold up the page.
 */
export async function dump(db: Db, parts: readonly DumpedRows[]): Promise<Blob> {
  const tables = await getTabellen(db);
  const lists: Blob[] = [];
  for (const { table, where = 'true', columns = tables.get(table) ?? [] } of parts) {
    const entries = columns.map((column) => `'${column}', "${column}"`);
    const { rows } = await db.query<{ records: string }>({
      sql: `SELECT json_group_array(json_object(${entries.join(', ')})) AS records
        FROM ${table} WHERE ${where} GROUP BY rowid / ${PIECE}`,
      parameters: [],
    });
    const text = rows.map((row) => row.records.slice(1, -1)).join();
    // One by one, because a browser takes its time to store a long text.
    lists.push(new Blob([lists.length ? ',' : '[', `{"${table}":[`, text, ']}']));
  }
  return new Blob([...lists, ']']);
}

/** What `restore` puts where; `into` is the table itself unless told otherwise. */
interface Restored {
  readonly table: string;
  readonly columns: readonly string[];
  readonly into?: string;
  readonly verb?: string;
}

/**
 * Puts a table's rows back. Its columns are named by the device, never by the file: where that is older
 * than an update of the app, what has come since is blank.
 */
export async function restore(
  tx: Tx,
  records: Records,
  { table, columns, into = table, verb }: Restored,
): Promise<void> {
  const list = records.lists[table];
  if (!list?.count) return;
  const own = table as TableName;
  const given = new Set(list.columns);
  // SQLite's own table and columns of an earlier version aren't in the list
  const names = columns.filter((name) => given.has(name) || name in (TABLES[own]?.columns ?? {}));
  const values = names.map((name) => ({
    from: [name],
    ...(given.has(name) ? { nullable: true } : whenMissing(own, name)),
  }));
  await tx.insertRecords(records, { list: table, sql: insertText(into, names, verb), values });
}
