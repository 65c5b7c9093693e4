import { type Expression, sql } from 'kysely';

import { among, type BatchElement, qb } from '../db/statements';
import { dequeueRecords } from '../pictures/queue';
import { type ElementKind, ELEMENTS, type PlaceKind, PLACES, type RecordPictures } from './kinds';
import { withoutNotes } from './notes';
import { valuesOf } from './spez';
import { AHEAD, OBJECT_OF } from './upload-state';

/** Ids as a list (`among`) or as a selection. */
type Ids = Expression<number>;

export type KindInObject = Exclude<PlaceKind, 'objekte'>;

/** Places in these objects, or with one of the ids, that hold nothing which has to go up yet. */
export function unchanged(kind: KindInObject, objekte: Ids, ids: Ids = among<number>([])): Ids {
  return qb
    .selectFrom(PLACES[kind].table as 'vrk_raumbuch')
    .select('id')
    .where(sql.raw<boolean>(`${AHEAD[kind]} IS NOT TRUE`))
    .where((row) =>
      row.or([row(sql.raw<number>(OBJECT_OF[kind]), 'in', objekte), row('id', 'in', ids)]),
    )
    .$asScalar();
}

/** The field values of these records. */
export function deleteValues(kind: ElementKind, ids: Ids) {
  return qb.deleteFrom(valuesOf(kind)).where('target_id', 'in', ids);
}

/** Field values without a record. Those of one that isn't saved yet stand under 0. */
export function strayValues(kind: PlaceKind) {
  const here = qb.selectFrom(PLACES[kind].table as 'vrk_raumbuch').select('id');
  return qb
    .deleteFrom(valuesOf(kind))
    .where('target_id', '>', 0)
    .where('target_id', 'not in', here);
}

/** The records with their field values and notes, and their waiting pictures of these kinds. */
export function deletions(
  kind: ElementKind,
  ids: readonly number[],
  bilder: readonly RecordPictures[] = [],
): BatchElement[] {
  const table = ELEMENTS[kind].table as 'vrk_stoerung';
  return [
    qb.deleteFrom(table).where('id', 'in', among(ids)),
    deleteValues(kind, among(ids)),
    withoutNotes(kind, ids),
    ...bilder.map((each) => dequeueRecords(each, ids)),
  ];
}
