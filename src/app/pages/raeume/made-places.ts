import type { TranslateService } from '@ngx-translate/core';

import type { DbService } from '../../services/db/db.service';
import type { ElementDeletion } from '../../services/elements/delete.service';
import { entriesLost, type Places, withAllBelow } from '../../services/elements/entries-lost';

/** The buildings and floors that were made for the room in a form; floors stand among the rooms. */
type MadePlaces = Pick<Places, 'gebaeude' | 'raeume'>;

/**
 * When its user gives the room up: no list shows the places, so nobody could delete them later, and they
 * would go up with the next room. What holds anything by now stays.
 */
export async function deleteUnused(
  db: DbService,
  translate: TranslateService,
  deletion: ElementDeletion,
  { gebaeude, raeume }: MadePlaces,
): Promise<void> {
  const isUnused = async (place: Partial<Places>) =>
    (await withAllBelow(db, place)).raeume.every((id) => place.raeume?.includes(id)) &&
    !(await entriesLost(db, translate, place));
  for (const id of raeume) if (await isUnused({ raeume: [id] })) await deletion.delEtagen([id]);
  for (const id of gebaeude)
    if (await isUnused({ gebaeude: [id] })) await deletion.delGebaeude([id]);
}
