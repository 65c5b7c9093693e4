import type { ColumnName, TableName } from '../db/schema';
import type { LockKind } from '../server/locks';
import {
  anlagenMap,
  bauteileMap,
  type ElementTyp,
  gebaeudeMap,
  type IdColumn,
  objekteMap,
  raumeMap,
} from './references';

type ValueTable = Extract<TableName, `vrk_spezifikation_value${string}` | `${string}_spez`>;

interface Element<T extends TableName> {
  readonly table: T;
  readonly key: ColumnName<T>;
  /** The column by which users know the record. */
  readonly name: ColumnName<T>;
  /** Key of the text that names the kind. */
  readonly label: string;
  /** The table of its user-defined fields' values, and what their definitions call the kind. */
  readonly values: ValueTable;
  readonly speztyp: string;
  /** The kinds of its photos, each also their folder. */
  readonly bilder: readonly string[];
  readonly lock?: LockKind;
}

/** With `only`, it is one of this kind while another entry says so. */
type Remembered =
  | string
  | { readonly entry: string; readonly only: { readonly entry: string; readonly value: string } };

interface Place<T extends TableName> extends Element<T> {
  /** What the `typ` of tickets, evaluations and tasks calls the kind. */
  readonly typ: ElementTyp;
  /** What the pages of faults, defects and tickets call it, and the server's calls about these. */
  readonly mst: string;
  /** The column by which defects, and answers of evaluations, name one. */
  readonly column: ColumnName<'vrk_mangel'>;
  /** What the server calls their list in uploads, and in all that an object holds. */
  readonly uploadList: string;
  readonly downloadList: string;
  /** The columns elsewhere that hold its id. */
  readonly references: readonly IdColumn[];
  /** Entries of the key-value store that remember one for the next input. */
  readonly remembered: readonly Remembered[];
}

const element = <T extends TableName, const E extends Element<T>>(each: E & { table: T }): E =>
  each;
const place = <T extends TableName, const P extends Place<T>>(each: P & { table: T }): P => each;

/** The installation or component that was rated last in a service check. */
const technical = (typ: string): Remembered => ({
  entry: 'lasttechnik',
  only: { entry: 'lasttechniktyp', value: typ },
});

/** Where the work is done: what is made on the device gets the server's id with its upload. */
export const PLACES = {
  objekte: place({
    table: 'vrk_objekte',
    key: 'id',
    name: 'kurzname',
    label: 'GENERAL.FM.object',
    values: 'vrk_spezifikation_value_objekte',
    speztyp: 'objekte',
    bilder: ['objekte'],
    lock: 'objekt',
    typ: 'objekt',
    mst: 'Objekt',
    column: 'objekt_id',
    uploadList: 'objektes',
    downloadList: 'obj',
    references: objekteMap,
    remembered: ['defaultobjektid', 'default_objekt_id', 'raeumeobjid', 'anlagenobjid'],
  }),
  gebaeude: place({
    table: 'vrk_raumbuch_gebaeude',
    key: 'id',
    name: 'bezeichnung',
    label: 'GENERAL.FM.building',
    values: 'vrk_spezifikation_value_geb',
    speztyp: 'gebaude',
    bilder: ['gebaeude'],
    typ: 'gebaeude',
    mst: 'Gebaeude',
    column: 'gebaeude_id',
    uploadList: 'gebaeude',
    downloadList: 'geb',
    references: gebaeudeMap,
    remembered: ['defaultgebaeudeid', 'default_gebaeude_id', 'lastzbgebaeude'],
  }),
  /** Floors and rooms; a floor has `geschoss` 0 and its photos under "etagen". */
  raeume: place({
    table: 'vrk_raumbuch',
    key: 'id',
    name: 'bezeichnung',
    label: 'GENERAL.FM.room',
    values: 'vrk_spezifikation_value_raum',
    speztyp: 'raum',
    bilder: ['raeume', 'etagen'],
    lock: 'raeume',
    typ: 'raum',
    mst: 'Raum',
    column: 'raum_id',
    uploadList: 'raume',
    downloadList: 'raum',
    references: raumeMap,
    remembered: ['default_etage_id', 'lastraum', 'lastzbraum', 'lastqcraum'],
  }),
  /** Installations. Their fields are defined together with those of components. */
  anlagen: place({
    table: 'vrk_anlagen',
    key: 'id',
    name: 'name',
    label: 'ANLAGEN.unit',
    values: 'vrk_spezifikation_value_anlagen',
    speztyp: 'anlage',
    bilder: ['anlagen'],
    lock: 'anlagen',
    typ: 'anlage',
    mst: 'Anlage',
    column: 'anlage_id',
    uploadList: 'anlagen',
    downloadList: 'anlagen',
    references: anlagenMap,
    remembered: ['lastzbanlage', 'lastqcanlage', technical('anlage_id')],
  }),
  /** Components of installations. */
  teile: place({
    table: 'vrk_anlagen_teile',
    key: 'id',
    name: 'bezeichnung',
    label: 'ANLAGEN.component',
    values: 'vrk_spezifikation_value_bauteile',
    speztyp: 'anlage',
    bilder: ['teile'],
    typ: 'teil',
    mst: 'Bauteil',
    column: 'teil_id',
    uploadList: 'bauteile',
    downloadList: 'teile',
    references: bauteileMap,
    remembered: [technical('teil_id')],
  }),
};

