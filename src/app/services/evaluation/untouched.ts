import { sql } from 'kysely';

import type { Db } from '../db/db.service';
import { qb } from '../db/statements';
import { type Evaluated } from './answers';
import { attachedTo, isEmpty } from './attached';
import { deleteAnswers } from './change-question';
import type { HeaderRow, Headers } from './headers';
import { type Evaluation, EVALUATIONS } from './kinds';
import { questionIds, readIds, readQuestions } from './selection';

interface Place {
  readonly evaluated: Evaluated;
  readonly header?: HeaderRow;
}

/**
 * Deletes the blank rows of an element that was only looked at. Whatever was entered counts, rated or
 * not: a remark, a photo, a measure, a hidden question, or one that isn't among the check's `questions`.
 */
export async function clearUntouched(
  tx: Db,
  { evaluated, header }: Place,
  headers: Headers,
  questions: readonly number[],
): Promise<void> {
  if (header && isTouched(header, questions)) return;
  if (await isAnswered(tx, evaluated, questions)) return;
  if (!isEmpty(await attachedTo(tx, evaluated))) return;
  await tx.query(deleteAnswers(evaluated));
  if (header) await headers.remove?.(tx, header.id);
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
  { typ, check, itemtyp, itemref }: Evaluated,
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
