import type { Db } from '../db/db.service';
import { PLACES } from '../elements/kinds';
import { CHECKS } from '../evaluation/checks/checks';
import { findingsIn } from '../transfer/evaluations/findings';
import { staysHere } from '../transfer/modules/put-away';
import type { Freight } from '../transfer/upload/freight';
import { type LeftForm, leftForms } from './left-forms';

/** Once the server knows a meter, its place and medium stay. Before, they can be changed. */
const isFixedThen = ({ kind, moved, values }: LeftForm): boolean =>
  kind === 'energie' && (moved || 'tech_id' in values || 'tech_id2' in values);

/** The left forms that nobody can go on with after an upload, most because it takes their records away. */
export async function endedForms(
  db: Db,
  { lock, sends }: Pick<Freight, 'lock' | 'sends'>,
): Promise<LeftForm[]> {
  const left = await leftForms(db);
  if (!left.length) return left;
  const ids = new Map(Object.entries(await sends()).map(([kind, all]) => [kind, new Set(all)]));
  const records = Object.keys(CHECKS) as (keyof typeof CHECKS)[];
  const checks = records.map((record) => ids.get(record));
  // what came with a check leaves with it, also when it doesn't go up
  const found = await Promise.all(
    records.map((record, i) => findingsIn(db, record, [...(checks[i] ?? [])])),
  );
  const stay = {
    energie: await staysHere(db, 'energie'),
    equipment: await staysHere(db, 'equipment'),
  };
  return left.filter((form) => {
    const { page, kind, record_id, opened, where } = form;
    if (page.startsWith('Da')) return lock === 'objekt' && ids.get('objekte')?.has(where.objekt_id);
    // places stay, under other ids
    if (kind in PLACES) return false;
    if (stay[kind as keyof typeof stay] && !isFixedThen(form)) return false;
    if (record_id)
      return (
        ids.get(kind)?.has(record_id) ||
        found.flat().some((each) => each.kind === kind && each.id === record_id)
      );
    // what was begun in an evaluation has nowhere to go without it
    const { ref_id, refid = ref_id } = opened as { ref_id?: number; refid?: number };
    return checks.some((each) => each?.has(refid ?? 0));
  });
}
