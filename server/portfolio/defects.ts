/*
 * Writes a hand-made list of defects to the store. For each entry the place is resolved to an
 * element, the category to its id and type, and the deadline to a date counted from today. The
 * record goes in first, as its named values and its lock need the new id. Categories come from the
 * tree in code, but the places and installations are looked up in the store and have to be there
 * already.
 */
import type { NewRow } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { ROOTS, categoryNamed } from './categories.ts';
import { day } from './day.ts';
import { type Place, type Urgency, addNamedValues, lock, placed, priorityId } from './lookup.ts';

interface Defect {
  readonly text: string;
  /**
   * Kind of element, number of the object, and for all kinds but 'objekt' a name or number that
   * picks the element within it.
   */
  readonly at: Place;
  /**
   * Has to match the start of a category under `ROOTS.defects`, or adding the defect throws.
   */
  readonly category?: string;
  /** The deadline in days from today. */
  readonly due?: number;
  /**
   * Index into the list `arMangelStatus` of the configuration, from 0 'offen' to 4 'abgelehnt'.
   * Left out, it counts as 0.
   */
  readonly status?: 0 | 1 | 2 | 3 | 4;
  readonly prio?: Urgency;
  /**
   * File names only; their number is stored beside the list.
   */
  readonly photos?: readonly string[];
  /**
   * By the names of the user-defined fields for 'mangel', not by their ids.
   */
  readonly values?: Readonly<Record<string, string>>;
  /**
   * Columns set directly. They are spread last into the record and win over the values worked out
   * before, as with `bemerkung_nf1`.
   */
  readonly more?: Partial<NewRow<'vrk_mangel'>>;
  readonly locked?: boolean;
}

/** One for each way in which a defect can differ; the many others are made in `upkeep.ts`. */
const DEFECTS: readonly Defect[] = [
  {
    text: 'Brandschutztür schließt nicht',
    at: ['raum', 1, 'Treppenhaus'],
    category: 'Brandschutz',
    due: -3,
    prio: 'hoch',
    photos: ['tuer.jpg', 'Schließer & Band #2.jpg'],
    values: { Brandabschnitt: 'BA 3' },
    more: {
      eskuser1: 1,
      eskuser2: 4,
      adress_id: 6,
      anmerkung: "Keil entfernt, Tür 'klemmt' weiter",
    },
  },
  {
    text: 'Feuerlöscher fehlt',
    at: ['raum', 1, 'Heizungsraum'],
    category: 'Brandschutz',
    due: 2,
    prio: 'hoch',
    status: 1,
  },
  {
    text: 'Kabelschott offen',
    at: ['raum', 2, 'Elektroraum'],
    category: 'Brandschutz',
    due: 20,
    photos: ['schott.jpg'],
    values: { Brandabschnitt: 'BA 1' },
  },
  {
    text: 'Fluchtweg zugestellt',
    at: ['gebaeude', 2, 'Altbau'],
    category: 'Brandschutz',
    due: 0,
    prio: 'hoch',
    status: 2,
  },
  {
    text: 'Dach undicht über dem Eingang',
    at: ['gebaeude', 1, 'Hauptgebäude'],
    category: 'Gewährleistung',
    due: 14,
    photos: ['decke.jpg', 'fleck.jpg', 'dach.jpg'],
    values: { Vertragsnummer: 'V-2024/118', 'Foto an Firma gesendet': '1' },
    more: { adress_id: 5, bemerkung_nf1: 'Frist einmal verlängert' },
  },
  {
    text: 'Lager läuft trocken',
    at: ['anlage', 1, 0],
    category: 'Gewährleistung',
    due: -8,
    status: 1,
    more: { adress_id: 1 },
  },
  {
    text: 'Falsches Ersatzteil eingebaut',
    at: ['teil', 1, 1],
    category: 'Gewährleistung',
    due: 30,
    status: 4,
    more: { begruendung: 'Teil entspricht dem Vertrag, Firma lehnt ab.' },
  },
  {
    text: 'Fliesen mit Hohlstellen',
    at: ['raum', 3, 'WC'],
    category: 'Gewährleistung',
    due: 45,
    status: 3,
  },
  { text: 'Mangel ohne Kategorie', at: ['objekt', 2], due: 5, prio: 'niedrig' },
  {
    text: 'Wartung überfällig',
    at: ['anlage', 2, 1],
    category: 'Instandhaltung',
    due: -60,
    more: { ihtermin: 1 },
  },
  {
    text: 'Filter zugesetzt, Druck > 250 Pa & steigend',
    at: ['anlage', 3, 0],
    category: 'Instandhaltung',
    due: 7,
    photos: ['filter.jpg'],
  },
  { text: 'Dichtung spröde', at: ['teil', 2, 0], category: 'Instandhaltung', due: 60, status: 2 },
  { text: 'Außenanlage ohne Frist', at: ['objekt', 1], category: 'Instandhaltung' },
  {
    text: 'Putz löst sich',
    at: ['raum', 1, 'Lager'],
    category: 'Zustand',
    due: 90,
    photos: ['putz.jpg'],
    more: { zb_id: 1 },
  },
  {
    text: 'Korrosion am Rahmen',
    at: ['anlage', 2, 3],
    category: 'Zustand',
    due: 120,
    prio: 'niedrig',
    more: { zb_id: 1 },
  },
  {
    text: 'Im Rundgang aufgefallen: Leuchte locker',
    at: ['raum', 3, 'Flur'],
    category: 'Arbeitssicherheit',
    due: 1,
    photos: ['leuchte.jpg'],
    values: { Gefährdung: 'mittel' },
    more: { qc_id: 1 },
  },
  {
    text: 'Leiter ohne Prüfplakette',
    at: ['raum', 2, 'Lager'],
    category: 'Arbeitssicherheit',
    due: -19,
    values: { Gefährdung: 'hoch' },
  },
  {
    text: 'Stolperkante <b>Haupteingang</b>',
    at: ['gebaeude', 3, 'Haupthaus'],
    category: 'Arbeitssicherheit',
    due: 10,
  },
  { text: 'Geländer wackelt', at: ['raum', 2, 'Treppenhaus'], due: 3, locked: true },
  {
    text: 'Reinigung mangelhaft dokumentiert',
    at: ['objekt', 3],
    category: 'Instandhaltung',
    due: 21,
    more: { qs_id: 1 },
  },
];

