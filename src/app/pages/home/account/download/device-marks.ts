import type { Db } from '../../../../services/db/db.service';
import type { TableName } from '../../../../services/db/schema';
import type { ManyRows, SqlValue } from '../../../../services/db/statements';
import { PLACE_KINDS, PLACES } from '../../../../services/elements/kinds';

/**
 * What only the device knows of records that the server sends anew: the photos that wait here, and
 * the layout that is in use. A row with the first column set has any.
 */
const MARKS: readonly (readonly [TableName, ...string[]])[] = [
  ...PLACE_KINDS.map((kind) => [PLACES[kind].table, 'bilder', 'bildernamen'] as const),
  ['vrk_druckerkonf', 'aktiv'],
];

/** Reads the marks now set and yields the statements that set them again. */
export async function marksAgain(db: Db): Promise<ManyRows[]> {
  const again: ManyRows[] = [];
  for (const [table, ...columns] of MARKS) {
    const { rows } = await db.query<Record<string, SqlValue>>({
      sql: `SELECT id, ${columns.join(', ')} FROM ${table} WHERE ${columns[0]} > 0`,
      parameters: [],
    });
    again.push({
      sql: `UPDATE ${table} SET ${columns.map((column) => `${column} = ?`).join(', ')} WHERE id = ?`,
      rows: rows.map((row) => [...columns, 'id'].map((column) => row[column])),
    });
  }
  return again;
}
