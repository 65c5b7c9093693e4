/*
 * Gives the objects their meters, each with six monthly readings stored as JSON in the meter's own
 * row. The counts of readings and meters run on through the whole call, so ids, collector numbers
 * and barcodes follow the order in which meters are added. Objects, rooms and installations must
 * exist before, since the meters are hung on what the queries find.
 */
import type { NewRow } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { ROOTS, categoryNamed } from './categories.ts';
import { day } from './day.ts';
import { Dice } from './dice.ts';
import { addNamedValues, lock } from './lookup.ts';
import { code } from './records.ts';

/** A reading as this server keeps and sends it: all of it as texts, with a name of its own in it. */
export interface Reading {
  readonly id: string;
  readonly ev_datum: string;
  readonly ev_bemerkung: string;
  readonly ev_zaehlerstand: string;
  readonly online_id: string;
  /**
   * The difference to the reading before; the first reading has its full count here.
   */
  readonly dif: string;
  /** Who has read it. */
  readonly ev_user: string;
}

type Place = Partial<Pick<NewRow<'vrk_energie'>, 'geb_id' | 'raum_id' | 'anlage_id'>>;

/** Medium, energy source, what a month uses. */
const MEDIA = {
  water: ['Wasser', 'Trinkwasser', 40],
  power: ['Strom', 'Netzstrom', 900],
  heat: ['Wärme', 'Fernwärme', 70],
} as const;

/**
 * The building is taken from the floor's row. Room names begin with a number, as in 'U.03
 * Elektroraum', so the kind is matched at the end.
 */
const ROOM = `SELECT R.id, F.gebaeude FROM vrk_raumbuch R JOIN vrk_raumbuch F ON F.id = R.geschoss
  WHERE R.objekt_id = ? AND R.bezeichnung LIKE '%Elektroraum' AND NOT R.archiviert`;
const INSTALLATION = `SELECT id, geb_id FROM vrk_anlagen WHERE objekt_id = ? AND NOT archiviert
  ORDER BY id LIMIT 1`;

/** Each object has a meter of its own, one in every room with the mains, and one at an installation. */
export function addMeters(store: Store): void {
  const dice = new Dice(20_260_305);
  let readings = 0;
  let number = 0;

  const read = (months: number, usage: number): Reading[] => {
    let stand = dice.between(100, 9000);
    return Array.from({ length: months }, (_, index) => {
      // For water, with a usage of 40, a later month adds 40 to 80 and some tenths.
      const dif = index ? dice.between(usage, usage * 2) + dice.between(0, 9) / 10 : stand;
      // Rounding to one decimal keeps errors of binary fractions from adding up: 500 and 52.3 give
      // 552.3. The first reading leaves the count as it was drawn.
      if (index) stand = Math.round((stand + dif) * 10) / 10;
      const id = String(++readings);
      // Of six readings the first lies 180 days back and the last 30, so they are in order of
      // time.
      return {
        id,
        ev_datum: `${day((index - months) * 30)} 00:00:00`,
        ev_bemerkung: index === 1 ? 'Zugang nur mit Schlüssel "T4"' : '',
        ev_zaehlerstand: stand.toFixed(2),
        online_id: id,
        dif: dif.toFixed(2),
        ev_user: '4',
      };
    });
  };

  const add = (
    objekt_id: number,
    [medium, source, usage]: (typeof MEDIA)[keyof typeof MEDIA],
    e_bezeichnung: string,
    place: Place = {},
    other: Partial<NewRow<'vrk_energie'>> = {},
  ): number => {
    number++;
    // `other` comes last and can replace the barcode or the readings. The replaced readings have
    // still been made and have used up six ids.
    const id = store.insert('vrk_energie', {
      e_bezeichnung,
      e_datensammler: `Z-${10_000 + number * 7}`,
      e_datumerstellt: `${day(-400)} 09:30:00`,
      e_usererstellt: 4,
      objekt_id,
      tech_id: categoryNamed(ROOTS.meters, medium).id,
      tech_id2: categoryNamed(ROOTS.meters, source).id,
      barcode: code(300_000_000 + number),
      verbrauch: JSON.stringify(read(6, usage)),
      ...place,
      ...other,
    });
    // The years run from 2027 to 2030: the first meter gets 2028, the fourth 2027.
    addNamedValues(store, 'vrk_energie_spez', 'energie', id, {
      'Eichung gültig bis': `${2027 + (number % 4)}-12-31`,
    });
    return id;
  };

  for (const { id } of store.all<{ id: number }>('SELECT id FROM vrk_objekte ORDER BY id')) {
    add(id, MEDIA.water, 'Hauptwasserzähler', {}, { adress_id: 7 });
    const rooms = store.all<{ id: number; gebaeude: number }>(ROOM, id);
    for (const room of rooms)
      // measured through a transformer
      add(
        id,
        MEDIA.power,
        'Stromzähler',
        { geb_id: room.gebaeude, raum_id: room.id },
        { e_faktor: '10.00' },
      );
    const plant = store.first<{ id: number; geb_id: number }>(INSTALLATION, id);
    // An object whose installations are all archived, or that has none, gets no heat meter.
    if (plant) add(id, MEDIA.heat, 'Wärmezähler', { geb_id: plant.geb_id, anlage_id: plant.id });
  }

  // what is wrong with old records of the second object
  add(2, MEDIA.water, 'Gartenwasser ohne Etikett', {}, { barcode: '' });
  // One barcode for two meters, far above the consecutive numbers that the others get.
  const shared = { barcode: code(300_999_999) };
  add(2, MEDIA.power, 'Zähler A mit gleichem Etikett', {}, shared);
  add(2, MEDIA.power, "Zähler 'B' mit gleichem Etikett", {}, shared);
  add(2, MEDIA.power, 'Ladesäule ohne Faktor', {}, { e_faktor: '', verbrauch: '' });
  lock(store, 'energie', add(2, MEDIA.water, 'Zisterne, bei Kollegen'));
}
