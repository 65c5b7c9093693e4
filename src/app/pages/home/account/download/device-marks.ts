import type { Db } from '../../../../services/db/db.service';
import type { TableName } from '../../../../services/db/schema';
import type { ManyRows, SqlValue } from '../../../../services/db/statements';

/**
 * What only the device knows of records that the server sends anew. Without its mark a changed
 * record would never release its photos and its lock. A row with the first column set has any.
 */
const MARKS: Partial<Record<TableName, readonly string[]>> = {
  vrk_raumbuch: ['in_bearbeitung', 'bilder', 'bildernamen'],
  vrk_anlagen: ['in_bearbeitung', 'bilder', 'bildernamen'],
  vrk_anlagen_teile: ['bilder', 'bildernamen'],
  vrk_druckerkonf: ['aktiv'],
};

/** Reads the marks now set and yields the statements that set them again. */
export async function marksAgain(db: Db): Promise<ManyRows[]> {
  const again: ManyRows[] = [];
  for (const [table, columns] of Object.entries(MARKS)) {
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
