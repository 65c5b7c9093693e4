/** Where something is, from the object down to the room; 0 is nothing chosen. */
export interface Place {
  readonly objekt_id: number;
  readonly geb_id: number;
  readonly etage_id: number;
  readonly raum_id: number;
}

export type PlaceLevel = keyof Place;

export const PLACE_LEVELS: readonly PlaceLevel[] = ['objekt_id', 'geb_id', 'etage_id', 'raum_id'];

export const NOWHERE: Place = { objekt_id: 0, geb_id: 0, etage_id: 0, raum_id: 0 };

/** A choice empties what lies below it. */
export function choose(place: Place, level: PlaceLevel, id: number): Place {
  const below = PLACE_LEVELS.slice(PLACE_LEVELS.indexOf(level) + 1);
  return { ...place, [level]: id, ...Object.fromEntries(below.map((each) => [each, 0])) };
}
