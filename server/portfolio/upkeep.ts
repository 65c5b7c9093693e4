import type { Store } from '../store.ts';
import { ROOTS, categoryNamed, leavesOf } from './categories.ts';
import { day } from './day.ts';
import type { Dice } from './dice.ts';
import { fieldsOf, valueOf } from './fields.ts';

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

/** The priorities for this kind of record, the usual one first. */
const priorities = (store: Store, typ: number) =>
  store.all<{ id: number }>(
    'SELECT id FROM vrk_prioritaeten WHERE typ = ? ORDER BY standard DESC',
    typ,
  );

/** Some are overdue, and some of those for longer than a search usually looks back. */
function addFault(store: Store, dice: Dice, at: At, element: Element, text: string): void {
  const reported = `${day(dice.between(-90, -60))} 09:15:00`;
  const category = dice.pick(leavesOf(ROOTS.faults));
  const photos = ['uebersicht.png', 'typenschild.png'].slice(0, dice.pick([0, 0, 1, 2]));
  const id = store.insert('vrk_stoerung', {
    ...at,
    objekt_id: element.objekt_id,
    beschreibung: text,
    cdate: reported,
    create_time: reported,
    edit_time: reported,
    datum: `${day(dice.between(-40, 90))} 12:00:00`,
    create_user: dice.between(3, 8),
    bearbeiter: dice.pick([1, 3, 4, 5]),
    st_prioritaet: String(dice.pick(priorities(store, 1)).id),
    status: dice.between(0, 2),
    kat: category.id,
    katmain: category.ref,
    // users of the ticket portal come with their name behind the number
    ...dice.pick([
      { st_melder2_id: '0' },
      { st_melder2_id: '2_leitstelle', st_melder2: 'Leitstelle' },
    ]),
    // found in a quick check
    ref_id: dice.pick([0, 0, 0, dice.between(1, 9)]),
    bilder: photos.length,
    bilderliste: JSON.stringify(photos),
  });
  for (const field of dice.some(fieldsOf('stoerungen'), dice.between(0, 2)))
    store.insert('vrk_stoerungen_spez', {
      target_id: id,
      spez_id: field.id,
      value: valueOf(field, dice),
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
    mangel_prio: priorities(store, 3)[0]!.id,
    ersteller_id: dice.between(3, 8),
  });
}
