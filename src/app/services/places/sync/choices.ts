import { sql } from 'kysely';

import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { PLACE_KINDS, type PlaceKind, PLACES } from '../../elements/kinds';
import { type PlaceRow, type Rows, withIds } from '../../elements/rows';
import { atRest, OBJECT_OF, out, UNSENT } from '../../elements/upload-state';
import { changedHere } from '../../records/server-notes';

/**
 * The places with these ids; all in these objects, which are out for data collection; or what changed in
 * all the others.
 */
export type PlaceChoice = readonly number[] | { readonly objekte: readonly number[] } | 'changed';

export function chosen(kind: PlaceKind, choice: PlaceChoice): Rows {
  if (choice !== 'changed' && !('objekte' in choice)) return withIds(kind, choice);
  const all = qb
    .selectFrom(PLACES[kind].table as 'vrk_raumbuch')
    .selectAll()
    .orderBy('id');
  const objekt = sql.raw<number>(OBJECT_OF[kind]);
  return choice === 'changed'
    ? all.where(objekt, 'in', atRest).where(sql.raw<boolean>(UNSENT[kind]))
    : all.where(objekt, 'in', out).where(objekt, 'in', among(choice.objekte));
}

/** Those of the places that the server doesn't have as they are here: the others would undo what it has since. */
export async function changedRows(
  db: Db,
  kind: PlaceKind,
  rows: readonly PlaceRow[],
): Promise<PlaceRow[]> {
  const known = rows.filter(({ online_id }) => online_id).map(({ id }) => id);
  const changed = await changedHere(db, kind, known);
  return rows.filter(({ id, online_id }) => !online_id || changed.has(id));
}

/** By kind the ids of all that goes up with these objects, which are out. */
export async function changedIn(
  db: Db,
  objekte: readonly number[],
): Promise<Record<PlaceKind, number[]>> {
  const found: Partial<Record<PlaceKind, number[]>> = {};
  for (const kind of PLACE_KINDS) {
    const { rows } = await db.query(chosen(kind, { objekte }));
    found[kind] = (await changedRows(db, kind, rows)).map(({ id }) => id);
  }
  return found as Record<PlaceKind, number[]>;
}
