import type { DbService } from '../../db/db.service';
import { qb } from '../../db/statements';
import { readIds } from './selection';

/**
 * Makes rooms or installations elements of a condition assessment, beside those that are stored by now:
 * an upload may have given them other ids. Completes with false when the assessment is gone.
 */
export function assess(db: DbService, zb_id: number, ids: readonly number[]): Promise<boolean> {
  return db.transaction(async (tx) => {
    const assessments = qb.selectFrom('vrk_zustandsbewertung').select('elemente');
    const [found] = (await tx.query(assessments.where('zb_id', '=', zb_id))).rows;
    if (!found) return false;
    // the server knows them as texts
    const all = [...new Set([...readIds(found.elemente), ...ids])].map(String);
    const change = qb.updateTable('vrk_zustandsbewertung').set({ elemente: JSON.stringify(all) });
    await tx.query(change.where('zb_id', '=', zb_id));
    return true;
  });
}
