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

import { columnsOf, type NewRow, type Schema, type TableName } from './schema.ts';

/** Builds typed statements and runs none: text and parameters go to the database service. */
export const qb = new Kysely<Schema>({
  dialect: {
    createAdapter: () => new SqliteAdapter(),
    createDriver: () => new DummyDriver(),
    createIntrospector: (db) => new SqliteIntrospector(db),
    createQueryCompiler: () => new SqliteQueryCompiler(),
  },
});

export type SqlValue = string | number | null;

export interface Statement {
  readonly sql: string;
  readonly parameters: readonly unknown[];
}

/** One statement run for each row of values, prepared once. */
export interface ManyRows {
  readonly sql: string;
  readonly rows: readonly (readonly SqlValue[])[];
}

export interface ResultSet<Row> {
  readonly rows: Row[];
  /** The key of the inserted row; 0 when none was inserted. */
  readonly insertId: number;
  /** How many rows the statement wrote or deleted. */
  readonly changes: number;
}

export type Query<Row = unknown> = Compilable<Row>;
export type BatchElement = Compilable<unknown> | Statement | ManyRows;

/** Ids of any number as one parameter: `where('id', 'in', among(ids))`. */
export function among<T extends SqlValue>(values: readonly T[]): Expression<T> {
  return sql<T>`(select value from json_each(${JSON.stringify(values)}))`;
}

/** Rows for one table; columns that no row gives keep their default. */
export function insertMany<T extends TableName>(table: T, rows: readonly NewRow<T>[]): ManyRows {
  const given = new Set(rows.flatMap((row) => Object.keys(row)));
  const columns = columnsOf(table).filter((column) => given.has(column));
  const names = columns.map((column) => `"${column}"`).join(', ');
  return {
    sql: `INSERT INTO ${table} (${names}) VALUES (${columns.map(() => '?').join(', ')})`,
    rows: rows.map((row) =>
      columns.map((column) => (row as Record<string, SqlValue | undefined>)[column] ?? null),
    ),
  };
}
