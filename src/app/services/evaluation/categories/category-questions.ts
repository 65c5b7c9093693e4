import { sql } from 'kysely';

import type { Db } from '../../db/db.service';
import type { Row } from '../../db/schema';
import { among, qb } from '../../db/statements';
import { isThere } from '../answers/photos-there';
import { type Frage, UNANSWERED } from '../answers/question';
import { type Answers, type Evaluation, type EvaluationKind, EVALUATIONS } from '../checks/kinds';
import { readDuplicate } from './category-texts';

export type Duplicate = Pick<
  Row<'vrk_audit_questions_dup_cat'>,
  'id' | 'name' | 'ref' | 'quest_last'
>;

type Question = Pick<Frage, 'id' | 'name' | 'ref' | 'komp' | 'pos' | 'pf' | 'fpf' | 'kommentar'>;

/** Those of the categories themselves, then those of each duplicate. */
export async function questionsOfCategories(
  db: Db,
  ids: readonly number[],
  duplicates: readonly Duplicate[],
): Promise<Question[]> {
  const lists = duplicates.map((each) => ({ ...each, fragen: readDuplicate(each.quest_last) }));
  const copied = lists.flatMap(({ fragen }) => fragen.map(({ id }) => id));
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_questions')
      .select(['id', 'name', 'ref', 'pos', 'pflicht as pf', 'fotopflicht as fpf', 'kommentar'])
      .where('id', 'in', among([...new Set([...ids, ...copied])]))
      .orderBy('pos')
      .orderBy('name'),
  );
  const known = new Map(rows.map((row) => [row.id, row]));
  const chosen = new Set(ids);
  return [
    ...rows.filter(({ id }) => chosen.has(id)).map((row) => ({ ...row, komp: -1 })),
    ...lists.flatMap(({ id: komp, ref, fragen }) =>
      fragen.map((frage) => ({ ...known.get(frage.id), ...frage, ref, komp })),
    ),
  ];
}

type Asked = Pick<Frage, 'id' | 'komp'>;
type Answer = Pick<
  Frage,
  | 'jein'
  | 'punkte'
  | 'punkte2'
  | 'bemerkung'
  | 'bilder'
  | 'photoThere'
  | 'fail'
  | 'nichtrelevant'
  | 'stored'
>;

const BLANK: Answer = { ...UNANSWERED, photoThere: false, punkte2: '', fail: 0, nichtrelevant: 0 };

/** In a check a question is asked once in its category, and once in each duplicate of it. */
export const questionKey = ({ id, komp }: Asked) => `${id} ${komp}`;

/** Reads all answers, and finds that to a question; without a row it is blank. */
export async function answersTo(
  db: Db,
  { typ, check }: { readonly typ: EvaluationKind; readonly check: number },
): Promise<(asked: Asked) => Answer> {
  const { answers, duplicates }: Evaluation = EVALUATIONS[typ];
  const found = new Map<string, Answer>();
  for (const table of duplicates ? [answers, duplicates] : [answers])
    for (const { id, komp, bildernamen, ...row } of await rowsOf(db, table, check)) {
      const punkte2 = row.punkte < 0 ? '' : row.punkte;
      const photoThere = isThere(bildernamen);
      found.set(questionKey({ id, komp }), { ...row, photoThere, punkte2, stored: true });
    }
  return (asked) => found.get(questionKey(asked)) ?? BLANK;
}

async function rowsOf(db: Db, { table, check, question, komp }: Answers, id: number) {
  // the questionnaire knows no such mark
  const isMarked = table !== 'vrk_audit_questionsfk';
  const { rows } = await db.query(
    qb
      .selectFrom(table as 'vrk_audit_questions')
      .select(['jein', 'punkte', 'bemerkung', 'bilder', 'bildernamen', 'fail'])
      .select([
        sql.ref<number>(question).as('id'),
        (komp ? sql.ref<number>(komp) : sql<number>`-1`).as('komp'),
        (isMarked ? sql.ref<number>('nichtrelevant') : sql<number>`0`).as('nichtrelevant'),
      ])
      .where(sql.ref(check), '=', id),
  );
  return rows;
}
