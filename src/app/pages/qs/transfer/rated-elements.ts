import type { Db } from '../../../services/db/db.service';

const RATED = [
  ['vrk_raum_reinigung', 'raum_id', 'vrk_raumbuch'],
  ['vrk_anlagen_teile_betrieb', 'anlage_id', 'vrk_anlagen'],
] as const;

/** How many rooms and installations of the service checks aren't on this device. */
export async function unknownRated(db: Db, checks: readonly number[]): Promise<number> {
  const unknown = RATED.map(
    ([table, column, places]) => `SELECT DISTINCT '${column}', ${column} FROM ${table}
      WHERE aid IN (SELECT value FROM json_each(?1)) AND ${column} > 0
        AND ${column} NOT IN (SELECT id FROM ${places})`,
  );
  const { rows } = await db.query<{ count: number }>({
    sql: `SELECT count(*) AS count FROM (${unknown.join(' UNION ALL ')})`,
    parameters: [JSON.stringify(checks)],
  });
  return rows[0].count;
}
