import { columnsOf, type NewRow, type TableName, TABLES } from '../app/services/db/schema';

/** A row for a test: what it doesn't give and the table wants is 0 or empty. */
export function row<T extends TableName>(table: T, given: Partial<NewRow<T>>): NewRow<T> {
  const columns: Record<string, { sql: string }> = TABLES[table].columns;
  const wanted = columnsOf(table).filter((name) => /NOT NULL$/.test(columns[name].sql));
  const blank = wanted.map((name) => [name, /^(INTEGER|REAL)/.test(columns[name].sql) ? 0 : '']);
  return { ...Object.fromEntries(blank), ...given };
}
