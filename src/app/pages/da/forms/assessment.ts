import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { readIds } from '../../../services/evaluation/checks/selection';
import { sentChecks } from '../../../services/transfer/evaluations/sent-checks';

export interface ObjectAssessment {
  readonly id: number;
  /** The installation is one of its elements. */
  readonly bw: boolean;
}

const assessments = qb.selectFrom('vrk_zustandsbewertung').select(['zb_id as id', 'elemente']);

/** The condition assessment of the installations in the object, if there is one. */
export async function checkzb(
  db: Db,
  anlage_id: number,
  objekt_id: number,
): Promise<ObjectAssessment | undefined> {
  const ofObject = assessments.where('objekt_id', '=', objekt_id).where('zb_typ', '=', 'anlage');
  // one that is on the server already takes no more elements
  const sent = await sentChecks(db, 'zustandsbewertung');
  const found = (await db.query(ofObject)).rows.find(({ id }) => !sent.has(id));
  if (!found) return undefined;
  const { id, elemente } = found;
  return { id, bw: readIds(elemente).includes(anlage_id) };
}
