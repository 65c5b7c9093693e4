import type { DbService } from '../../db/db.service';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import type { Unguarded } from '../before/changed-elsewhere';
import { named, type UploadResults } from '../upload/upload-results';
import { asFetched } from './as-fetched';
import { markSent } from './sent-checks';

/*
 * The user can have the same evaluation on two devices. One that he has only answered on the other leaves this
 * device without an upload, which would empty it.
 */

/**
 * Gives those their result in which there are new entries on the server, and none from here. Completes with
 * the others, which the user is asked about: so he is where an answer only lacks something.
 */
export async function withoutOutdated(
  db: DbService,
  open: readonly Unguarded[],
  results: UploadResults,
): Promise<readonly Unguarded[]> {
  const outdated = new Set<Unguarded>();
  for (const record of Object.keys(CHECKS) as CheckRecord[]) {
    const changed = open.filter(
      ({ kind, differences }) => kind === record && differences?.some(({ there }) => there),
    );
    const same = changed.length ? await asFetched(db, record, idsOf(changed)) : new Set();
    for (const each of changed) if (same.has(each.id)) outdated.add(each);
  }
  for (const each of outdated)
    results.set(named(each.kind, each), { is: 'outdated', online_id: each.online_id });
  return open.filter((each) => !outdated.has(each));
}

/** From now on they count as sent. One that was answered here meanwhile stays. */
export async function passOutdated(
  db: DbService,
  record: CheckRecord,
  ids: readonly number[],
  results: UploadResults,
): Promise<void> {
  const outdated = ids.flatMap((id) => {
    const result = results.of({ kind: record, id });
    return result?.is === 'outdated' ? result : [];
  });
  if (!outdated.length) return;
  const same = await db.transaction(async (tx) => {
    const same = await asFetched(tx, record, idsOf(outdated));
    const pairs = outdated.map(({ id, online_id }) => ({ altID: id, neuID: online_id }));
    await tx.querybatch([
      markSent(
        record,
        pairs.filter(({ altID }) => same.has(altID)),
      ),
    ]);
    return same;
  });
  for (const { online_id, ...each } of outdated)
    if (same.has(each.id)) results.set(each, { is: 'sent', online_id });
}

const idsOf = (records: readonly { readonly id: number }[]) => records.map(({ id }) => id);
