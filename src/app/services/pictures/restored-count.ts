import type { Db } from '../db/db.service';
import { ELEMENTS } from '../elements/kinds';
import { countPhotos } from '../evaluation/answers/photo-count';
import type { ChangeMarks } from '../places/register/change-marks.service';
import { isOfQuestion, type PictureOwner } from './kinds';
import { writeCount } from './owner-count';
import type { Picture } from './queue';

/** Records that a new photo marks for their upload. */
const MARKED = ['anlagen', 'teile', 'raeume', 'equipment'] as const;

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
  // floors have a second kind of photos, and no mark
  const kind = MARKED.find((each) => ELEMENTS[each].bilder[0] === pfad);
  if (kind) await changes.mark(kind, id, kind === 'equipment' || 'atRest');
}
