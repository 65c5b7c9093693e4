import type { Db } from '../../db/db.service';
import type { Row } from '../../db/schema';
import { among, qb } from '../../db/statements';
import type { FailRule } from '../answers/levels';
import { type Frage, newFrage } from '../answers/question';
import { EVALUATIONS } from '../checks/kinds';
import { categoryIds, questionIds, readCategories, readQuestions } from '../checks/selection';
import { categoryList, type CategoryNode, categoryProgress, counted } from './category-list';
import { answersTo, type Duplicate, questionsOfCategories } from './category-questions';
import { readHidden, readNames } from './category-texts';

/** A service check in its general evaluation or its questionnaire. */
export interface CategoryCheck {
  readonly typ: keyof typeof PARTS;
  readonly check: number;
  readonly objekt_id: number;
  /** The activity that shows how far the check is, or 0. */
  readonly akt_id: number;
  /** Its kind, which limits the questions to exchange for; 0 for none. */
  readonly auditart: number;
  readonly rule: FailRule;
}

interface Texts {
  readonly categories: string;
  readonly questions: string;
  readonly hidden?: string;
  readonly names?: string;
  /** Categories that are asked about elsewhere. */
  readonly roots?: readonly number[];
}

/** Where the row of the check has what is asked. The questionnaire can't be changed. */
const PARTS = {
  qs: ({ cat_last, quest_last, quest_hide, dupname, rb, bb }: Row<'vrk_audits'>): Texts => ({
    categories: cat_last,
    questions: quest_last,
    hidden: quest_hide,
    names: dupname,
    roots: [rb, bb],
  }),
  fk: ({ cat_lastfk, quest_lastfk }: Row<'vrk_audits'>): Texts => ({
    categories: cat_lastfk,
    questions: quest_lastfk,
  }),
} as const;

/** All that is asked, with the answers so far. */
export interface Asked {
  readonly nodes: readonly CategoryNode[];
  readonly fragen: readonly Frage[];
}

/** Each table is read once, whatever is shown later. */
export async function readCheck(db: Db, check: CategoryCheck): Promise<Asked> {
  const audits = qb.selectFrom('vrk_audits').selectAll().where('id', '=', check.check);
  const texts = PARTS[check.typ]((await db.query(audits)).rows[0]);
  const entries = readCategories(texts.categories);
  const duplicates = await duplicatesOf(db, check);
  const categories = qb
    .selectFrom('vrk_categories')
    .select(['id', 'name', 'ref', 'level'])
    .where('id', 'in', among(categoryIds(entries)))
    .orderBy('pos')
    .orderBy('id');
  const { rows } = await db.query(categories);
  const names = readNames(texts.names);
  const nodes = categoryList({ rows, entries, names, duplicates, roots: texts.roots ?? [] });

  const isHidden = readHidden(texts.hidden);
  const asked = await questionsOfCategories(
    db,
    questionIds(readQuestions(texts.questions)),
    duplicates,
  );
  const answer = await answersTo(db, check);
  const fragen = asked.map((question) =>
    newFrage({ ...question, disabled: isHidden(question), ...answer(question) }),
  );
  return { nodes: counted(nodes, fragen, check.rule.jein), fragen };
}

async function duplicatesOf(db: Db, { typ, check }: CategoryCheck): Promise<Duplicate[]> {
  if (!('duplicates' in EVALUATIONS[typ])) return [];
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_audit_questions_dup_cat')
      .select(['id', 'name', 'ref', 'quest_last'])
      .where('aid', '=', check)
      .orderBy('id'),
  );
  return rows;
}

/** Stores how far the check is, also for its activity. */
export async function saveProgress(
  tx: Db,
  { check, akt_id }: CategoryCheck,
  nodes: readonly CategoryNode[],
): Promise<void> {
  const { cta, total } = categoryProgress(nodes);
  await tx.query(qb.updateTable('vrk_audits').set({ cta, total }).where('id', '=', check));
  if (akt_id > 0)
    await tx.query(
      qb
        .updateTable('vrk_aktivitaeten')
        .set({ ctaf: cta, totf: total, totu: 1 })
        .where('akt_id', '=', akt_id),
    );
}
