import type { Db } from '../../db/db.service';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import { bildertasksfor } from '../../pictures/queue';
import { findingsIn, idsOf } from './findings';
import { photoOwners } from './sent-checks';

/** The queue ids of all photos in evaluations, due or not. */
export async function checkPictures(
  db: Db,
  record: CheckRecord,
  ids: readonly number[],
): Promise<number[]> {
  const owners = await photoOwners(db, record, ids);
  const defects = idsOf(await findingsIn(db, record, ids), 'mangel');
  const queued = await Promise.all([
    bildertasksfor(db, CHECKS[record].bilder, 'objekt_id', owners),
    // those of a service check's defects name the object
    bildertasksfor(db, 'mangel', 'lokalid', defects),
  ]);
  return [...new Set(queued.flat())];
}
