import type { Store } from '../store.ts';
import { ROOTS, categoryNamed, leavesOf } from './categories.ts';
import type { Dice } from './dice.ts';

const FAULTS = ['Läuft nicht an', 'Ungewöhnliche Geräusche', 'Tropft', 'Meldet einen Fehler'];
const ROOM_FAULTS = ['Licht flackert', 'Tür schließt nicht', 'Heizkörper bleibt kalt'];
const DEFECTS = ['Typenschild fehlt', 'Isolierung beschädigt', 'Korrosion am Gehäuse'];
const ROOM_DEFECTS = ['Riss im Putz', 'Fugen undicht', 'Bodenleiste lose'];

/** One in so many installations and rooms has some. */
const RARITY = 6;

interface Element {
  readonly id: number;
  readonly objekt_id: number;
  readonly name: string;
  readonly barcode: string;
}

/** What has to be done at installations and rooms: faults, defects and maintenance. */
export function addUpkeep(store: Store, dice: Dice): void {
  const plant = store.all<Element>(
    `SELECT id, objekt_id, name, barcode FROM vrk_anlagen WHERE id % ${RARITY} = 1`,
  );
  for (const element of plant) {
    addFault(store, dice, { anlage_id: element.id }, element, dice.pick(FAULTS));
    addDefect(store, dice, { anlage_id: element.id }, element, dice.pick(DEFECTS));
    for (const year of [2025, 2026, 2027]) addMaintenance(store, dice, element, year);
  }
  const rooms = store.all<Element>(
    `SELECT id, objekt_id, bezeichnung AS name, barcode FROM vrk_raumbuch
     WHERE geschoss > 0 AND id % ${RARITY} = 1`,
  );
  for (const element of rooms) {
    addFault(store, dice, { raum_id: element.id }, element, dice.pick(ROOM_FAULTS));
    addDefect(store, dice, { raum_id: element.id }, element, dice.pick(ROOM_DEFECTS));
  }
}

type At = { anlage_id: number } | { raum_id: number };

/** The usual priority of this kind of record. */
const priority = (store: Store, typ: number) =>
  store.first<{ id: number }>(
    'SELECT id FROM vrk_prioritaeten WHERE typ = ? AND standard = 1',
    typ,
  )!.id;

function addFault(store: Store, dice: Dice, at: At, element: Element, text: string): void {
  const reported = `${dice.date(2025, 2026)} 09:15:00`;
  const category = dice.pick(leavesOf(ROOTS.faults));
  store.insert('vrk_stoerung', {
    ...at,
    objekt_id: element.objekt_id,
    beschreibung: text,
    cdate: reported,
    create_time: reported,
    edit_time: reported,
    datum: `${dice.date(2027, 2027)} 12:00:00`,
    create_user: dice.between(3, 8),
    bearbeiter: dice.between(3, 8),
    st_prioritaet: String(priority(store, 1)),
    status: dice.between(0, 1),
    kat: category.id,
    katmain: category.ref,
    st_melder2_id: '0',
  });
}

function addDefect(store: Store, dice: Dice, at: At, element: Element, text: string): void {
  store.insert('vrk_mangel', {
    ...at,
    objekt_id: element.objekt_id,
    bezeichnung: text,
    datum_ma: dice.date(2025, 2026),
    datum: dice.date(2026, 2027),
    status: dice.between(0, 4),
    bemerkung_nf1: '',
    bemerkung_nf2: '',
    mangeltech_id: categoryNamed(ROOTS.defects, 'Gewährleistung').id,
    mangel_prio: priority(store, 3),
    ersteller_id: dice.between(3, 8),
  });
}

/** Until 2025 it is done; what comes later is open. */
function addMaintenance(store: Store, dice: Dice, element: Element, year: number): void {
  const day = dice.date(year, year);
  const done = year <= 2025;
  store.insert('vrk_aktivitaeten', {
    akt_name: `Wartung ${element.name}`,
    akt_besch: 'Nach Wartungsplan prüfen und reinigen.',
    akt_reftyp: 'tk',
    akt_refname: element.name,
    akt_startdatum: `${day} 08:00:00`,
    akt_enddatum: `${day} 10:00:00`,
    akt_instandhaltungstyp: 'Wartung',
    akt_instandhaltungsstandort: element.id,
    akt_bearbeiter: dice.between(3, 8),
    akt_eqbarcodes: element.barcode,
    akt_prio: priority(store, 0),
    akt_status: done ? 2 : 1,
    ...(done && { akt_done_by_datum: day }),
  });
}
