import type { TranslateService } from '@ngx-translate/core';

import type { DbService } from '../../services/db/db.service';
import { among, qb } from '../../services/db/statements';
import type { ElementDeletion } from '../../services/elements/delete.service';
import { entriesLost, type Places, withAllBelow } from '../../services/elements/entries-lost';
import { out } from '../../services/elements/upload-state';

/** The buildings and floors that were made for the room in a form; floors stand among the rooms. */
type MadePlaces = Pick<Places, 'gebaeude' | 'raeume'>;

/**
 * When that form is left: no list shows the places, so nobody could delete them later, and they would go up
 * with the next room. What holds anything by now stays, and so does what data collection lists.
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
  for (const id of await unlisted(db, 'vrk_raumbuch', raeume))
    if (await isUnused({ raeume: [id] })) await deletion.delEtagen([id]);
  for (const id of await unlisted(db, 'vrk_raumbuch_gebaeude', gebaeude))
    if (await isUnused({ gebaeude: [id] })) await deletion.delGebaeude([id]);
}

async function unlisted(
  db: DbService,
  table: 'vrk_raumbuch' | 'vrk_raumbuch_gebaeude',
  ids: readonly number[],
): Promise<number[]> {
  const places = qb.selectFrom(table as 'vrk_raumbuch').select('id');
  const { rows } = await db.query(
    places.where('id', 'in', among(ids)).where('objekt_id', 'not in', out),
  );
  return rows.map(({ id }) => id);
}
