import type { Db } from '../../services/db/db.service';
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
  return getClass(cta, total) === 'gc';
}
