import {
  type Compilable,
  DummyDriver,
  type Expression,
  Kysely,
  sql,
  SqliteAdapter,
  SqliteIntrospector,
  SqliteQueryCompiler,
} from 'kysely';

import type { ManyRows, SqlValue, Statement } from '../../platform/sqlite/statement.ts';
import { columnsOf, type NewRow, type Schema, TABLES, type TableName } from './schema.ts';
import type { Column } from './tables/columns.ts';

export type { ManyRows, ResultSet, SqlValue, Statement } from '../../platform/sqlite/statement.ts';

/** Builds typed statements and runs none: text and parameters go to the database service. */
export const qb = new Kysely<Schema>({
  dialect: {
    createAdapter: () => new SqliteAdapter(),
    createDriver: () => new DummyDriver(),
    createIntrospector: (db) => new SqliteIntrospector(db),
    createQueryCompiler: () => new SqliteQueryCompiler(),
  },
});

export type Query<Row = unknown> = Compilable<Row>;
export type BatchElement = Compilable<unknown> | Statement | ManyRows;

/** Ids of any number as one parameter: `where('id', 'in', among(ids))`. */
export function among<T extends SqlValue>(values: readonly T[]): Expression<T> {
  return sql<T>`(select value from json_each(${JSON.stringify(values)}))`;
}

/** Rows for one table. A column that a row leaves out gets its default, as in an insert of its own. */
export function insertMany<T extends TableName>(table: T, rows: readonly NewRow<T>[]): ManyRows {
  const given = new Set<string>();
  for (const row of rows) for (const column in row) given.add(column);
  const columns = columnsOf(table).filter((column) => given.has(column));
  const all: Record<string, Column<unknown>> = TABLES[table].columns;
  const presets = columns.map((column) => all[column].preset ?? null);
  return {
    sql: insertText(table, columns),
    rows: (rows as readonly Record<string, SqlValue | undefined>[]).map((row) =>
      columns.map((column, i) => {
        const value = row[column];
        return value === undefined ? presets[i] : value;
      }),
    ),
  };
}

/** One row of values for the columns. Their names come from the table list or the database itself. */
export function insertText(table: string, columns: readonly string[], verb = 'INSERT'): string {
  const names = columns.map((column) => `"${column}"`).join(', ');
  return `${verb} INTO ${table} (${names}) VALUES (${columns.map(() => '?').join(', ')})`;
}
