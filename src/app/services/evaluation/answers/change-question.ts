import { sql } from 'kysely';

import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import type { Headers } from '../checks/headers';
import { exchanged, withId } from '../checks/selection';
import type { Header } from '../walk/walk';
import {
  answersOf,
  blankAnswers,
  type Evaluated,
  type EvaluatedElement,
  ownerOf,
  saveAnswer,
} from './answers';
import { type Attached, attachedTo, detach } from './attached';
import { type Frage, newFrage, UNANSWERED } from './question';

/** A question that can take the place of another one. */
export interface Replacement {
  readonly id: number;
  readonly name: string;
  readonly pflicht: number;
  readonly fotopflicht: number;
  readonly kommentar: string;
}

/** What is different afterwards, for the records on the screen: they change when it is stored. */
export interface AnswerChange {
  readonly frage: Partial<Frage>;
  /** What was deleted with it; its files are still there. */
  readonly detached?: Attached;
}

export interface Change extends AnswerChange {
  readonly header: Partial<Header>;
}

interface Place {
  readonly evaluated: Evaluated;
  readonly header: Header;
  readonly headers: Headers;
}

const BLANK = { ...UNANSWERED, photoThere: false, punkte2: 0, sto: 0 };

/** Deletes all that was entered for the question, or shows it again, blank. */
export async function hideAnswer(
  tx: Db,
  evaluated: Evaluated,
  frage: Frage,
  hidden: boolean,
): Promise<AnswerChange> {
  const detached = hidden ? await attachedTo(tx, evaluated, [frage.id]) : undefined;
  // what isn't answered yet lacks nothing
  const change = { detached, frage: { ...(hidden && BLANK), fail: 0, disabled: hidden } };
  if (detached) await tx.querybatch(detach(detached));
  await saveAnswer(tx, evaluated, newFrage({ ...frage, ...change.frage }));
  return change;
}

/** Puts a blank answer to another question in the place of one, with all that was entered for that. */
export async function exchangeAnswer(
  tx: Db,
  evaluated: Evaluated,
  frage: Frage,
  { id, name, pflicht, kommentar }: Replacement,
): Promise<AnswerChange> {
  const detached = await attachedTo(tx, evaluated, [frage.id]);
  await tx.querybatch([
    ...detach(detached),
    deleteAnswers(evaluated, [frage.id]),
    blankAnswers(evaluated, [{ id }]),
  ]);
  return { detached, frage: { ...BLANK, id, name, pf: pflicht, fail: 0, kommentar } };
}

/** Hides the question from its element, with all that was entered for it, or shows it again, blank. */
export async function hideQuestion(
  tx: Db,
  { evaluated, header, headers }: Place,
  frage: Frage,
  hidden: boolean,
): Promise<Change> {
  const quest_hide = withId(header.quest_hide, frage.id, hidden);
  const change = await hideAnswer(tx, evaluated, frage, hidden);
  await headers.save(tx, header.id, { quest_hide });
  return { ...change, header: { quest_hide } };
}

/** Puts another question in its place, for this element only. What was entered for the old one goes. */
export async function exchangeQuestion(
  tx: Db,
  { evaluated, header, headers }: Place,
  frage: Frage,
  by: Replacement,
): Promise<Change> {
  const quest_last = exchanged(header.quest_last, frage.id, by.id);
  const change = await exchangeAnswer(tx, evaluated, frage, by);
  await headers.save(tx, header.id, { quest_last });
  // where photos can be demanded, this question has its own rule
  const fpf = frage.fpf === undefined ? undefined : by.fotopflicht;
  return { ...change, frage: { ...change.frage, fpf }, header: { quest_last } };
}

/**
 * The questions of the category that neither the check nor the element has. A service check of a
 * certain kind is asked those of its kind and of none.
 */
export async function replacementsOf(
  db: Db,
  katref: number,
  taken: readonly number[],
  art = 0,
): Promise<Replacement[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_questions')
      .select(['id', 'name', 'pflicht', 'fotopflicht', 'kommentar'])
      .where('ref', '=', katref)
      .$if(art > 0, (query) => query.where('art', 'in', [0, art]))
      .where('id', 'not in', among(taken))
      .orderBy('pos')
      .orderBy('name'),
  );
  return rows;
}

/** The answers about the element, or only those to some questions. */
export function deleteAnswers(evaluated: EvaluatedElement, questions?: readonly number[]) {
  const { table, question } = answersOf(evaluated);
  return qb
    .deleteFrom(table as 'vrk_raumbuch_questions')
    .where((row) => row.and(ownerOf(evaluated)))
    .$if(!!questions, (query) => query.where(sql.ref(question), 'in', among(questions!)));
}
