import type { Choice } from '../lists/search';

/** Where something is, from the object down to the room; 0 is nothing chosen. */
export interface Place {
  readonly objekt_id: number;
  readonly geb_id: number;
  readonly etage_id: number;
  readonly raum_id: number;
}

export type PlaceLevel = keyof Place;

export const PLACE_LEVELS: readonly PlaceLevel[] = ['objekt_id', 'geb_id', 'etage_id', 'raum_id'];

/** What equipment calls the levels, and what a form was left with. */
export const COLUMN_OF_LEVEL = {
  objekt_id: 'objekt_id',
  geb_id: 'gebaeude_id',
  etage_id: 'geschoss',
  raum_id: 'raum_id',
} as const satisfies Record<PlaceLevel, string>;

type PlaceColumns = Readonly<Record<(typeof COLUMN_OF_LEVEL)[PlaceLevel], number>>;

export function placeOf({ objekt_id, gebaeude_id, geschoss, raum_id }: PlaceColumns): Place {
  return { objekt_id, geb_id: gebaeude_id, etage_id: geschoss, raum_id };
}

export function movedTo({ objekt_id, geb_id, etage_id, raum_id }: Place): PlaceColumns {
  return { objekt_id, gebaeude_id: geb_id, geschoss: etage_id, raum_id };
}

type PlaceTexts = readonly [name: string, title: string, ask: string, make?: string];

/**
 * Keys of each level's name, of its dialog's title, of what asks for a choice and, where one can be
 * made on the way, of what does that.
 */
export const PLACE_TEXTS: Record<PlaceLevel, PlaceTexts> = {
  objekt_id: ['GENERAL.FM.object', 'GENERAL.FM.objects', 'GENERAL.FM.selectobject'],
  geb_id: ['GENERAL.FM.building', 'GENERAL.FM.buildings', 'GENERAL.FM.selectbuilding'],
  etage_id: [
    'GENERAL.FM.floor',
    'GENERAL.FM.floors',
    'GENERAL.FM.selectfloor',
    'RAEUME.addfloortitle',
  ],
  raum_id: ['GENERAL.FM.room', 'GENERAL.FM.rooms', 'GENERAL.FM.selectroom', 'RAEUME.add'],
};

export const NOWHERE: Place = { objekt_id: 0, geb_id: 0, etage_id: 0, raum_id: 0 };

/** A choice empties what lies below it. */
export function choose(place: Place, level: PlaceLevel, id: number): Place {
  const below = PLACE_LEVELS.slice(PLACE_LEVELS.indexOf(level) + 1);
  return { ...place, [level]: id, ...Object.fromEntries(below.map((each) => [each, 0])) };
}

/**
 * What the device doesn't know, or has yet to read, stays the chosen one under this name: a look at its field would
 * empty it.
 */
export function withHeld(known: readonly Choice[], id: number, name: string): readonly Choice[] {
  return !id || known.some((each) => each.id === id) ? known : [...known, { id, name }];
}