/**
 * Short types for three categories; the others, such as Brandschutz, get 'normal'.
 */
const TYPES: Readonly<Record<string, string>> = {
  Gewährleistung: 'gw',
  Instandhaltung: 'ih',
  Zustand: 'zb',
};

export function addDefects(store: Store): void {
  // The defaults apply only where an entry leaves the property out. `due` has none, because a
  // missing deadline must stay apart from 0, which means today.
  for (const { text, at, due, prio = 'mittel', photos = [], ...defect } of DEFECTS) {
    const { kind, id: element } = placed(store, at);
    const { category, status = 0, values, more, locked } = defect;
    // False for all kinds but 'anlage', so that the spread below adds nothing. For an installation
    // it holds the category the installation itself has, which is copied into the defect with id
    // and name.
    const plant =
      kind === 'anlage' &&
      store.first<{ id: number; name: string }>(
        'SELECT K.id, K.name FROM vrk_anlagen A JOIN vrk_categories K ON K.id = A.tech_id WHERE A.id = ?',
        element,
      );
    // The kind gives the name of the column: a place in a room fills `raum_id`, one at a part
    // `teil_id`. For 'objekt' no column is added, as `objekt_id` is already set from the place. A
    // defect without a deadline gets the date '0000-00-00', one with `due: -3` the day three days
    // ago.
    const id = store.insert('vrk_mangel', {
      objekt_id: at[1],
      ...(kind !== 'objekt' && { [`${kind}_id`]: element }),
      ...(plant && { tech_id: plant.id, tech_name: plant.name }),
      bezeichnung: text,
      status,
      datum_ma: day(-30),
      datum: due === undefined ? '0000-00-00' : day(due),
      bemerkung_nf1: '',
      bemerkung_nf2: '',
      mangeltyp: category ? (TYPES[category] ?? 'normal') : 'gw',
      mangeltech_id: category ? categoryNamed(ROOTS.defects, category).id : 0,
      mangel_prio: priorityId(store, 3, prio),
      ersteller_id: 5,
      bilder: photos.length,
      bilderliste: JSON.stringify(photos),
      ...more,
    });
    // `values` is undefined for entries without named values.
    addNamedValues(store, 'vrk_mangel_spez', 'mangel', id, values);
    if (locked) lock(store, 'mgl', id);
  }
}
