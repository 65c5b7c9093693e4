import type { Db } from '../../db/db.service';
import { qb } from '../../db/statements';
import type { PictureOwner } from '../../pictures/kinds';
import { type Evaluation, EVALUATIONS, type EvaluationKind } from '../checks/kinds';
import { answersOf, type Evaluated, ownerOf } from './answers';
import { failOf, generalRule } from './levels';
import { isThere } from './photos-there';

const KINDS = Object.keys(EVALUATIONS) as EvaluationKind[];

/**
 * Notes with the answer how many photos its question has, when the page that asks it isn't open. With
 * `demands` poor answers need a photo and a remark.
 */
export async function countPhotos(
  db: Db,
  owner: PictureOwner,
  bilder: number,
  demands: boolean,
): Promise<void> {
  if (owner.pfad === 'txbilder') return countInTask(db, owner, bilder);
  for (const evaluated of evaluatedBy(owner)) {
    const { table, question } = answersOf(evaluated);
    const answers = table as 'vrk_audit_questions';
    const place = { ...ownerOf(evaluated), [question]: owner.id };
    const stored = qb.selectFrom(answers).select(['punkte', 'jein', 'bemerkung', 'bildernamen']);
    const { rows } = await db.query(stored.where((eb) => eb.and(place)));
    if (!rows.length) continue;
    const { check, typ } = evaluated;
    const general = typ === 'qs' ? await ruleOf(db, check, demands) : undefined;
    const answer = { ...rows[0], bilder, photoThere: isThere(rows[0].bildernamen) };
    const fail = general && failOf(answer, general);
    const count = qb.updateTable(answers).set({
      bilder,
      // the questionnaire demands nothing but the photo
      ...((general || typ === 'fk') && { fail: fail ?? 0 }),
    });
    await db.query(count.where((eb) => eb.and(place)));
  }
}

/** General evaluation and questionnaire share the photos of a question. */
function evaluatedBy({ pfad, onlineid, objekt_id, itemid }: PictureOwner): Evaluated[] {
  return KINDS.flatMap((typ) => {
    const { elements }: Evaluation = EVALUATIONS[typ];
    const itemtyp = (Object.keys(elements) as Evaluated['itemtyp'][]).find(
      (each) => elements[each] === pfad,
    );
    if (itemtyp === undefined) return [];
    const place = { check: objekt_id, itemkompref: onlineid, itemref: itemid };
    return [{ typ, itemtyp, ...place, katref: 0, objekt_id: 0 }];
  });
}

async function ruleOf(db: Db, check: number, demands: boolean) {
  const { rows } = await db.query(
    qb.selectFrom('vrk_audits').select(['stufen', 'maxpoints', 'jein']).where('id', '=', check),
  );
  return rows.length ? generalRule(rows[0], demands) : undefined;
}

async function countInTask(db: Db, owner: PictureOwner, txq_bilder: number): Promise<void> {
  const { id, onlineid, itemid, part } = owner;
  const elements = ['anlage_id', 'raum_id', 'equipment_id', 'objekt_id'] as const;
  await db.query(
    qb
      .updateTable('vrk_tx_questions')
      .set({ txq_bilder })
      .where('tx_id', '=', onlineid)
      .where('txq_quest_id', '=', id)
      .where((eb) =>
        part ? eb('teil_id', '=', itemid) : eb.or(elements.map((each) => eb(each, '=', itemid))),
      ),
  );
}
