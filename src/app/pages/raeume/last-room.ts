import type { Store } from '../../platform/store';
import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { NOWHERE, type Place } from '../../services/places/place';

interface LastRoom {
  readonly place: Place;
  readonly tech_id: number;
}

/** Rooms are recorded floor by floor: where the last one was saved, the next one starts. */
export async function lastRoom(db: Db, store: Store): Promise<LastRoom> {
  const entry = (key: string) => Number(store.get(key)) || 0;
  const floor = qb
    .selectFrom('vrk_raumbuch')
    .select(['id as etage_id', 'gebaeude as geb_id', 'objekt_id'])
    // it may have been archived or deleted since, or belong to another account
    .where('id', '=', entry('default_etage_id'))
    .where('objekt_id', '=', entry('default_objekt_id'))
    .where('geschoss', '=', 0)
    .where('archiviert', '=', 0);
  const place = (await db.query(floor)).rows.at(0);
  if (!place) return { place: NOWHERE, tech_id: 0 };
  return {
    place: { ...place, geb_id: place.geb_id ?? 0, raum_id: 0 },
    tech_id: entry('default_kat_id'),
  };
}

export async function rememberRoom(store: Store, { place, tech_id }: LastRoom): Promise<void> {
  await store.set('default_objekt_id', `${place.objekt_id}`);
  await store.set('default_gebaeude_id', `${place.geb_id}`);
  await store.set('default_etage_id', `${place.etage_id}`);
  await store.set('default_kat_id', `${tech_id}`);
}
