import { sql } from 'kysely';

import type { Db } from '../db/db.service';
import { qb } from '../db/statements';
import type { EvaluatedElement } from './answers';
import { attachedTo, isEmpty } from './attached';
import type { HeaderRow } from './headers';
import { type Evaluation, EVALUATIONS } from './kinds';
import { questionIds, readIds, readQuestions } from './selection';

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
  if (await isAnswered(db, evaluated, questions)) return false;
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

async function isAnswered(
  tx: Db,
  { typ, check, itemtyp, itemref }: EvaluatedElement,
  questions: readonly number[],
): Promise<boolean> {
  const { answers }: Evaluation = EVALUATIONS[typ];
  const { rows } = await tx.query(
    qb
      .selectFrom(answers.table as 'vrk_raumbuch_questions')
      .select(['punkte', 'jein', 'bemerkung', 'bilder', 'hide'])
      .select(sql.ref<number>(answers.question).as('question'))
      .where(sql.ref(answers.check), '=', check)
      .where(sql.ref(itemtyp), '=', itemref),
  );
  const known = new Set(questions);
  return rows.some(
    ({ punkte, jein, bemerkung, bilder, hide, question }) =>
      punkte >= 0 || jein !== '' || bemerkung !== '' || bilder || hide || !known.has(question),
  );
}
