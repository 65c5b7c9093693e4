import type { Db } from './db.service';
import type { TableName } from './schema';

/** Does the table hold any row that meets the condition? */
export async function hasRows(db: Db, table: TableName, condition = 'true'): Promise<boolean> {
  const { rows } = await db.query({
    sql: `SELECT 1 FROM ${table} WHERE ${condition} LIMIT 1`,
    parameters: [],
  });
  return rows.length > 0;
}
