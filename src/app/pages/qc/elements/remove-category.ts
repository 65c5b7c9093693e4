import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import {
  type Attached,
  attachedTo,
  detach,
  isNewMeasure,
} from '../../../services/evaluation/answers/attached';
import { deleteAnswers } from '../../../services/evaluation/answers/change-question';
import { quickCheckHeaders } from '../../../services/evaluation/checks/headers';
import {
  questionCount,
  readCategories,
  withoutCategory,
} from '../../../services/evaluation/checks/selection';
import type { TreeNode } from '../../../services/evaluation/tree/tree-node';
import type { ElementWalk } from '../../../services/evaluation/walk/element-walk';
import type { Shown } from '../../../services/evaluation/walk/walk';
import type { QuickCheck } from '../qc-check';

type Element = Required<Shown<TreeNode>>;

/**
 * Takes the category that is shown off its element, with all answers, photos and measures that this
 * has there. Its faults stay, and measures that the server has. The files of what it returns are still there.
 */
export async function removeCategory(
  walk: ElementWalk,
  check: QuickCheck,
  shown: Element,
): Promise<Attached> {
  const { own } = check;
  const before = [...own];
  try {
    return await walk.change(shown, (tx) => remove(tx, check, shown));
  } catch (error) {
    own.clear();
    for (const [id, count] of before) own.set(id, count);
    throw error;
  }
}

/** What was recorded there besides the answers, and goes with it. */
export async function recordedIn(db: Db, { evaluated }: Element): Promise<Attached> {
  const { katref, itemtyp, itemref } = evaluated;
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_massnahmen')
      .select(['id', isNewMeasure.as('isNew')])
      .where('aid', '=', evaluated.check)
      .where('mn_art', '=', 'QuickCheck')
      .where('stufe', '=', katref)
      .where(itemtyp as 'raum_id', '=', itemref),
  );
  const massnahmen = rows.filter((measure) => measure.isNew).map(({ id }) => id);
  const { fotos } = await attachedTo(db, evaluated, await questionsIn(db, katref));
  return { fotos, massnahmen, kept: rows.length - massnahmen.length, stoerungen: [] };
}

async function questionsIn(db: Db, katref: number): Promise<number[]> {
  const questions = qb.selectFrom('vrk_questions').select('id').where('ref', '=', katref);
  return (await db.query(questions)).rows.map(({ id }) => id);
}

async function remove(tx: Db, check: QuickCheck, shown: Element): Promise<Attached> {
  const { evaluated, header } = shown;
  const { katref, itemref } = evaluated;
  const detached = await recordedIn(tx, shown);
  const questions = await questionsIn(tx, katref);
  await tx.querybatch([...detach(detached), deleteAnswers(evaluated, questions)]);
  const cat_last = withoutCategory(header.cat_last || check.row.cat_first, katref);
  await quickCheckHeaders(check.row).save(tx, header.id, { cat_last });
  // it counts in this step already
  check.own.set(itemref, questionCount(readCategories(cat_last)));
  return detached;
}
