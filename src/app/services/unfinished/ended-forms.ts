import type { Db } from '../db/db.service';
import { PLACES } from '../elements/kinds';
import { CHECKS } from '../evaluation/checks/checks';
import { sentAs } from '../transfer/evaluations/findings';
import { staysHere } from '../transfer/modules/put-away';
import type { Freight } from '../transfer/upload/freight';
import { type LeftForm, leftForms } from './left-forms';

/** The left forms whose records an upload takes off the device, or out of data collection. */
export async function endedForms(
  db: Db,
  { lock, sends }: Pick<Freight, 'lock' | 'sends'>,
): Promise<LeftForm[]> {
  const left = await leftForms(db);
  if (!left.length) return left;
  const ids = new Map(Object.entries(await sends()).map(([kind, all]) => [kind, new Set(all)]));
  const checks = Object.keys(CHECKS).map((record) =>
    ids.get(sentAs(record as keyof typeof CHECKS)),
  );
  const stay = {
    energie: await staysHere(db, 'energie'),
    equipment: await staysHere(db, 'equipment'),
  };
  return left.filter(({ page, kind, record_id, opened, where }) => {
    if (page.startsWith('Da')) return lock === 'objekt' && ids.get('objekte')?.has(where.objekt_id);
    // places stay, under other ids
    if (kind in PLACES || stay[kind as keyof typeof stay]) return false;
    if (record_id) return ids.get(kind)?.has(record_id);
    // what was begun in an evaluation has nowhere to go without it
    const { ref_id, refid = ref_id } = opened as { ref_id?: number; refid?: number };
    return checks.some((each) => each?.has(refid ?? 0));
  });
}
