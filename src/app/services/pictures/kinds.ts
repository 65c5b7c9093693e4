import type { TableName } from '../db/schema';
import {
  type ElementKind,
  ELEMENTS,
  PLACE_KINDS,
  recordFolder,
  type RecordPictures,
} from '../elements/kinds';
import { FIRST_LOCAL_ID } from '../server/ids';

/** Whose pictures they are. All of it stands in every queue row and goes to the server with the file. */
export interface PictureOwner {
  readonly pfad: PictureKind;
  /** The record, or the question. */
  readonly id: number;
  /**
   * The record's server id. For a question its evaluation of the element or its task; in a general
   * evaluation the component of a duplicated category, or -1.
   */
  readonly onlineid: number;
  /** The object, or the evaluation or activity that the record or question belongs to. */
  readonly objekt_id: number;
  /** The element that the question is about. */
  readonly itemid: number;
  /**
   * It is a component: a task can ask the same about the installation with the same number. The server
   * has no word for that; on the device the folder tells.
   */
  readonly part?: boolean;
}

type NameParts = (owner: PictureOwner) => (string | number)[];

const ofElement =
  (prefix: string): NameParts =>
  ({ onlineid, itemid, id }) => [prefix, onlineid, itemid, id];

/** The kinds whose owner is a question, with the parts of the folder's name. */
const QUESTIONS = {
  fragenbilder: ({ id, onlineid, objekt_id }: PictureOwner) =>
    onlineid > 0 ? ['k', onlineid, id] : ['a', objekt_id, id],
  fragenbilderrb: ofElement('r'),
  fragenbilderab: ofElement('a'),
  fragenbilderbb: ofElement('b'),
  qcrbilder: ofElement('r'),
  qcabilder: ofElement('a'),
  txbilder: ofElement('tx'),
} satisfies Record<string, NameParts>;

export type QuestionPictures = keyof typeof QUESTIONS;
export type PictureKind = RecordPictures | QuestionPictures;

/** How many pictures an owner may have: a number, or a configuration value and what counts without it. */
type Limit = number | { readonly key: string; readonly unset: number };

const rooms: Limit = { key: 'rb_building_images', unset: 4 };
const plant: Limit = { key: 'anlagenmaxanzahl_images', unset: 4 };
const faults: Limit = { key: 'stoerung_bilderzahl', unset: 0 };
const defects: Limit = { key: 'mangel_bilderzahl', unset: 0 };
const measures: Limit = { key: 'mn_maxPic', unset: 0 };

const LIMITS: Record<PictureKind, Limit> = {
  objekte: 1,
  gebaeude: { key: 'gb_building_images', unset: 4 },
  etagen: rooms,
  raeume: rooms,
  anlagen: plant,
  teile: plant,
  stobilder: faults,
  qcstobilder: faults,
  aktstobilder: faults,
  mglbilder: defects,
  zbmglbilder: defects,
  qcmglbilder: defects,
  ticketbilder: { key: 'ticket_bilderzahl', unset: 4 },
  mnbilder: measures,
  qcmnbilder: measures,
  zbmnbilder: measures,
  stmnbilder: measures,
  eqbilder: 5,
  fragenbilder: 6,
  fragenbilderrb: 5,
  fragenbilderab: 5,
  fragenbilderbb: 5,
  qcrbilder: 5,
  qcabilder: 5,
  txbilder: 5,
};

export const PICTURE_KINDS = Object.keys(LIMITS) as PictureKind[];

/**
 * Photos of floors never go up: the server may not know their kind. They stay on the device until
 * their floor is deleted.
 */
export const FLOOR_PHOTOS = 'etagen' satisfies PictureKind;

/** Kinds that are counted and sent together; a name that isn't here is one kind. */
const GROUPS = {
  objekte: ['raeume', 'objekte', 'gebaeude', 'anlagen', 'teile', 'mglbilder'],
  qs: ['fragenbilder', 'mnbilder', 'fragenbilderrb', 'fragenbilderab', 'fragenbilderbb'],
  qc: ['qcrbilder', 'qcabilder', 'qcmnbilder', 'qcstobilder', 'qcmglbilder'],
  zb: ['zbmglbilder', 'zbmnbilder'],
  st: ['stmnbilder'],
  mangel: ['mglbilder', 'zbmglbilder', 'qcmglbilder'],
  akt: ['txbilder', 'aktstobilder'],
} satisfies Record<string, PictureKind[]>;

export type PictureGroup = PictureKind | keyof typeof GROUPS;

export function kindsOf(typ: PictureGroup): readonly PictureKind[] {
  return typ in GROUPS ? GROUPS[typ as keyof typeof GROUPS] : [typ as PictureKind];
}

/** As the list of an SQL text: `tp IN (…)`. */
export function sqlList(kinds: readonly string[]): string {
  return kinds.map((kind) => `'${kind}'`).join();
}

export function isOfQuestion(kind: PictureKind): kind is QuestionPictures {
  return kind in QUESTIONS;
}

/**
 * The server may have photos of it that this device doesn't know: those of places, and of questions in a
 * check, never come back.
 */
export function maybeOnServer({ pfad, onlineid, objekt_id }: PictureOwner): boolean {
  if (isOfQuestion(pfad)) return pfad !== 'txbilder' && objekt_id < FIRST_LOCAL_ID;
  return PLACE_KINDS.some((kind) => kind === pfad) && onlineid > 0;
}

/** Where the owner's row keeps their number in `bilder` and their names in `bildernamen`. */
export function ownerTable(kind: RecordPictures): TableName {
  const elements = Object.keys(ELEMENTS) as ElementKind[];
  const owner = elements.find((each) =>
    (ELEMENTS[each].bilder as readonly string[]).includes(kind),
  );
  return ELEMENTS[owner!].table;
}

export function maxPictures(kind: PictureKind, getConfvalue: (key: string) => string): number {
  const limit = LIMITS[kind];
  if (typeof limit === 'number') return limit;
  const value = getConfvalue(limit.key);
  return value === '' ? limit.unset : Number(value) || 0;
}

/** The names of all other folders of questions end with a digit. */
export const PART = 't';

/**
 * Where new pictures of the owner go. Two questions can share a folder, because their numbers are
 * joined without a separator: only the queue tells whose a picture is.
 */
export function pictureFolder(owner: PictureOwner): string {
  const { pfad, id } = owner;
  if (!isOfQuestion(pfad)) return recordFolder(pfad, id);
  return `Tarvo/${pfad}/${QUESTIONS[pfad](owner).join('')}${owner.part ? PART : ''}`;
}
