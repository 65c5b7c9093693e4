import type { Db } from '../../db/db.service';
import type { HeaderRow } from '../checks/headers';
import { questionIds, readIds, readQuestions } from '../checks/selection';
import { begunIn, countAnswers } from '../counts/counts';
import type { EvaluatedElement } from './answers';
import { attachedTo, isEmpty } from './attached';

interface Place {
  readonly evaluated: EvaluatedElement;
  readonly header?: HeaderRow;
}

/**
 * Was the element only looked at? Whatever was entered counts, rated or not: a remark, a photo, a
 * measure, a hidden question, or one that isn't among the check's `questions`.
 */
export async function isUntouched(
  db: Db,
  { evaluated, header }: Place,
  questions: readonly number[],
): Promise<boolean> {
  if (header && isTouched(header, questions)) return false;
  const { typ, check, itemtyp, itemref } = evaluated;
  const asking = { typ, check, questions, tellsEntered: true } as const;
  if (itemtyp && begunIn(await countAnswers(db, asking, itemtyp, itemref)).length) return false;
  return isEmpty(await attachedTo(db, evaluated));
}

function isTouched(
  { bemerkung, quest_hide, quest_last }: HeaderRow,
  questions: readonly number[],
): boolean {
  const known = new Set(questions);
  const exchanged = questionIds(readQuestions(quest_last)).some((id) => !known.has(id));
  return bemerkung !== '' || readIds(quest_hide).length > 0 || exchanged;
}
