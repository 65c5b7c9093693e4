import { type Entries, type RecordInsert, rowOf, type Source } from '../../platform/sqlite/records';
import { type ColumnName, keyColumn, type TableName, TABLES } from './schema';
import { insertText, type ManyRows } from './statements';
import type { Column } from './tables/columns';

/** A list in a reply of the server whose records fill a table. */
export interface ReplyList<T extends TableName = TableName> {
  readonly table: T;
  readonly columns: readonly string[];
  readonly insert: RecordInsert;
}

/** The names in a text with blanks between them. */
export type Names<Text extends string> = Text extends `${infer Name} ${infer More}`
  ? Name | Names<More>
  : Text;

/** Where a column takes its value when it isn't the entry of the same name, or is none. */
export type Sources<T extends TableName> = Partial<Record<ColumnName<T>, string | Partial<Source>>>;

/**
 * Names the columns that a list brings, with blanks between them. Every other column gets its
 * default, and so does one whose entry a record lacks.
 */
export function replyList<T extends TableName, const Columns extends string>(
  list: string,
  table: T,
  columns: (Names<Columns> extends ColumnName<T> ? Columns : ColumnName<T>) | ColumnName<T>[],
  other: Sources<T> = {},
): ReplyList<T> {
  const brought = typeof columns === 'string' ? columns.split(' ') : columns;
  const names = [...new Set([...brought, ...Object.keys(other)])] as ColumnName<T>[];
  const given: Readonly<Record<string, string | Partial<Source> | undefined>> = other;
  const values = names.map((name) => {
    const source = given[name] ?? {};
    const own = typeof source === 'string' ? { from: [source] } : source;
    return { from: [name], ...whenMissing(table, name), ...own };
  });
  return { table, columns: names, insert: { list, sql: insertText(table, names), values } };
}

/**
 * For single records that come anew. One that is here already keeps what the list doesn't bring.
 */
export function putRecords(
  { table, columns, insert }: ReplyList,
  records: readonly Entries[],
): ManyRows {
  const changes = columns.map((column) => `"${column}" = excluded."${column}"`);
  return {
    sql: `${insert.sql} ON CONFLICT (${keyColumn(table)}) DO UPDATE SET ${changes.join(', ')}`,
    rows: records.map((record) => rowOf(record, insert.values)),
  };
}

/** What a column holds where its entry is missing. */
export function whenMissing(table: TableName, name: string): Omit<Source, 'from'> {
  const columns: Readonly<Record<string, Column<unknown>>> = TABLES[table].columns;
  const { sql, preset } = columns[name];
  const nullable = !sql.includes('NOT NULL') || sql.includes('PRIMARY KEY');
  const blank = /^(INTEGER|REAL)/.test(sql) ? 0 : '';
  return { nullable, missing: preset ?? (nullable ? null : blank) };
}
