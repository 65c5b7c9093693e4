import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { isOfQuestion, ownerTable, type PictureOwner } from '../../../services/pictures/kinds';
import type { Picture } from '../../../services/pictures/queue';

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
