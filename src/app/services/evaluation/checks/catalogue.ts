import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { type Level, readLevels } from '../answers/levels';
import { type CategoryEntry, questionIds, readCategories, readQuestions } from './selection';

/** What a check asks about each of its elements, and on which scale. */
export interface Catalogue {
  readonly variant: readonly Level[];
  readonly categories: readonly CategoryEntry[];
  readonly questions: readonly number[];
  /** By category the number of questions. */
  readonly asked: ReadonlyMap<number, number>;
}

/** The row of a check, which has this as JSON texts. */
interface Holder {
  readonly stufen: string | null;
  readonly cat_first: string | null;
  readonly quest_first: string | null;
}

export async function readCatalogue(db: Db, row: Holder): Promise<Catalogue> {
  const questions = questionIds(readQuestions(row.quest_first));
  const counts = qb
    .selectFrom('vrk_questions')
    .select(['ref', ({ fn }) => fn.countAll<number>().as('count')])
    .where('id', 'in', among(questions))
    .groupBy('ref');
  const { rows } = await db.query(counts);
  return {
    variant: readLevels(row.stufen),
    categories: readCategories(row.cat_first),
    questions,
    asked: new Map(rows.map(({ ref, count }) => [ref, count])),
  };
}
