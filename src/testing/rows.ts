import type { Db } from '../app/services/db/db.service';
import { columnsOf, type NewRow, type TableName, TABLES } from '../app/services/db/schema';
import { insertMany } from '../app/services/db/statements';

/** Puts rows on the device, each with what the test needs of it. */
export async function insert<T extends TableName>(
  db: Db,
  table: T,
  ...rows: Partial<NewRow<T>>[]
): Promise<void> {
  await db.querybatch(rows.map((given) => insertMany(table, [row(table, given)])));
}

/** A whole row: what isn't given and the table wants is 0 or empty. */
export function row<T extends TableName>(table: T, given: Partial<NewRow<T>>): NewRow<T> {
  const columns: Record<string, { sql: string }> = TABLES[table].columns;
  const wanted = columnsOf(table).filter((name) => /NOT NULL$/.test(columns[name].sql));
  const blank = wanted.map((name) => [name, /^(INTEGER|REAL)/.test(columns[name].sql) ? 0 : '']);
  return { ...Object.fromEntries(blank), ...given };
}
