import type { Db } from '../../db/db.service';
import { deletions } from '../../elements/deletions';
import { ELEMENTS } from '../../elements/kinds';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import { log } from '../../log';
import type { Pictures } from '../../pictures/pictures.service';
import { dequeue, ofEvaluations } from '../../pictures/queue';
import { deleteChecks, FINDINGS, findingsIn, idsOf } from './findings';

/** Deletes the files of what a transaction has taken away. */
export type FileRemoval = (pictures: Pictures) => Promise<void>;

/**
 * Takes evaluations off the device with all that was found in them, or with `findings` of some kinds, and
 * all photos: what no list shows any more would count as unsent for ever.
 */
export async function removeChecks(
  tx: Db,
  record: CheckRecord,
  ids: readonly number[],
  findings = FINDINGS as readonly (typeof FINDINGS)[number][],
): Promise<FileRemoval> {
  const found = await findingsIn(tx, record, ids);
  // those that are due come from an earlier upload, and the server waits for them
  const waiting = ofEvaluations(CHECKS[record].fragenbilder, ids).where('tosend', '=', 0);
  const photos = (await tx.query(waiting)).rows;
  await tx.querybatch([
    ...findings.flatMap((kind) => deletions(kind, idsOf(found, kind), ELEMENTS[kind].bilder)),
    dequeue(photos),
    ...deleteChecks(record, ids),
  ]);
  return async (pictures) => {
    // the records are gone by now: a file that stays behind is no failure
    const told = (error: unknown) => log('removeChecks', error);
    for (const kind of findings)
      for (const bilder of ELEMENTS[kind].bilder)
        await pictures.delBilder(bilder, idsOf(found, kind)).catch(told);
    await pictures.delete(photos).catch(told);
  };
}
