import type { Db } from '../db/db.service';
import { columnsOf } from '../db/schema';
import type { Statement } from '../db/statements';
import type { Note } from '../elements/notes';

/** What is told by other columns, by the device's work or by the readings. */
const NOT_ENTERED = ['id', 'bezeichnung2', 'online', 'in_bearbeitung', 'verbrauch'];

const WAS = 'was ' satisfies Note;

/** All that can be entered for a meter besides its readings, as the text of a note. */
const STATE = `'${WAS}' || json_array(
  ${columnsOf('vrk_energie').filter((column) => !NOT_ENTERED.includes(column))},
  (SELECT json_group_array(spez_id || '=' || value) FROM
    (SELECT spez_id, value FROM vrk_energie_spez
      WHERE target_id = vrk_energie.id AND value <> '' ORDER BY spez_id, value)))`;

/** Notes how these meters are, while they are as the server sent them. */
export function noteState(which: string, parameters: readonly unknown[]): Statement[] {
  return [
    {
      sql: `DELETE FROM lokal_notes WHERE kind = 'energie' AND note LIKE '${WAS}%'
        AND record_id IN (SELECT id FROM vrk_energie WHERE ${which})`,
      parameters,
    },
    {
      sql: `INSERT INTO lokal_notes (kind, record_id, note)
        SELECT 'energie', id, ${STATE} FROM vrk_energie WHERE ${which}`,
      parameters,
    },
  ];
}

/** The server ids of those of the meters for which nothing but readings was entered since. */
export async function onlyRead(db: Db, ids: readonly number[]): Promise<ReadonlySet<number>> {
  const { rows } = await db.query<{ online_id: number }>({
    sql: `SELECT online_id FROM vrk_energie WHERE id IN (SELECT value FROM json_each(?))
      AND ${STATE} IN (SELECT note FROM lokal_notes
        WHERE kind = 'energie' AND record_id = vrk_energie.id)`,
    parameters: [JSON.stringify(ids)],
  });
  return new Set(rows.map(({ online_id }) => online_id));
}
