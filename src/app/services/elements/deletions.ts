import type { Expression } from 'kysely';

import type { Db } from '../db/db.service';
import { among, type BatchElement, qb } from '../db/statements';
import { dequeueRecords } from '../pictures/queue';
import { atRest } from './at-rest';
import { type ElementKind, ELEMENTS, type PlaceKind, PLACES, type RecordPictures } from './kinds';
import { valuesOf } from './spez';

/** Ids as a list (`among`) or as a selection. */
type Ids = Expression<number>;

export type KindInObject = Exclude<PlaceKind, 'objekte'>;

/**
 * Records that hold nothing which the server doesn't know: those of the objects, and those with one
 * of the ids.
 */
export function unchanged(kind: KindInObject, objekte: Ids, ids: Ids = among<number>([])): Ids {
  const plant = qb.selectFrom('vrk_anlagen').select('id');
  if (kind === 'teile')
    return (
      qb
        .selectFrom('vrk_anlagen_teile')
        .select('id')
        .where('online_id', '>', 0)
        // a component that was changed marks its installation
        .where('anlage_id', 'not in', plant.where('in_bearbeitung', '=', 1))
        .where((row) =>
          row.or([
            row('anlage_id', 'in', plant.where('objekt_id', 'in', objekte)),
            row('id', 'in', ids),
          ]),
        )
        .$asScalar()
    );

  const known = qb
    .selectFrom(PLACES[kind].table as 'vrk_raumbuch')
    .select('id')
    .where('online_id', '>', 0)
    .where((row) => row.or([row('objekt_id', 'in', objekte), row('id', 'in', ids)]));
  // buildings have no mark
  return (kind === 'gebaeude' ? known : known.where('in_bearbeitung', '=', 0)).$asScalar();
}

/** The field values of these records. */
export function deleteValues(kind: ElementKind, ids: Ids) {
  return qb.deleteFrom(valuesOf(kind)).where('target_id', 'in', ids);
}

/** The records with their field values, and their waiting pictures of these kinds. */
export function deletions(
  kind: ElementKind,
  ids: readonly number[],
  bilder: readonly RecordPictures[] = [],
): BatchElement[] {
  const table = ELEMENTS[kind].table as 'vrk_stoerung';
  return [
    qb.deleteFrom(table).where('id', 'in', among(ids)),
    deleteValues(kind, among(ids)),
    ...bilder.map((each) => dequeueRecords(each, ids)),
  ];
}

/**
 * Field values are there for objects in data collection: those of all others go. What was entered
 * and not sent stays.
 */
export async function spezBereinigen(db: Db): Promise<void> {
  const kinds = ['raeume', 'anlagen', 'teile'] as const;
  await db.querybatch(kinds.map((kind) => deleteValues(kind, unchanged(kind, atRest.$asScalar()))));
}