/** Every kind of record that has user-defined fields. */
export const ELEMENTS = {
  ...PLACES,
  stoerungen: element({
    table: 'vrk_stoerung',
    key: 'id',
    name: 'beschreibung',
    label: 'STO.malfunction',
    values: 'vrk_stoerungen_spez',
    speztyp: 'stoerungen',
    bilder: ['stobilder', 'qcstobilder', 'aktstobilder'],
    lock: 'sto',
  }),
  mangel: element({
    table: 'vrk_mangel',
    key: 'id',
    name: 'bezeichnung',
    label: 'MANGEL.defect',
    values: 'vrk_mangel_spez',
    speztyp: 'mangel',
    bilder: ['mglbilder', 'zbmglbilder', 'qcmglbilder'],
    lock: 'mgl',
  }),
  ticket: element({
    table: 'vrk_ticket',
    key: 'id',
    name: 'beschreibung',
    label: 'TICKET.ticket',
    values: 'vrk_spezifikation_value_ticket',
    speztyp: 'ticket',
    bilder: ['ticketbilder'],
    lock: 'ticket',
  }),
  massnahmen: element({
    table: 'vrk_massnahmen',
    key: 'id',
    name: 'beschreibung',
    label: 'MN.measure',
    values: 'vrk_spezifikation_value_mn',
    speztyp: 'massnahmen',
    bilder: ['mnbilder', 'qcmnbilder', 'zbmnbilder', 'stmnbilder'],
    lock: 'mn',
  }),
  equipment: element({
    table: 'vrk_equipment',
    key: 'id',
    name: 'bezeichnung',
    label: 'EQUIPMENT.equipment',
    values: 'vrk_equipment_spez',
    speztyp: 'lagerverwaltung',
    bilder: ['eqbilder'],
    lock: 'eq',
  }),
  /** Meters; they have no photos. */
  energie: element({
    table: 'vrk_energie',
    key: 'id',
    name: 'e_bezeichnung',
    label: 'ENERGIE.datacollector',
    values: 'vrk_energie_spez',
    speztyp: 'energie',
    bilder: [],
    lock: 'energie',
  }),
  /** Condition assessments. */
  zustandsbewertung: element({
    table: 'vrk_zustandsbewertung',
    key: 'zb_id',
    name: 'zb_bezeichnung',
    label: 'ZB.title2',
    values: 'vrk_spezifikation_value_zb',
    speztyp: 'zustandsbewertung',
    bilder: [],
    lock: 'zb',
  }),
};

export type PlaceKind = keyof typeof PLACES;
export type AnyPlace = (typeof PLACES)[PlaceKind];
/** Each before those that lie in it. */
export const PLACE_KINDS = Object.keys(PLACES) as PlaceKind[];

const placesBy = <Word extends 'typ' | 'mst' | 'column'>(word: Word) =>
  Object.fromEntries(Object.values(PLACES).map((each) => [each[word], each])) as {
    readonly [P in AnyPlace as P[Word]]: P;
  };
/** The same places by what others call their kinds. */
export const PLACE_BY_TYP = placesBy('typ');
export const PLACE_BY_MST = placesBy('mst');
export const PLACE_BY_COLUMN = placesBy('column');

export type ElementKind = keyof typeof ELEMENTS;
/** What goes up by itself. Places and assessments have ways of their own. */
export type ModuleKind = Exclude<ElementKind, PlaceKind | 'zustandsbewertung'>;

/** Whatever goes up under its own name: evaluations have no user-defined fields. */
export const SENT = {
  ...ELEMENTS,
  quickcheck: {
    table: 'vrk_raumbuch_quickcheck',
    key: 'id',
    name: 'bezeichnung',
    label: 'CHECK.name',
    lock: 'qc',
  },
  inventur: {
    table: 'vrk_equipment_inventur',
    key: 'id',
    name: 'bezeichnung',
    label: 'INVENTORY.inventory',
    lock: 'inventur',
  },
  servicecheck: {
    table: 'vrk_audits',
    key: 'id',
    name: 'name',
    label: 'QS.type1',
    lock: 'qs',
  },
} as const;

export type SentKind = keyof typeof SENT;

/** The kinds of photos that belong to a record; those of answered questions have their own rules. */
export type RecordPictures = (typeof ELEMENTS)[ElementKind]['bilder'][number];

/** The folder of a record's photos in the data folder: "Tarvo/raeume/r12". */
export function recordFolder(pictures: RecordPictures, id: number): string {
  return `Tarvo/${pictures}/${pictures[0]}${id}`;
}
