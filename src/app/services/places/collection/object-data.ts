import type { Db, DbService } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { PLACES } from '../../elements/kinds';
import { removeNotes } from '../../elements/notes';
import type { RecordIds } from '../../transfer/before/unclear-answers.service';
import { waiting } from '../../transfer/evaluations/waiting';
import { namesUnsentPlace } from '../../transfer/upload/unsent-places';
import { changedIn } from '../sync/choices';

/** All that goes up with the object: what is new or was changed in it, and its defects. */
export async function sentWith(db: Db, objekt_id: number): Promise<RecordIds> {
  const places = await changedIn(db, [objekt_id]);
  return { ...places, objekte: [objekt_id], mangel: await defectsIn(db, objekt_id) };
}

/** The number of steps in its upload, without the photos: one for itself and one for each kind in it. */
export async function getUploadTasks(db: Db, objekt_id: number): Promise<number> {
  const kinds = [
    ...['vrk_raumbuch_gebaeude', 'vrk_raumbuch', 'vrk_anlagen', 'vrk_mangel'],
    'vrk_anlagen_teile JOIN vrk_anlagen A ON A.id = anlage_id',
  ].map((table) => `EXISTS (SELECT 1 FROM ${table} WHERE objekt_id = ?1)`);
  const sql = `SELECT 1 + ${kinds.join(' + ')} AS steps`;
  const { rows } = await db.query<{ steps: number }>({ sql, parameters: [objekt_id] });
  return rows[0].steps;
}

/** Its defects, except for those that wait for their evaluation. */
export async function defectsIn(db: Db, objekt_id: number): Promise<number[]> {
  const { rows } = await db.query<{ id: number }>({
    sql: `SELECT id FROM vrk_mangel WHERE objekt_id = ?
      AND id NOT IN (SELECT id FROM (${waiting('mangel')})) ORDER BY id`,
    parameters: [objekt_id],
  });
  return rows.map(({ id }) => id);
}

/**
 * The mark of the object stood for all that lies in it. What the server doesn't have as it is here needs
 * one of its own, or no list would show it; so does what lies in a place that it doesn't know.
 */
export function endEditing(db: DbService, ids: readonly number[]): Promise<void> {
  return db.transaction(async (tx) => {
    const changed = await changedIn(tx, ids);
    const marks = (
      [
        // floors go up with any room
        ['raeume', 'vrk_raumbuch', 'geschoss > 0 AND'],
        ['anlagen', 'vrk_anlagen', ''],
        // a component marks its installation
        ['teile', 'vrk_anlagen', ''],
      ] as const
    ).map(([kind, table, which]) => {
      const behind = `id IN (SELECT value FROM json_each(?)) OR ${namesUnsentPlace(PLACES[kind].table)}`;
      const marked =
        kind === 'teile'
          ? `id IN (SELECT anlage_id FROM vrk_anlagen_teile WHERE ${behind})`
          : `(${behind})`;
      return {
        sql: `UPDATE ${table} SET in_bearbeitung = 1
          WHERE objekt_id IN (SELECT value FROM json_each(?)) AND ${which} ${marked}`,
        parameters: [JSON.stringify(ids), JSON.stringify(changed[kind])],
      };
    });
    const objects = qb.updateTable('vrk_objekte').where('id', 'in', among(ids));
    const given = removeNotes('notLocked', 'objekte', ids);
    await tx.querybatch([objects.set({ in_bearbeitung: 0 }), given, ...marks]);
  });
}
