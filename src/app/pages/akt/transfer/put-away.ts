import type { Db } from '../../../services/db/db.service';
import { among, qb } from '../../../services/db/statements';
import type { Tour } from '../akt-items';
import { withoutTasks } from './akt-delivery';

/** Takes activities off the device, and those of the tours of which nothing is left then. */
export async function putActivitiesAway(
  tx: Db,
  ids: readonly number[],
  tours: readonly Tour[],
): Promise<void> {
  await tx.querybatch([
    ...withoutTasks(ids),
    qb.deleteFrom('vrk_aktivitaeten').where('akt_id', 'in', among(ids)),
  ]);
  const { rows } = await tx.query(qb.selectFrom('vrk_aktivitaeten').select('akt_id'));
  const here = new Set(rows.map(({ akt_id }) => akt_id));
  const over = tours.filter(({ members }) => !members.some(({ id }) => here.has(id)));
  const gone = over.map(({ id }) => id);
  await tx.querybatch([qb.deleteFrom('vrk_aktrm').where('id', 'in', among(gone))]);
}
