/*
 * Flattens the nested literals of the category trees once, on import, into a single list of rows.
 * Ids come from positions in the literals, so the constants in `ROOTS` hold only while the trees
 * keep the same order. The lookups by parent, by leaf and by name filter that list. The rows for
 * the database add to each category the ids of user-defined fields, taken from `fields.ts`.
 */
import type { NewRow } from '../../src/app/services/db/schema.ts';
import { fieldIds, fieldsOf } from './fields.ts';

/** The top of each tree, by what hangs on it. */
export const ROOTS = {
  rooms: 1,
  plant: 2,
  service: 3,
  faults: 4,
  defects: 5,
  tickets: 6,
  meters: 7,
  tasks: 8,
  safety: 9,
  survey: 10,
} as const;

/**
 * A tree, group or leaf put in anywhere but at the end shifts the ids of the siblings after it,
 * and of all below them. An empty list makes a group without a third level, so `leavesOf` finds
 * nothing under defects and tickets.
 */
const TREES: Readonly<Record<string, Readonly<Record<string, readonly string[]>>>> = {
  'Räume nach DIN 277': {
    'NUF 1 Wohnen und Aufenthalt': ['Pausenraum', 'Gruppenraum', 'Speiseraum'],
    'NUF 2 Büroarbeit': ['Büro', 'Besprechungsraum'],
    'NUF 3 Handarbeit und Werkstatt': ['Werkstatt', 'Küche'],
    'NUF 4 Lagern und Verteilen': ['Lager', 'Archiv', 'Fahrzeughalle'],
    'NUF 5 Bildung und Kultur': ['Klassenraum', 'Fachraum', 'Sporthalle', 'Lesesaal'],
    'NUF 7 Sonstige Nutzung': ['WC', 'Umkleide', 'Putzmittelraum'],
    'TF Technikflächen': ['Heizungsraum', 'Lüftungszentrale', 'Elektroraum'],
    'VF Verkehrsflächen': ['Flur', 'Treppenhaus', 'Eingangshalle'],
  },
  'Technische Anlagen nach DIN 276': {
    '410 Abwasser-, Wasser-, Gasanlagen': ['411 Abwasseranlagen', '412 Wasseranlagen'],
    '420 Wärmeversorgungsanlagen': [
      '421 Wärmeerzeugungsanlagen',
      '422 Wärmeverteilnetze',
      '423 Raumheizflächen',
    ],
    '430 Raumlufttechnische Anlagen': ['431 Lüftungsanlagen', '434 Kälteanlagen'],
    '440 Elektrische Anlagen': [
      '442 Eigenstromversorgungsanlagen',
      '443 Niederspannungsschaltanlagen',
      '445 Beleuchtungsanlagen',
      '446 Blitzschutz- und Erdungsanlagen',
    ],
    '450 Sicherheitstechnische Anlagen': [
      '454 Elektroakustische Anlagen',
      '456 Gefahrenmeldeanlagen',
    ],
    '460 Förderanlagen': ['461 Aufzugsanlagen', '469 Tore und Türantriebe'],
    '470 Nutzungsspezifische Anlagen': ['471 Küchentechnische Anlagen', '474 Feuerlöschanlagen'],
    '480 Gebäudeautomation': ['481 Automationseinrichtungen'],
  },
  Dienstleistungen: {
    Reinigung: ['Personal', 'Material und Geräte', 'Nachweise'],
    Hausmeisterdienst: ['Erreichbarkeit', 'Außenanlagen', 'Winterdienst'],
  },
  Störungen: {
    Heizung: ['Raum zu kalt', 'Raum zu warm', 'Heizkörper undicht'],
    Sanitär: ['Abfluss verstopft', 'Wasserhahn tropft', 'WC-Spülung defekt'],
    Elektro: ['Licht defekt', 'Steckdose defekt', 'Stromausfall'],
    'Türen und Fenster': ['Tür schließt nicht', 'Fenster klemmt', 'Schloss defekt'],
    Aufzug: ['Aufzug steht', 'Notruf gestört'],
  },
  Mängel: {
    Gewährleistung: [],
    Instandhaltung: [],
    Zustand: [],
    Brandschutz: [],
    Arbeitssicherheit: [],
  },
  Tickets: { Hausmeister: [], Reinigung: [], Schlüssel: [], Umzug: [], Sonstiges: [] },
  Energieträger: {
    Strom: ['Netzstrom', 'Eigenstrom'],
    Wärme: ['Erdgas', 'Fernwärme', 'Holzpellets'],
    Wasser: ['Trinkwasser', 'Regenwasser'],
  },
  Tätigkeiten: {
    Sichtprüfung: ['Zustand', 'Sicherheit'],
    Betrieb: ['Funktion', 'Messwerte'],
    Abschluss: ['Nachweise'],
  },
  'Arbeitsschutz und Umwelt': {
    Arbeitsschutz: ['Schutzausrüstung', 'Gefahrstoffe'],
    Umwelt: ['Abfalltrennung', 'Reinigungsmittel'],
  },
  Nutzerbefragung: {
    Sauberkeit: ['Gemeinschaftsräume', 'Sanitärräume'],
    Zusammenarbeit: ['Absprachen'],
  },
};

