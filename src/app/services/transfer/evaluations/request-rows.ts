import type { Db } from '../../db/db.service';
import type { ColumnName, Row, TableName } from '../../db/schema';

/**
 * Reads what goes up with evaluations: the rows of a table that name one of them in the column, and
 * fulfil the condition.
 */
export const requestRows =
  (db: Db, ids: readonly number[]) =>
  async <T extends TableName>(
    table: T,
    column: ColumnName<T>,
    which = 'true',
  ): Promise<Row<T>[]> => {
    const sql = `SELECT * FROM ${table}
      WHERE ${column} IN (SELECT value FROM json_each(?)) AND ${which} ORDER BY rowid`;
    return (await db.query<Row<T>>({ sql, parameters: [JSON.stringify(ids)] })).rows;
  };
