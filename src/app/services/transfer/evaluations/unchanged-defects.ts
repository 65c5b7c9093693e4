import type { Db, DbService } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { deletions } from '../../elements/deletions';
import { ELEMENTS } from '../../elements/kinds';
import type { CheckRecord } from '../../evaluation/checks/checks';
import { log } from '../../log';
import type { Pictures } from '../../pictures/pictures.service';
import type { RecordIds } from '../before/unclear-answers.service';
import type { IdPair } from '../upload/id-pairs';
import { asFetched } from './as-fetched';
import { FINDINGS, findingsIn, idsOf } from './findings';

/**
 * By kind what was found in evaluations, for the question before an upload. Defects that weren't changed
 * don't go up.
 */
export async function foundIds(
  db: Db,
  record: CheckRecord,
  ids: readonly number[],
): Promise<RecordIds> {
  const found = await findingsIn(db, record, ids);
  const same = await asFetched(db, 'mangel', idsOf(found, 'mangel'));
  const mangel = idsOf(found, 'mangel').filter((id) => !same.has(id));
  return {
    ...Object.fromEntries(FINDINGS.map((kind) => [kind, idsOf(found, kind)])),
    mangel,
  };
}

/**
 * Takes those of the defects off the device that came with their evaluation and weren't changed: the
 * server has them as they are. Completes with their ids.
 */
export async function putAwayUnchanged(
  db: DbService,
  pictures: Pictures,
  defects: readonly number[],
): Promise<IdPair[]> {
  const pairs = await db.transaction(async (tx) => {
    const same = [...(await asFetched(tx, 'mangel', defects))];
    const stored = qb.selectFrom('vrk_mangel').select(['id', 'online_id']);
    const { rows } = await tx.query(stored.where('id', 'in', among(same)));
    await tx.querybatch(deletions('mangel', same));
    return rows.map(({ id, online_id }) => ({ altID: id, neuID: online_id ?? 0 }));
  });
  const ids = pairs.map(({ altID }) => altID);
  // a copy of a photo that stays behind is no failure
  for (const bilder of ELEMENTS.mangel.bilder)
    await pictures.delBilder(bilder, ids).catch((error) => log('putAwayUnchanged', error));
  return pairs;
}
