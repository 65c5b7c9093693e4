import type { Db, DbService } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import type { ElementKind } from '../../elements/kinds';
import type { RecordIds } from '../../transfer/unclear-answers.service';

/** What is new to the server, with its object: each kind by the statement that finds it. */
const NEW: Partial<Record<ElementKind, string>> = {
  objekte: 'SELECT id, id AS objekt_id FROM vrk_objekte WHERE online_id = 0',
  gebaeude: 'SELECT id, objekt_id FROM vrk_raumbuch_gebaeude WHERE online_id = 0',
  raeume: 'SELECT id, objekt_id FROM vrk_raumbuch WHERE online_id = 0',
  anlagen: 'SELECT id, objekt_id FROM vrk_anlagen WHERE online_id = 0',
  teile: `SELECT T.id, objekt_id FROM vrk_anlagen_teile T JOIN vrk_anlagen A ON A.id = anlage_id
    WHERE T.online_id = 0`,
  mangel: 'SELECT id, objekt_id FROM vrk_mangel WHERE coalesce(online_id, 0) = 0',
};

/** All that the server will get for the first time with this object. */
export async function newIn(db: Db, objekt_id: number): Promise<RecordIds> {
  const found: RecordIds = {};
  for (const [kind, sql] of Object.entries(NEW)) {
    const statement = {
      sql: `SELECT id FROM (${sql}) WHERE objekt_id = ?`,
      parameters: [objekt_id],
    };
    const { rows } = await db.query<{ id: number }>(statement);
    found[kind as ElementKind] = rows.map(({ id }) => id);
  }
  return found;
}

/**
 * Its defects. One of a check or assessment that the server doesn't know yet goes up with that: it
 * would be stored with an id of this device.
 */
export async function defectsIn(db: Db, objekt_id: number): Promise<number[]> {
  const { rows } = await db.query<{ id: number }>({
    sql: `SELECT id FROM vrk_mangel WHERE objekt_id = ? AND NOT (coalesce(online_id, 0) = 0 AND (
        zb_id IN (SELECT zb_id FROM vrk_zustandsbewertung WHERE online_id <= 0)
        OR qs_id IN (SELECT id FROM vrk_audits WHERE coalesce(online_id, 0) <= 0)
        OR qc_id IN (SELECT id FROM vrk_raumbuch_quickcheck WHERE coalesce(online_id, 0) <= 0)))
      ORDER BY id`,
    parameters: [objekt_id],
  });
  return rows.map(({ id }) => id);
}

/**
 * The mark of the object stood for all that lies in it. What the server didn't take of that needs
 * one of its own, or no list would show it.
 */
export async function endEditing(db: DbService, ids: readonly number[]): Promise<void> {
  const mark = (table: 'vrk_raumbuch' | 'vrk_anlagen') =>
    qb
      .updateTable(table as 'vrk_anlagen')
      .set({ in_bearbeitung: 1 })
      .where('objekt_id', 'in', among(ids));
  const newParts = qb
    .selectFrom('vrk_anlagen_teile')
    .select('anlage_id')
    .where('online_id', '=', 0);
  await db.querybatch([
    qb.updateTable('vrk_objekte').set({ in_bearbeitung: 0 }).where('id', 'in', among(ids)),
    // floors go up with any room
    mark('vrk_raumbuch')
      .where('online_id', '=', 0)
      .where('geschoss' as 'id', '>', 0),
    mark('vrk_anlagen').where((row) =>
      row.or([row('online_id', '=', 0), row('id', 'in', newParts)]),
    ),
  ]);
}
