import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { readCheck } from '../../services/evaluation/categories/category-check';
import { categoryProgress } from '../../services/evaluation/categories/category-list';
import { getClass } from '../../services/evaluation/counts/traffic-light';
import { generalEvaluation } from './qs-asking';
import { loadQS } from './qs-check';

/**
 * Is the general evaluation of the check done? Lists can't tell: they show the questionnaire in its
 * place when that was answered last.
 */
export async function isGeneralDone(db: Db, id: number): Promise<boolean> {
  const check = await loadQS(db, id);
  if (!check) return true;
  const { nodes } = await readCheck(db, generalEvaluation(check, false));
  const { cta, total } = categoryProgress(nodes);
  const irrelevant = nodes.some(({ cls }) => cls === 'gc');
  return getClass(cta, total, irrelevant) === 'gc';
}

/**
 * The checks whose general evaluation is done without an answer: nothing in it is relevant. They are
 * counted like those that were never opened.
 */
export async function irrelevantChecks(db: Db): Promise<ReadonlySet<number>> {
  const marked = qb
    .selectFrom('vrk_audit_questions')
    .select('auditid as id')
    .where('nichtrelevant', '=', 1)
    .union(
      qb.selectFrom('vrk_audit_questions_dup').select('aid as id').where('nichtrelevant', '=', 1),
    );
  const { rows } = await db.query(
    qb.selectFrom('vrk_audits').select('id').where('total', '=', 0).where('id', 'in', marked),
  );
  const found = new Set<number>();
  for (const { id } of rows) if (await isGeneralDone(db, id)) found.add(id);
  return found;
}
