import type { Store } from '../store.ts';

const STAIRS = 'B7D1A0E4-52C8-4F0B-8E1D-93A64C2F7A10';

/**
 * Beside the entrances: object, name, and the beacon's UUID, major and minor where there is one. The
 * two stairs differ only in `major`; the maker of the first beacon writes UUIDs in small letters.
 */
const LOCATIONS = {
  heizung: [1, 'Heizungskeller', 'c2a9f3d4-0b6e-4c1f-9d57-1e8b40a6f3c5', 10, 1],
  altbau: [2, 'Treppenhaus Altbau', STAIRS, 1, 7],
  anbau: [2, 'Treppenhaus Anbau', STAIRS, 2, 7],
  kueche: [3, 'Küche', STAIRS, 3, 1],
  turnhalle: [1, 'Turnhalle', '0E5F7C22-9A41-4D38-B6C3-7F1D2E9084AB', 1, 1],
  schulhof: [1, 'Schulhof'],
  ratssaal: [2, 'Ratssaal'],
  garten: [3, 'Garten & Spielgeräte'],
} as const;

export type Locations = Readonly<Record<keyof typeof LOCATIONS, number>>;

/** Answers the ids of the locations. */
export function addLocations(store: Store): Locations {
  const ids = Object.entries(LOCATIONS).map(([key, [objekt_id, name, uuid, major, minor]]) => {
    const { kurzname } = store.first<{ kurzname: string }>(
      'SELECT kurzname FROM vrk_objekte WHERE id = ?',
      objekt_id,
    )!;
    const id = store.insert('vrk_standorte', {
      objekt_id,
      objekt_name: kurzname,
      sort_name: `${kurzname}, ${name}`,
      sort_typ: uuid ? 'beacon' : 'gps',
      sort_uuid: uuid ?? '',
      sort_major: major ?? 0,
      sort_minor: minor ?? 0,
      sort_status: 1,
      // nobody has measured where the cellar is
      ...(key !== 'heizung' && { sort_gpslat: '51.23110', sort_gpslon: '9.42270' }),
    });
    return [key, id];
  });
  return Object.fromEntries(ids) as Locations;
}
