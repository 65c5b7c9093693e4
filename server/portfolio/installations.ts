/*
 * Makes up installations for one object and stores them with their parts and field values.
 * Categories are first narrowed to those whose kind of room the object has; then category, room
 * and name are drawn for each installation. Everything random comes from the dice passed in, so
 * the order of the draws decides the result.
 */
import type { NewRow } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { ROOTS, leavesOf } from './categories.ts';
import type { Dice } from './dice.ts';
import { COST_CENTRES } from './people.ts';
import { PLANT } from './plant.ts';
import { addValues, code } from './records.ts';

export interface Room {
  readonly id: number;
  readonly kind: string;
  readonly building: { readonly id: number; readonly name: string };
}

interface Place {
  readonly objekt_id: number;
  /**
   * Counts from 1 and picks the entry of `COST_CENTRES` before it by index, so 1 means the first.
   */
  readonly ks: number;
}

const MAKERS = ['Hallbruck', 'Thermowerk Ost', 'Venturo', 'Elmatik', 'Norderpump', 'Liftbau Rhön'];
const CATEGORIES = leavesOf(ROOTS.plant).map(({ id, name }) => {
  // The number at the start of the name is the key into `PLANT`: '421 Wärmeerzeugungsanlagen'
  // gives '421'.
  const group = name.slice(0, 3);
  return { id, group, ...PLANT[group]! };
});

/** Puts so many installations where the object has a fitting room for them. */
export function addInstallations(
  store: Store,
  dice: Dice,
  place: Place,
  rooms: readonly Room[],
  count: number,
): void {
  // At least one category has to fit if `count` is above 0, as there would be nothing to pick from
  // otherwise.
  const fitting = CATEGORIES.map((category) => ({
    category,
    rooms: rooms.filter((room) => room.kind === category.room),
  })).filter((each) => each.rooms.length);
  // Counts how often a name was given in this call. The first keeps it plain, the second gets ' 2'
  // at the end.
  const names = new Map<string, number>();

  for (let index = 0; index < count; index++) {
    const { category, rooms } = dice.pick(fitting);
    const room = dice.pick(rooms);
    const type = dice.between(0, category.names.length - 1);
    const name = `${category.names[type]!} ${room.building.name}`;
    const number = (names.get(name) ?? 0) + 1;
    names.set(name, number);
    // The warranty ends four years later on the same day, so 2023-05-12 leads to 2027-05-12. The
    // dice give no day after the 28th, so that day exists in each year.
    const begin = dice.date(2021, 2025);
    addInstallation(
      store,
      dice,
      {
        ...place,
        name: number > 1 ? `${name} ${number}` : name,
        tech_id: category.id,
        geb_id: room.building.id,
        raum_id: dice.roll() < 0.9 ? room.id : 0,
        baujahr: dice.roll() < 0.9 ? dice.between(1985, 2025) : 0,
        lvpos: `${category.group}.${String(dice.between(1, 40)).padStart(3, '0')}`,
        regisfacid: `${category.group}.${type + 1}0`,
        bemerkung: dice.pick(['', '', '', 'Zugang über den Hof', "Schlüssel 'Technik' nötig"]),
        kostenstelle: COST_CENTRES[place.ks - 1]!,
        hersteller: dice.pick(MAKERS),
        typ: `${dice.pick(['A', 'C', 'HX', 'RL'])} ${dice.between(100, 900)}`,
        jkosten: dice.between(0, 2400),
        anzahl: 1,
        gew_begin: begin,
        gew_ende: `${Number(begin.slice(0, 4)) + 4}${begin.slice(4)}`,
        archiviert: dice.roll() < 0.02 ? 1 : 0,
        printed: dice.between(0, 1),
      },
      category,
    );
  }
}

function addInstallation(
  store: Store,
  dice: Dice,
  record: NewRow<'vrk_anlagen'>,
  { group, parts }: { group: string; parts: readonly string[] },
): void {
  const id = store.insert('vrk_anlagen', record);
  // Barcode and `aks` contain the id, which is known only after the insert, hence the second step.
  // Installation 7 passes 50000007 to `code`; parts start from 100000000, which keeps the two
  // ranges apart.
  store.update('vrk_anlagen', id, { barcode: code(50_000_000 + id), aks: `WST-${group}-${id}` });
  addValues(store, dice, 'anlagen', 'anlage', id, 3);

  // One or two different parts, or fewer if the list is shorter. They take room, year and category
  // from the installation.
  for (const part of dice.some(parts, dice.between(1, 2))) {
    const component = store.insert('vrk_anlagen_teile', {
      anlage_id: id,
      raum_id: record.raum_id,
      bezeichnung: part,
      baujahr: record.baujahr,
      spez1: dice.pick(['', 'DN 50', '230 V', '400 V']),
      spez2: dice.pick(['', 'jährlich prüfen']),
      hersteller: dice.pick(MAKERS),
      typ2: `T${dice.between(10, 99)}`,
      anzahl: dice.between(1, 4),
      regisfacid: group,
      tech_id: record.tech_id,
    });
    store.update('vrk_anlagen_teile', component, { barcode: code(100_000_000 + component) });
    addValues(store, dice, 'bauteile', 'anlage', component, 1);
  }
}
