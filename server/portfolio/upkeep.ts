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
}

/** What has to be done at installations and rooms: faults and defects. */
export function addUpkeep(store: Store, dice: Dice): void {
  const plant = store.all<Element>(
    `SELECT id, objekt_id FROM vrk_anlagen WHERE id % ${RARITY} = 1`,
  );
  for (const element of plant) {
    addFault(store, dice, { anlage_id: element.id }, element, dice.pick(FAULTS));
    addDefect(store, dice, { anlage_id: element.id }, element, dice.pick(DEFECTS));
  }
  const rooms = store.all<Element>(
    `SELECT id, objekt_id FROM vrk_raumbuch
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
