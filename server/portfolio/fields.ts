/*
 * Defines the user-defined fields for each kind of element and makes up values for them. The short
 * tuples become full rows on import, with ids from their position, and other code selects them by
 * kind. The values are drawn from the dice that the caller hands in, so the same seed and the same
 * order of calls give the same values.
 */
import type { NewRow } from '../../src/app/services/db/schema.ts';
import type { Dice } from './dice.ts';

type Field = NewRow<'vrk_spezifikationen'> & { id: number };

/** Kind of element, group, label, kind of input, choices. */
const DEFINITIONS: readonly (readonly [string, string, string, string, string?])[] = [
  ['anlage', 'Technische Daten', 'Leistung in kW', 'zahl'],
  ['anlage', 'Technische Daten', 'Seriennummer', 'text'],
  ['anlage', 'Technische Daten', 'Energieträger', 'auswahl', 'Strom;Gas;Fernwärme;Öl'],
  ['anlage', 'Technische Daten', 'Ans Leitsystem angeschlossen', 'janein'],
  ['anlage', 'Wartung', 'Letzte Wartung', 'date'],
  ['anlage', 'Wartung', 'Nächster Prüftermin', 'datetime'],
  ['anlage', 'Wartung', 'Prüfpflichtig', 'checkbox'],
  ['anlage', 'Wartung', 'Zuständig', 'user'],
  ['anlage', 'Kaufmännisches', 'Anschaffungswert', 'currency'],
  ['anlage', 'Kaufmännisches', 'Wartungsvertrag', 'textarea'],
  ['anlage', 'Kaufmännisches', 'Hinweise zur Ersatzteilbeschaffung', 'inputtextarea'],
  ['raum', 'Ausstattung', 'Bodenbelag', 'auswahl', 'Linoleum;Fliesen;Parkett;Teppich;Estrich'],
  ['raum', 'Ausstattung', 'Zahl der Fenster', 'zahl'],
  ['raum', 'Ausstattung', 'Barrierefrei', 'janein'],
  ['raum', 'Reinigung', 'Letzte Grundreinigung', 'date'],
  ['raum', 'Reinigung', 'Hinweise für die Reinigung', 'textarea'],
  ['gebaude', '-', 'Baujahr', 'zahl'],
  ['gebaude', '-', 'Denkmalschutz', 'janein'],
  ['objekte', '-', 'Ansprechperson vor Ort', 'user'],
  ['objekte', '-', 'Schließanlage', 'text'],
  ['objekte', '-', 'Grundstückswert', 'currency'],
  ['mangel', '-', 'Foto an Firma gesendet', 'checkbox'],
  ['mangel', '-', 'Vertragsnummer', 'text'],
  ['massnahmen', '-', 'Angebot liegt vor', 'janein'],
  ['massnahmen', '-', 'Auftragssumme', 'currency'],
  ['stoerungen', '-', 'Zugang nur mit Begleitung', 'checkbox'],
  ['stoerungen', '-', 'Wunschtermin', 'datetime'],
  ['ticket', '-', 'Rückruf erbeten', 'janein'],
  ['lagerverwaltung', '-', 'Inventarnummer', 'text'],
  ['lagerverwaltung', '-', 'Garantie bis', 'date'],
  ['energie', '-', 'Eichung gültig bis', 'date'],
  ['energie', '-', 'Versorger', 'text'],
  ['zustandsbewertung', '-', 'Anlass', 'auswahl', 'Jahresbegehung;Übergabe;Schadensfall'],
  ['zustandsbewertung', '-', 'Teilnehmende', 'textarea'],
  ['mangel', '-', 'Brandabschnitt', 'text'],
  ['mangel', '-', 'Gefährdung', 'auswahl', 'gering;mittel;hoch'],
  ['ticket', '-', 'Ansprechzeit', 'text'],
  ['massnahmen', '-', 'Vergabeart', 'auswahl', 'freihändig;beschränkt;öffentlich'],
];

/**
 * Id and position are the place in the list, counted from 1: 'Baujahr' is the 17th entry and gets
 * 17. An entry put in between shifts the ids of those after it, so new ones belong at the end,
 * even if their kind stands further up.
 */
export const FIELDS: readonly Field[] = DEFINITIONS.map(
  ([speztyp, gruppe, name, typ, auswahl = ''], index) => ({
    id: index + 1,
    name,
    auswahl,
    speztyp,
    typ,
    pos: index + 1,
    gruppe,
  }),
);

/**
 * The kind must be spelt as in the definitions, for instance 'gebaude' or 'objekte'; another
 * spelling gives an empty list and no error.
 */
export const fieldsOf = (kind: string) => FIELDS.filter((field) => field.speztyp === kind);
export const fieldIds = (kind: string) => fieldsOf(kind).map((field) => field.id);

/** A value as the app writes it for this kind of input. */
export function valueOf(field: Field, dice: Dice): string {
  // The cases take different numbers of rolls: a date three, a datetime four, a choice one.
  // Changing a case therefore changes what is drawn after it from the same dice.
  switch (field.typ) {
    case 'zahl':
      // The year of construction is the one number that needs a range of its own; the others lie
      // between 2 and 90.
      return String(field.name === 'Baujahr' ? dice.between(1890, 2019) : dice.between(2, 90));
    case 'currency':
      return `${dice.between(400, 90_000)}.${dice.pick(['00', '50', '90'])}`;
    case 'auswahl':
      // The choices are stored as one text with semicolons. Without choices the split gives one
      // empty entry, and the value is empty.
      return dice.pick((field.auswahl ?? '').split(';'));
    case 'janein':
    case 'checkbox':
      return dice.pick(['0', '1']);
    case 'user':
      // An id of a user, from 3 to 8, as text.
      return String(dice.between(3, 8));
    case 'date':
      return dice.date(2023, 2025);
    case 'datetime':
      return `${dice.date(2026, 2027)} ${dice.pick(['08:00:00', '10:30:00', '14:00:00'])}`;
    case 'text':
      return `${dice.pick(['A', 'K', 'S', 'W'])}${dice.between(10_000, 99_999)}`;
    default:
      // Reached by 'textarea' and 'inputtextarea', and by a kind of input without a case.
      return dice.pick([
        'Schlüssel beim Hausmeister abholen.',
        'Vor Arbeiten die Leitstelle anrufen.',
        'Nur außerhalb der Öffnungszeiten.',
        'Ersatzteile liegen im Lager, Regal 4.',
      ]);
  }
}
