import type { Db, DbService } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { PLACE_KINDS, type PlaceKind, PLACES } from '../../elements/kinds';
import { removeNotes } from '../../elements/notes';
import { NEW, OBJECT_OF } from '../../elements/upload-state';
import type { RecordIds } from '../../transfer/before/unclear-answers.service';
import { waiting } from '../../transfer/evaluations/waiting';
import { namesUnsentPlace } from '../../transfer/upload/unsent-places';
import type { UploadResults } from '../../transfer/upload/upload-results';

/** All that goes up with the object and isn't locked with it: what is new in it, and its defects. */
export async function sentWith(db: Db, objekt_id: number): Promise<RecordIds> {
  const found: RecordIds = { mangel: await defectsIn(db, objekt_id) };
  for (const kind of PLACE_KINDS) {
    const { rows } = await db.query<{ id: number }>({
      sql: `SELECT id FROM ${PLACES[kind].table} WHERE ${NEW} AND ${OBJECT_OF[kind]} = ?`,
      parameters: [objekt_id],
    });
    found[kind] = rows.map(({ id }) => id);
  }
  return found;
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
 * The mark of the object stood for all that lies in it. What the server didn't take of that needs
 * one of its own, or no list would show it: what is new, what lies in a place that is, and what stays
 * by the results of its upload.
 */
export async function endEditing(
  db: DbService,
  ids: readonly number[],
  results: UploadResults,
): Promise<void> {
  const behind = (kind: PlaceKind) =>
    `(${NEW} OR ${namesUnsentPlace(PLACES[kind].table)}
      OR id IN (SELECT value FROM json_each(?)))`;
  const marks = (
    [
      // floors go up with any room
      ['raeume', 'vrk_raumbuch', `geschoss > 0 AND ${behind('raeume')}`],
      ['anlagen', 'vrk_anlagen', behind('anlagen')],
      // a component marks its installation
      [
        'teile',
        'vrk_anlagen',
        `id IN (SELECT anlage_id FROM vrk_anlagen_teile WHERE ${behind('teile')})`,
      ],
    ] as const
  ).map(([kind, table, which]) => ({
    sql: `UPDATE ${table} SET in_bearbeitung = 1
      WHERE objekt_id IN (SELECT value FROM json_each(?)) AND ${which}`,
    parameters: [JSON.stringify(ids), JSON.stringify(results.staying(kind))],
  }));
  const objects = qb.updateTable('vrk_objekte').where('id', 'in', among(ids));
  const given = removeNotes('notLocked', 'objekte', ids);
  await db.querybatch([objects.set({ in_bearbeitung: 0 }), given, ...marks]);
}
