/*
 * Goes through the elements of the given checks one by one and writes a blank answer for each
 * question that counts there but has no answer row. Two queries fetch all elements and QuickCheck
 * measures beforehand, and one more for each element picks its questions. Everything is read
 * through `tx`, so elements, answers and measures must be stored before this is called.
 */
import type { Db } from '../../../services/db/db.service';
import { among, qb } from '../../../services/db/statements';
import { blankAnswers } from '../../../services/evaluation/answers/answers';
import { elementColumn } from '../../../services/evaluation/checks/headers';
import {
  categoryIds,
  questionIds,
  readCategories,
  readIds,
  readQuestions,
} from '../../../services/evaluation/checks/selection';

/**
 * Makes anew the blank answers that no upload of a quick check carries though they count: to questions
 * that were hidden or exchanged for their element, or have a measure. So it is as far as it was before.
 */
export async function restoreBlankAnswers(tx: Db, checks: readonly number[]): Promise<void> {
  const { rows: elements } = await tx.query(
    qb
      .selectFrom('vrk_raumbuch_quickcheck_detail as D')
      .innerJoin('vrk_raumbuch_quickcheck as C', 'C.id', 'D.quickcheck_id')
      .select(['D.id', 'D.raum_id', 'D.anlage_id', 'D.cat_last', 'D.quest_last', 'D.quest_hide'])
      .select(['C.id as check', 'C.typ', 'D.objekt_id', 'C.cat_first', 'C.quest_first'])
      .where('C.id', 'in', among(checks)),
  );
  const { rows: measures } = await tx.query(
    qb
      .selectFrom('vrk_massnahmen')
      .select(['aid', 'raum_id', 'anlage_id', 'quest_id'])
      .where('mn_art', '=', 'QuickCheck')
      .where('aid', 'in', among(checks)),
  );
  for (const element of elements) {
    const { id, check, objekt_id, quest_first, quest_last, cat_first, cat_last } = element;
    const itemtyp = elementColumn(element);
    const itemref = element[itemtyp];
    const hidden = readIds(element.quest_hide);
    // Equal texts mean that nothing was exchanged, which spares reading them. Otherwise only new
    // ids count: from 1, 2 to 2, 5 that is 5.
    const exchanged = quest_last === quest_first ? [] : added(quest_first, quest_last);
    const noted = measures.filter((each) => each.aid === check && each[itemtyp] === itemref);
    // An id may occur twice here, say hidden and with a measure. It only feeds an `in` list, so it
    // still yields one row.
    const counting = [...hidden, ...exchanged, ...noted.map(({ quest_id }) => quest_id)];
    if (!counting.length) continue;
    // Not run by itself: it becomes the subquery that keeps questions with an answer from getting
    // a second one.
    const answered = qb
      .selectFrom('vrk_raumbuch_questions')
      .select('quest_id')
      .where('quickcheck_id', '=', check)
      .where(itemtyp, '=', itemref);
    const questions = qb
      .selectFrom('vrk_questions')
      .select(['id', 'ref'])
      .where('id', 'in', among(counting))
      .where('id', 'not in', answered)
      // a category may have been taken off the element
      .where('ref', 'in', among(categoryIds(readCategories(cat_last || cat_first), 3)));
    const place = { typ: 'qc', check, objekt_id, itemkompref: id, itemtyp, itemref } as const;
    // Only a hidden question gets a disabled answer; exchanged ones and those with a measure stay
    // open.
    const blank = (await tx.query(questions)).rows.map(({ id, ref: katref }) =>
      blankAnswers({ ...place, katref }, [{ id, disabled: hidden.includes(id) }]),
    );
    await tx.querybatch(blank);
  }
}

function added(before: string, now: string): number[] {
  const known = new Set(questionIds(readQuestions(before)));
  return questionIds(readQuestions(now)).filter((id) => !known.has(id));
}
