import { sql } from 'kysely';

import type { Db } from '../../db/db.service';
import { among, type BatchElement, qb } from '../../db/statements';
import { deletions } from '../../elements/deletions';
import { ELEMENTS } from '../../elements/kinds';
import { NEW } from '../../elements/upload-state';
import { log } from '../../log';
import type { Pictures } from '../../pictures/pictures.service';
import { dequeue, ofEvaluations, type Picture } from '../../pictures/queue';
import { checkOf } from '../checks/checks';
import { type Evaluation, EVALUATIONS } from '../checks/kinds';
import type { EvaluatedElement } from './answers';

/**
 * What was recorded along with the answers about an element. Defects belong to the element itself; only
 * those of a category of the check go with it.
 */
export interface Attached {
  readonly massnahmen: readonly number[];
  /** How many measures stay: the server has them, and would keep them all the same. */
  readonly kept?: number;
  readonly stoerungen: readonly number[];
  readonly fotos: readonly Picture[];
  readonly maengel?: readonly number[];
}

/** The server doesn't know the measure. */
export const isNewMeasure = sql.raw<boolean>(NEW);

const NOTHING: Attached = { massnahmen: [], stoerungen: [], fotos: [] };

/** Of the whole element or category, or only what goes with some of its questions. */
export async function attachedTo(
  db: Db,
  { typ, check, itemtyp, itemref, katref = 0, itemkompref = -1 }: EvaluatedElement,
  questions?: readonly number[],
): Promise<Attached> {
  const { elements, keepsMeasures }: Evaluation = EVALUATIONS[typ];
  if (questions && keepsMeasures) return NOTHING;
  const record = checkOf(typ);
  const column = itemtyp as 'raum_id';
  const ofCategory = qb.selectFrom('vrk_questions').select('id').where('ref', '=', katref);
  const measures = qb
    .selectFrom('vrk_massnahmen')
    .select(['id', isNewMeasure.as('isNew')])
    .where('aid', '=', check)
    .where('mn_art', 'in', record.massnahmen)
    .where((row) =>
      row.and(itemtyp ? { [itemtyp]: itemref } : { stufe: katref, stufe_dup: itemkompref }),
    )
    .$if(!!questions, (query) => query.where('quest_id', 'in', among(questions!)));
  const faults =
    record.stoerung &&
    qb
      .selectFrom('vrk_stoerung')
      .select('id')
      .where(record.stoerung, '=', check)
      .where(column, '=', itemref)
      .$if(!!questions, (query) => query.where('quest_id', 'in', among(questions!)));
  const kind = elements[itemtyp];
  const photos =
    kind &&
    ofEvaluations([kind], [check])
      .where((row) => row.and(itemtyp ? { itemid: itemref } : { onlineid: itemkompref }))
      .$if(!itemtyp, (query) => query.where('lokalid', 'in', ofCategory))
      .$if(!!questions, (query) => query.where('lokalid', 'in', among(questions!)));
  const found = (await db.query(measures)).rows;
  const massnahmen = found.filter((measure) => measure.isNew).map(({ id }) => id);
  return {
    massnahmen,
    kept: found.length - massnahmen.length,
    stoerungen: faults ? (await db.query(faults)).rows.map(({ id }) => id) : [],
    fotos: photos ? (await db.query(photos)).rows : [],
  };
}

export function isEmpty({ massnahmen, kept, stoerungen, fotos }: Attached): boolean {
  return !kept && !massnahmen.length && !stoerungen.length && !fotos.length;
}

/** For the transaction that deletes the answers; `removeFiles` follows it. */
export function detach({ massnahmen, stoerungen, fotos, maengel }: Attached): BatchElement[] {
  return [
    ...deletions('massnahmen', massnahmen, ELEMENTS.massnahmen.bilder),
    ...deletions('stoerungen', stoerungen, ELEMENTS.stoerungen.bilder),
    ...(maengel ? deletions('mangel', maengel, ELEMENTS.mangel.bilder) : []),
    dequeue(fotos),
  ];
}

/** The records are gone by now: a file that stays behind is no failure. */
export async function removeFiles(
  pictures: Pictures,
  { massnahmen, stoerungen, fotos, maengel = [] }: Attached,
): Promise<void> {
  const removals = [
    ...ELEMENTS.massnahmen.bilder.map((kind) => () => pictures.delBilder(kind, massnahmen)),
    ...ELEMENTS.stoerungen.bilder.map((kind) => () => pictures.delBilder(kind, stoerungen)),
    ...ELEMENTS.mangel.bilder.map((kind) => () => pictures.delBilder(kind, maengel)),
    () => pictures.delete(fotos),
  ];
  for (const remove of removals) await remove().catch((error) => log('removeFiles', error));
}
