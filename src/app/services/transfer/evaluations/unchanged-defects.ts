import type { DbService } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { deletions } from '../../elements/deletions';
import { ELEMENTS } from '../../elements/kinds';
import { log } from '../../log';
import type { Pictures } from '../../pictures/pictures.service';
import type { IdPair } from '../upload/id-pairs';
import { asFetched } from './as-fetched';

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
