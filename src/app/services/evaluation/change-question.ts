import { sql } from 'kysely';

import type { Db } from '../db/db.service';
import { among, qb } from '../db/statements';
import { blankAnswers, type Evaluated, type EvaluatedElement, saveAnswer } from './answers';
import { type Attached, attachedTo, detach } from './attached';
import type { Headers } from './headers';
import { type Evaluation, EVALUATIONS } from './kinds';
import { type Frage, newFrage, UNANSWERED } from './question';
import { exchanged, withId } from './selection';
import type { Header } from './walk';

/** A question that can take the place of another one. */
export interface Replacement {
  readonly id: number;
  readonly name: string;
  readonly pflicht: number;
  readonly kommentar: string;
}

/** What is different afterwards, for the records on the screen: they change when it is stored. */
export interface Change {
  readonly frage: Partial<Frage>;
  readonly header: Partial<Header>;
  /** What was deleted with it; its files are still there. */
  readonly detached?: Attached;
}

interface Place {
  readonly evaluated: Evaluated;
  readonly header: Header;
  readonly headers: Headers;
}

const BLANK = { ...UNANSWERED, punkte2: 0, sto: 0 };

/** Hides the question from its element, with all that was entered for it, or shows it again, blank. */
export async function hideQuestion(
  tx: Db,
  { evaluated, header, headers }: Place,
  frage: Frage,
  hidden: boolean,
): Promise<Change> {
  const detached = hidden ? await attachedTo(tx, evaluated, [frage.id]) : undefined;
  const change = {
    detached,
    frage: { ...(hidden && BLANK), disabled: hidden },
    header: { quest_hide: withId(header.quest_hide, frage.id, hidden) },
  };
  if (detached) await tx.querybatch(detach(detached));
  await saveAnswer(tx, evaluated, newFrage({ ...frage, ...change.frage }));
  await headers.save(tx, header.id, change.header);
  return change;
}

/** Puts another question in its place, for this element only. What was entered for the old one goes. */
export async function exchangeQuestion(
  tx: Db,
  { evaluated, header, headers }: Place,
  frage: Frage,
  { id, name, pflicht, kommentar }: Replacement,
): Promise<Change> {
  const detached = await attachedTo(tx, evaluated, [frage.id]);
  const change = {
    detached,
    frage: { ...BLANK, id, name, pf: pflicht, kommentar },
    header: { quest_last: exchanged(header.quest_last, frage.id, id) },
  };
  await tx.querybatch([
    ...detach(detached),
    deleteAnswers(evaluated, [frage.id]),
    blankAnswers(evaluated, [{ id }]),
  ]);
  await headers.save(tx, header.id, change.header);
  return change;
}

/** The questions of the category that neither the check nor the element has. */
export async function replacementsOf(
  db: Db,
  katref: number,
  taken: readonly number[],
): Promise<Replacement[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_questions')
      .select(['id', 'name', 'pflicht', 'kommentar'])
      .where('ref', '=', katref)
      .where('id', 'not in', among(taken))
      .orderBy('pos')
      .orderBy('name'),
  );
  return rows;
}

/** The answers about the element, or only those to some questions. */
export function deleteAnswers(
  { typ, check, itemtyp, itemref }: EvaluatedElement,
  questions?: readonly number[],
) {
  const { answers }: Evaluation = EVALUATIONS[typ];
  return qb
    .deleteFrom(answers.table as 'vrk_raumbuch_questions')
    .where(sql.ref(answers.check), '=', check)
    .where(sql.ref(itemtyp), '=', itemref)
    .$if(!!questions, (query) => query.where(sql.ref(answers.question), 'in', among(questions!)));
}
