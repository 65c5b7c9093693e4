import type { Db } from '../db/db.service';
import { qb } from '../db/statements';
import { isOfQuestion, ownerTable, type PictureOwner } from './kinds';
import type { Picture } from './queue';

/** Records keep the number and names of their pictures; for questions their pages do it. */
export async function writeCount(
  db: Db,
  { pfad, id }: PictureOwner,
  pictures: readonly Picture[],
): Promise<void> {
  if (isOfQuestion(pfad)) return;
  // all tables of records with pictures have these columns
  const table = ownerTable(pfad) as 'vrk_objekte';
  const bildernamen = pictures.map(({ fname }) => fname).join();
  const count = qb.updateTable(table).set({ bilder: pictures.length, bildernamen });
  await db.query(count.where('id', '=', id));
}
