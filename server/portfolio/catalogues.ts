import type { Store } from '../store.ts';
import { ROOTS, categoryNamed, childrenOf, leavesOf } from './categories.ts';
import { FIELDS } from './fields.ts';
import { PLANT } from './plant.ts';

/** Priorities are kept for each kind of record. */
const PRIORITY_KINDS = { measures: 0, faults: 1, defects: 3, tickets: 4 };
const PRIORITIES = [
  ['hoch', 'Gefahr oder Ausfall', 'red', '4', 'h'],
  ['mittel', 'Betrieb eingeschränkt', 'yellow', '3', 'd'],
  ['niedrig', 'bei Gelegenheit', 'green', '14', 'd'],
] as const;

const TICKET_TEXTS: Readonly<Record<string, readonly string[]>> = {
  Hausmeister: ['Stühle für Veranstaltung stellen', 'Möbel umstellen', 'Schild anbringen'],
  Reinigung: ['Sonderreinigung nach Veranstaltung', 'Graffiti entfernen'],
  Schlüssel: ['Schlüssel ausgeben', 'Schlüssel verloren'],
  Umzug: ['Arbeitsplatz umziehen'],
};

/** The app cuts a label at "__" and sends each piece by itself. */
const label = (width: number) =>
  [
    `^XA^CI27^PW${width}`,
    '^FO16,16^BQN,2,5^FDQA,#2#^FS',
    '^FO170,20^A0N,24,24^FD#1#^FS',
    '^FO170,54^A0N,22,22^FD#3#^FS',
    '^FO170,84^A0N,26,26^FD#4#^FS',
    '^FO170,114^A0N,26,26^FD#5#^FS',
    '#6#^XZ',
  ].join('__');

/** The classification codes of a category begin with the first three characters of its name. */
function addClassification(store: Store): void {
  for (const group of childrenOf(ROOTS.plant)) {
    for (const category of childrenOf(group.id)) {
      const code = category.name.slice(0, 3);
      store.insert('vrk_regis', {
        regisfacid: code,
        level: 3,
        ref: group.name.slice(0, 3),
        bezeichnung: category.name,
      });
      store.insertAll(
        'vrk_regis',
        (PLANT[code]?.names ?? []).map((bezeichnung, index) => ({
          regisfacid: `${code}.${index + 1}0`,
          level: 4,
          ref: code,
          bezeichnung,
        })),
      );
    }
  }
}

export function addCatalogues(store: Store): void {
  store.insertAll('vrk_spezifikationen', FIELDS);
  addClassification(store);
  for (const typ of Object.values(PRIORITY_KINDS)) {
    store.insertAll(
      'vrk_prioritaeten',
      PRIORITIES.map(([name, text, color, reaktionszeit, reaktionseinheit], index) => ({
        name,
        text,
        color,
        typ,
        pos: index + 1,
        reaktionszeit,
        reaktionseinheit,
        standard: name === 'mittel' ? 1 : 0,
        wertigkeit: 3 - index,
      })),
    );
  }
  for (const { id, name } of leavesOf(ROOTS.plant)) {
    const { names, parts } = PLANT[name.slice(0, 3)]!;
    const standard = (typ: string) => (standardtext: string) => ({ kat_id: id, typ, standardtext });
    store.insertAll('vrk_standardbezeichnungen', names.map(standard('anlage')));
    store.insertAll('vrk_standardbezeichnungen', parts.map(standard('teil')));
  }
  for (const [name, texts] of Object.entries(TICKET_TEXTS)) {
    const kat_id = categoryNamed(ROOTS.tickets, name).id;
    store.insertAll(
      'vrk_ticket_katalog',
      texts.map((standardtext) => ({ kat_id, standardtext })),
    );
  }
  store.insertAll('vrk_druckerkonf', [
    { konfname: 'Etikett 62 × 29 mm', blename: 'Etikettendrucker Werkstatt', zplcode: label(496) },
    { konfname: 'Etikett 50 × 25 mm', blename: 'Etikettendrucker mobil', zplcode: label(400) },
  ]);
  store.insertAll(
    'vrk_equipment_status',
    ['verfügbar', 'ausgegeben', 'in Reparatur', 'ausgemustert'].map((bezeichnung) => ({
      bezeichnung,
    })),
  );
  store.insert('vrk_appversions', { appv_version: '1.0.0', appv_task: 'Erste Fassung' });
}
