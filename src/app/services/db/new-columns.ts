import { log } from '../log';
import type { Db } from './db.service';
import { whenMissing } from './reply-list';
import { type ColumnName, columnsOf, type TableName, TABLES } from './schema';
import type { Column } from './tables/columns';

/**
 * Adds the columns that an update of the app has brought: uploads name them before a download makes the
 * tables anew, and some tables no download makes. What SQLite refuses, such as a key, must not keep the
 * app from starting.
 */
export async function addNewColumns(db: Db, tables: readonly TableName[]): Promise<void> {
  for (const table of tables) {
    const { rows } = await db.query<{ name: string }>({
      sql: `SELECT name FROM pragma_table_info('${table}')`,
      parameters: [],
    });
    const there = new Set(rows.map(({ name }) => name));
    for (const column of columnsOf(table).filter((name) => !there.has(name)))
      await db
        .query({ sql: addition(table, column), parameters: [] })
        .catch((error) => log(`Neue Spalte ${table}.${column}`, error));
  }
}

/** The rows that are there need a value, also where the column has no default. */
function addition<T extends TableName>(table: T, name: ColumnName<T>): string {
  const columns: Readonly<Record<string, Column<unknown>>> = TABLES[table].columns;
  const { nullable, missing } = whenMissing(table, name);
  const { sql, preset } = columns[name];
  const value = nullable || preset !== undefined ? '' : ` DEFAULT '${missing}'`;
  return `ALTER TABLE ${table} ADD COLUMN "${name}" ${sql}${value}`;
}
