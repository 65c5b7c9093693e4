import { sql } from 'kysely';

import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { PLACE_KINDS, type PlaceKind, PLACES } from '../../elements/kinds';
import { type PlaceRow, withIds } from '../../elements/rows';
import { NEW } from '../../elements/upload-state';
import { FIRST_LOCAL_ID } from '../../server/ids';
import type { UploadResults } from '../../transfer/upload/upload-results';

/** One of the row's columns with an id; which ones there are depends on the table. */
type IdOf = 'id';

/** The places that the server doesn't know yet, by kind; those in which others lie come first. */
type UnsentPlaces = Map<PlaceKind, Set<number>>;

/** What the rows name as their object, building, floor, room or installation and isn't one of them. */
export async function unsentPlaces(
  db: Db,
  kind: PlaceKind,
  rows: readonly PlaceRow[],
): Promise<UnsentPlaces> {
  const own = new Set(rows.map(({ id }) => id));
  const unsent: UnsentPlaces = new Map();
  for (const place of PLACE_KINDS) {
    const named = new Set(
      columnsFor(kind, place).flatMap((column) => rows.map((row) => row[column])),
    );
    const local = [...named].filter(
      (id) => id >= FIRST_LOCAL_ID && !(place === kind && own.has(id)),
    );
    if (!local.length) continue;
    const found = await db.query(
      qb
        .selectFrom(PLACES[place].table as 'vrk_raumbuch')
        .select('id')
        .where('id', 'in', among(local))
        .where(sql.raw<boolean>(NEW)),
    );
    if (found.rows.length) unsent.set(place, new Set(found.rows.map(({ id }) => id)));
  }
  return unsent;
}

/** Records with these ids and, by kind, all places that go up ahead of them. */
export async function withPlaces(
  db: Db,
  kind: PlaceKind,
  ids: Iterable<number>,
  found: UnsentPlaces = new Map(),
): Promise<UnsentPlaces> {
  const known = found.get(kind) ?? new Set();
  const more = [...ids].filter((id) => !known.has(id));
  if (!more.length) return found;
  found.set(kind, new Set([...known, ...more]));
  const { rows } = await db.query(withIds(kind, more));
  for (const [place, places] of await unsentPlaces(db, kind, rows))
    await withPlaces(db, place, places, found);
  return found;
}

/**
 * Those of the rows that have to wait: what is left behind, what lies in one of the places, and what
 * lies in another new row that waits. A room may name its building by its floor alone.
 */
export function heldBack(
  kind: PlaceKind,
  rows: readonly PlaceRow[],
  places: UnsentPlaces,
  results: UploadResults,
): Set<PlaceRow> {
  const behind = rows.filter(({ id }) => results.stays(kind, id));
  const waiting = new Set([...behind, ...lyingIn(places, kind, rows)]);
  for (let count = 0; count < waiting.size;) {
    count = waiting.size;
    const unsent = [...waiting].filter(({ online_id }) => !online_id);
    const own: UnsentPlaces = new Map([[kind, new Set(unsent.map(({ id }) => id))]]);
    for (const row of lyingIn(own, kind, rows)) waiting.add(row);
  }
  return waiting;
}

function lyingIn(places: UnsentPlaces, kind: PlaceKind, rows: readonly PlaceRow[]): PlaceRow[] {
  return [...places].flatMap(([place, ids]) =>
    columnsFor(kind, place).flatMap((column) => rows.filter((row) => ids.has(row[column]))),
  );
}

/** The columns in which rows of the kind name a place of the other kind. */
function columnsFor(kind: PlaceKind, place: PlaceKind): IdOf[] {
  return PLACES[place].references
    .filter(({ table }) => table === PLACES[kind].table)
    .map(({ fieldname }) => fieldname as IdOf);
}
