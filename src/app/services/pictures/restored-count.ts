import type { CodeKind } from '../codes/stored-codes';
import type { Db } from '../db/db.service';
import { countPhotos } from '../evaluation/answers/photo-count';
import type { ChangeMarks } from '../places/register/change-marks.service';
import { isOfQuestion, type PictureKind, type PictureOwner } from './kinds';
import { writeCount } from './owner-count';
import type { Picture } from './queue';

/** Records that a new photo marks for their upload. */
const MARKED: Partial<Record<PictureKind, CodeKind>> = {
  anlagen: 'anlage',
  teile: 'bauteil',
  raeume: 'raum',
  eqbilder: 'equipment',
};

/** Does what the page of the record or question does with a new photo, when that page isn't open. */
export async function countRestored(
  db: Db,
  owner: PictureOwner,
  pictures: readonly Picture[],
  demands: boolean,
  changes: ChangeMarks,
): Promise<void> {
  const { pfad, id } = owner;
  if (isOfQuestion(pfad)) return countPhotos(db, owner, pictures.length, demands);
  await writeCount(db, owner, pictures);
  const code = MARKED[pfad];
  if (code) await changes.mark(code, id, code === 'equipment' || 'atRest');
}
