import type { TranslateService } from '@ngx-translate/core';

import type { DbService } from '../../services/db/db.service';
import { among, qb } from '../../services/db/statements';
import type { ElementDeletion } from '../../services/elements/delete.service';
import { entriesLost, type Places, withAllBelow } from '../../services/elements/entries-lost';
import { out } from '../../services/elements/upload-state';
import { listed, recordName } from '../../services/transfer/upload/record-names';

/** The buildings and floors that were made for the room in a form; floors stand among the rooms. */
type MadePlaces = Pick<Places, 'gebaeude' | 'raeume'>;

/**
 * When that form is left: no list shows the places, so nobody could delete them later, and they would go up
 * with the next room. What holds anything by now stays, and so does what data collection lists. Of the others
 * `agrees` gets the names: a mistyped one looks like one that was made for the rooms to come.
 */
export async function deleteUnused(
  db: DbService,
  translate: TranslateService,
  deletion: ElementDeletion,
  made: MadePlaces,
  agrees: (names: string) => Promise<boolean>,
): Promise<void> {
  const unused = async (kind: keyof MadePlaces, floors: readonly number[] = []) => {
    const found = [];
    for (const row of await unlisted(db, kind, made[kind])) {
      const place = { raeume: floors, [kind]: [row.id] };
      const { raeume } = await withAllBelow(db, place);
      const isEmpty = raeume.every((id) => place.raeume.includes(id));
      if (isEmpty && !(await entriesLost(db, translate, place))) found.push(row);
    }
    return found;
  };
  const floors = await unused('raeume');
  const raeume = floors.map(({ id }) => id);
  const buildings = await unused('gebaeude', raeume);
  const names = [
    ...buildings.map((row) => recordName(translate, 'gebaeude', row)),
    ...floors.map((row) => recordName(translate, 'raeume', row)),
  ];
  if (!names.length || !(await agrees(listed(names)))) return;
  await deletion.deletePlaces({ raeume });
  await deletion.deletePlaces({ gebaeude: buildings.map(({ id }) => id) });
}

async function unlisted(db: DbService, kind: keyof MadePlaces, ids: readonly number[]) {
  const floors = qb.selectFrom('vrk_raumbuch').select(['id', 'bezeichnung', 'geschoss']);
  const buildings = qb.selectFrom('vrk_raumbuch_gebaeude').select(['id', 'bezeichnung']);
  const places = kind === 'raeume' ? floors : (buildings as unknown as typeof floors);
  const { rows } = await db.query(
    places.where('id', 'in', among(ids)).where('objekt_id', 'not in', out),
  );
  return rows;
}
