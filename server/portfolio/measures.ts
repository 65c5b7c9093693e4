/*
 * Writes the catalogue of texts that belong to categories, and then the measures themselves. For
 * each measure the place is resolved to an element, the row is put together from blanks, computed
 * values and its own extras, and the new id then serves for the user-defined fields and the lock.
 * The objects, rooms, installations, categories and priorities must be in the store before.
 */
import type { NewRow } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { ROOTS, categoryNamed } from './categories.ts';
import { day } from './day.ts';
import { type Place, type Urgency, addNamedValues, lock, placed, priorityId } from './lookup.ts';

interface Measure {
  readonly text: string;
  /** An object's measure has a category of its own. */
  readonly at: Place;
  /**
   * Missing means that `stufe` stays 0, as with measures at a room or an installation.
   */
  readonly category?: string;
  /** The deadline in days from today. */
  readonly due?: number;
  /**
   * Missing counts as 'mittel'.
   */
  readonly prio?: Urgency;
  readonly values?: Readonly<Record<string, string>>;
  /**
   * Spread last into the row, so it wins over the blanks and over what is computed from the other
   * fields.
   */
  readonly more?: Partial<NewRow<'vrk_massnahmen'>>;
  readonly locked?: boolean;
}

/** Texts that the form offers for measures of a category. */
const CATALOGUE: Readonly<Record<string, readonly string[]>> = {
  '456 Gefahrenmeldeanlagen': ['Sachverständigenprüfung beauftragen', 'Melder tauschen'],
  '461 Aufzugsanlagen': ['Hauptprüfung beauftragen', 'Notruf umstellen'],
  '445 Beleuchtungsanlagen': ['Auf LED umrüsten', 'Leuchtmittel tauschen'],
  Klassenraum: ['Anstrich erneuern', 'Boden aufarbeiten'],
};

/**
 * Dates written with `day` in `more` are worked out when the module is loaded, those from `due`
 * when the measures are added. A negative `due` gives a deadline that has passed, such as -5 for
 * five days ago.
 */
const MEASURES: readonly Measure[] = [
  {
    text: 'Sachverständigenprüfung beauftragen',
    at: ['objekt', 1],
    category: '456 Gefahrenmeldeanlagen',
    due: 30,
    prio: 'hoch',
    values: { 'Angebot liegt vor': '1', Vergabeart: 'beschränkt' },
    more: { kosten: 1250.5, adress_id: 2, beauftragter: 3, infoan: 6, erledigt: 25 },
  },
  { text: 'Melder tauschen', at: ['objekt', 2], category: '456 Gefahrenmeldeanlagen', due: 14 },
  {
    text: 'Hauptprüfung beauftragen',
    at: ['objekt', 2],
    category: '461 Aufzugsanlagen',
    due: -5,
    prio: 'hoch',
    more: { auftraggeber: 3, nkt1: day(3), nkt2: day(17) },
  },
  { text: 'Notruf umstellen', at: ['objekt', 3], category: '461 Aufzugsanlagen' },
  {
    text: 'Auf LED umrüsten',
    at: ['objekt', 1],
    category: '445 Beleuchtungsanlagen',
    due: 180,
    prio: 'niedrig',
    values: { Auftragssumme: '18400.00' },
    more: { kosten: 18_400, erledigt: 50 },
  },
  { text: 'Anstrich erneuern', at: ['objekt', 1], category: 'Klassenraum', due: 60 },
  { text: 'Boden aufarbeiten', at: ['raum', 1, 'Klassenraum'], due: 45, more: { kosten: 900 } },
  { text: 'Akustikdecke einbauen', at: ['raum', 1, 'Pausenraum'], due: 90, prio: 'niedrig' },
  { text: "Regal an der Wand 'Nord' sichern", at: ['raum', 2, 'Archiv'], due: 4, prio: 'hoch' },
  { text: 'Küche <b>fettfrei</b> reinigen & prüfen', at: ['raum', 3, 'Küche'], due: 2 },
  {
    text: 'Ersatz planen',
    at: ['anlage', 1, 0],
    due: 300,
    more: { beauftragter: 4, beauftragter2: 7, kosten: 42_000 },
  },
  { text: 'Isolierung ergänzen', at: ['anlage', 2, 0], due: 21 },
  { text: 'Regelung neu einstellen', at: ['anlage', 3, 0], due: 9, more: { erledigt: 75 } },
  {
    text: 'Schaltplan ergänzt',
    at: ['anlage', 2, 1],
    due: -20,
    more: { erledigt: 100, erledigt2: 100, done: day(-2), done_by: 1, done_by_datum: day(-3) },
  },
  { text: 'Wartungsvertrag kündigen', at: ['anlage', 1, 1], due: 11, locked: true },
];

/** What every measure has to say, and most leave empty. */
export const BLANK_MEASURE = {
  aid: 0,
  anlage_id: 0,
  raum_id: 0,
  teil_id: 0,
  stufe: 0,
  stufe_dup: 0,
  kommentar: '',
  auftraggeber: 1,
  beauftragter: 0,
  bearbeiter3: 0,
  ultimatum: '0000-00-00',
  done: '0000-00-00',
  done_by: 0,
  done_by_datum: '0000-00-00',
  kosten: 0,
  ref: 0,
  erledigt: 0,
  erledigt2: 0,
};

/**
 * A leading digit tells the two trees apart: '461 Aufzugsanlagen' is sought among the plant,
 * 'Klassenraum' among the rooms.
 */
const categoryId = (name: string) =>
  categoryNamed(/^\d/.test(name) ? ROOTS.plant : ROOTS.rooms, name).id;

export function addMeasures(store: Store): void {
  for (const [name, texts] of Object.entries(CATALOGUE))
    store.insertAll(
      'vrk_massnahmen_katalog',
      texts.map((text) => ({ cat_id: categoryId(name), stamm: 1, text })),
    );

  for (const { text, at, due, prio = 'mittel', category, values, more, locked } of MEASURES) {
    // The kind must be taken from the answer and not from `at`, because a missing element falls
    // back to its object. Such a measure keeps 0 in both `anlage_id` and `raum_id`.
    const { kind, id: element } = placed(store, at);
    // Later spreads override earlier ones, so the blanks have to come first. The deadline is
    // compared with undefined because a `due` of 0 means today and must not be lost.
    const id = store.insert('vrk_massnahmen', {
      ...BLANK_MEASURE,
      mn_art: 'Standart',
      beschreibung: text,
      kommentar: 'Nur im Büro zu sehen',
      objekt_id: at[1],
      ...(kind === 'anlage' && { anlage_id: element }),
      ...(kind === 'raum' && { raum_id: element }),
      stufe: category ? categoryId(category) : 0,
      prio: priorityId(store, 0, prio),
      ...(due !== undefined && { ultimatum: day(due) }),
      erstellt: `${day(-10)} 08:30:00`,
      ...more,
    });
    addNamedValues(store, 'vrk_spezifikation_value_mn', 'massnahmen', id, values);
    if (locked) lock(store, 'mn', id);
  }
}
