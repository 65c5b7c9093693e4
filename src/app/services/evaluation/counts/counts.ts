import { sql } from 'kysely';

import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { checkOf } from '../checks/checks';
import {
  type Evaluation,
  type EvaluationKind,
  EVALUATIONS,
  type ElementColumn,
} from '../checks/kinds';

/** Whose answers are counted. */
interface Counted {
  readonly typ: EvaluationKind;
  readonly check: number;
  /** The questions are answered with yes and no. */
  readonly jein?: boolean;
}

/** The answer rows about one element in one category. */
export interface AnswerCount {
  readonly element: number;
  readonly category: number;
  readonly total: number;
  /** The hidden ones, and the answered ones among the others. */
  readonly disf: number;
  readonly count: number;
  /** Those for which anything was entered: all others are blank, as somebody has only looked at them. */
  readonly entered: number;
}

export interface Asking extends Counted {
  /** Those of its template. */
  readonly questions: readonly number[];
  /** Tells what was `entered`, which takes as long as all the rest; without it, that is everything. */
  readonly tellsEntered?: true;
}

/** Counts the answers about all elements of a kind, or one of them. A question counts in its own category. */
export async function countAnswers(
  db: Db,
  asking: Asking,
  itemtyp: ElementColumn,
  element?: number,
): Promise<AnswerCount[]> {
  const { typ, check, jein, tellsEntered } = asking;
  const { answers }: Evaluation = EVALUATIONS[typ];
  const column = (name: string) => sql.ref<number>(`A.${name}`);
  const isAnswered = jein ? sql`A.jein <> ''` : sql`A.punkte >= 0`;
  const { rows } = await db.query(
    qb
      .selectFrom(`${answers.table} as A` as 'vrk_raumbuch_questions as A')
      .leftJoin('vrk_questions as Q', 'Q.id', column(answers.question) as never)
      .select([
        column(itemtyp).as('element'),
        sql<number>`ifnull(Q.ref, 0)`.as('category'),
        sql<number>`count(*)`.as('total'),
        sql<number>`sum(A.hide <> 0)`.as('disf'),
        sql<number>`sum(A.hide = 0 AND ${isAnswered})`.as('count'),
        sql<number>`sum(${tellsEntered ? isEntered(asking, itemtyp) : 1})`.as('entered'),
      ])
      .where(column(answers.check), '=', check)
      .$if(element !== undefined, (query) => query.where(column(itemtyp), '=', element!))
      .groupBy([column(itemtyp), 'Q.ref']),
  );
  return rows;
}

/** Whatever was entered for a question counts, rated or not. */
function isEntered({ typ, check, questions }: Asking, itemtyp: ElementColumn) {
  const { massnahmen, stoerung } = checkOf(typ);
  const place = [itemtyp, 'quest_id'] as unknown as ['raum_id', 'quest_id'];
  const measures = qb
    .selectFrom('vrk_massnahmen')
    .select(place)
    .where('aid', '=', check)
    .where('mn_art', 'in', massnahmen);
  const faults =
    stoerung && qb.selectFrom('vrk_stoerung').select(place).where(stoerung, '=', check);
  const question = sql.ref(`A.${EVALUATIONS[typ].answers.question}`);
  const conditions = [
    sql`A.punkte >= 0 OR A.jein <> '' OR A.bemerkung <> '' OR A.bilder > 0 OR A.hide <> 0`,
    // it has taken the place of another one
    sql`${question} NOT IN ${among(questions)}`,
    sql`(${sql.ref(`A.${itemtyp}`)}, ${question}) IN (${measures})`,
  ];
  if (faults) conditions.push(sql`(${sql.ref(`A.${itemtyp}`)}, ${question}) IN (${faults})`);
  return sql.join(conditions, sql` OR `);
}

/** How many elements have answers, also those that no menu shows any more. */
export async function countElements(db: Db, { typ, check }: Counted): Promise<number> {
  const { answers, elements }: Evaluation = EVALUATIONS[typ];
  const column = (name: string) => sql.ref<number>(name);
  const found = qb
    .selectFrom(answers.table as 'vrk_raumbuch_questions')
    .select(sql`1`.as('one'))
    .where(column(answers.check), '=', check)
    .groupBy(Object.keys(elements).map(column));
  const count = qb.selectFrom(found.as('E')).select(({ fn }) => fn.countAll<number>().as('count'));
  return (await db.query(count)).rows[0].count;
}

/** How far an element is. */
export type Progress = Pick<AnswerCount, 'total' | 'disf' | 'count'>;

/** The categories in which something was entered. Those that were only looked at don't count. */
export const begunIn = (counts: readonly AnswerCount[]) =>
  counts.filter(({ entered }) => entered > 0);

/**
 * How far an element is in categories that were begun there. All questions of these count, also those
 * whose blank rows stayed behind on the way from the server; `asked` tells their number by category.
 */
export function progressIn(
  counts: readonly AnswerCount[],
  asked: ReadonlyMap<number, number>,
): Progress {
  const sum = { total: 0, disf: 0, count: 0 };
  for (const { category, total, disf, count } of counts) {
    sum.total += Math.max(total, asked.get(category) ?? 0);
    sum.disf += disf;
    sum.count += count;
  }
  return sum;
}