export interface Category {
  readonly id: number;
  /**
   * The id of the parent, 0 for a root.
   */
  readonly ref: number;
  readonly level: 1 | 2 | 3;
  /**
   * Counts from 1 anew under each parent.
   */
  readonly pos: number;
  readonly name: string;
}

/** The whole tree, each category before its children. */
export const CATEGORIES: readonly Category[] = Object.entries(TREES).flatMap(
  ([name, groups], r) => {
    const root = { id: r + 1, ref: 0, level: 1 as const, pos: r + 1, name };
    const below = Object.entries(groups).flatMap(([group, children], g) => {
      // 'NUF 2 Büroarbeit', the second group of tree 1, gets 1 * 100 + 2 = 102, and its first
      // child 'Büro' 102 * 100 + 1 = 10201. More than 100 children under one parent would run into
      // the ids of the next.
      const id = root.id * 100 + g + 1;
      return [
        { id, ref: root.id, level: 2 as const, pos: g + 1, name: group },
        ...children.map((child, c) => ({
          id: id * 100 + c + 1,
          ref: id,
          level: 3 as const,
          pos: c + 1,
          name: child,
        })),
      ];
    });
    return [root, ...below];
  },
);

/**
 * Gives an empty list for a leaf or an unknown id.
 */
export const childrenOf = (id: number) => CATEGORIES.filter((category) => category.ref === id);

/** The categories that records carry: those of the third level. */
export const leavesOf = (root: number) => childrenOf(root).flatMap((group) => childrenOf(group.id));

/**
 * Compares only the start of the name, so '421' is enough for a numbered category. Groups are
 * searched before leaves and the first match wins: under `ROOTS.plant`, '42' gives the group 420.
 * A name that fits nothing throws.
 */
export function categoryNamed(root: number, name: string): Category {
  const found = [...childrenOf(root), ...leavesOf(root)].find((each) => each.name.startsWith(name));
  if (!found) throw new Error(`There is no category ${name}`);
  return found;
}

/** Defects of other categories have all fields. */
const DEFECT_FIELDS: Readonly<Record<string, readonly string[]>> = {
  Gewährleistung: ['Foto an Firma gesendet', 'Vertragsnummer'],
  Brandschutz: ['Brandabschnitt'],
  Arbeitssicherheit: ['Gefährdung'],
};

/**
 * For a category without an entry the lookup is undefined, which `??` turns into true, while a
 * false from `includes` stays false. So Brandschutz keeps field 35 alone, and Instandhaltung has
 * 22, 23, 35 and 36.
 */
const defectFields = (category: string) =>
  fieldsOf('mangel').filter(({ name }) => DEFECT_FIELDS[category]?.includes(name) ?? true);

/** Says with each category which user-defined fields its records have. */
export function categoryRows(): NewRow<'vrk_categories'>[] {
  // `join` without an argument sets commas, here '1,2,3' and so on up to 11.
  const plant = fieldIds('anlage').join();
  return CATEGORIES.map((category) => ({
    ...category,
    spez: plant,
    spezanlagen: plant,
    spezmangel: defectFields(category.name)
      .map(({ id }) => id)
      .join(),
    spezraeume: fieldIds('raum').join(),
  }));
}
