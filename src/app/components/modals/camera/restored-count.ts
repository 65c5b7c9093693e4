import type { CodeKind } from '../../../services/codes/stored-codes';
import type { Db } from '../../../services/db/db.service';
import { countPhotos } from '../../../services/evaluation/photo-count';
import {
  isOfQuestion,
  type PictureKind,
  type PictureOwner,
} from '../../../services/pictures/kinds';
import type { Picture } from '../../../services/pictures/queue';
import type { ChangeMarks } from '../../../services/places/register/change-marks.service';
import { writeCount } from './owner-count';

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
