import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { bildertasksfor } from '../../pictures/queue';

/**
 * The queue ids of all pictures that go up with condition assessments. Those of the installations
 * themselves are due from now on, where the server knows the installation.
 */
export async function zbbildertasks(
  db: Db,
  zbids: readonly number[],
  anlagenids: readonly number[],
): Promise<number[]> {
  const own = await bildertasksfor(db, 'zb', 'objekt_id', zbids);
  const installations = await bildertasksfor(db, 'anlagen', 'lokalid', anlagenids);
  await db.query(
    qb
      .updateTable('bilder_protokoll')
      .set({ tosend: 1 })
      .where('id', 'in', among(installations))
      .where('onlineid', '>', 0),
  );
  return [...own, ...installations];
}
