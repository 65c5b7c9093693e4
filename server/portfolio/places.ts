/*
 * Builds the objects from the top down: object, buildings, floors, rooms, and then the
 * installations in those rooms. Each step needs the id from the one before, and the rooms of all
 * buildings are gathered first so that the installations can be spread over the whole object. The
 * same dice is handed through all steps. At the end an object gets a location for its entrance.
 */
import type { Store } from '../store.ts';
import { ROOTS, categoryNamed } from './categories.ts';
import type { Dice } from './dice.ts';
import { COMPANY_COUNT, COST_CENTRES, MODULES } from './people.ts';
import { type Room, addInstallations } from './installations.ts';
import { addValues, code } from './records.ts';

/** Kind of object, its cost centre, its buildings, what its rooms are. */
const OBJECTS = [
  [
    'Grundschule',
    2,
    ['Hauptgebäude', 'Turnhalle', 'Mensa'],
    ['Klassenraum', 'Klassenraum', 'Fachraum', 'Gruppenraum', 'WC', 'Pausenraum'],
  ],
  [
    'Rathaus',
    1,
    ['Altbau', 'Anbau'],
    ['Büro', 'Büro', 'Besprechungsraum', 'Archiv', 'WC', 'Pausenraum'],
  ],
  ['Kita', 3, ['Haupthaus'], ['Gruppenraum', 'Gruppenraum', 'WC', 'Küche', 'Büro']],
  [
    'Feuerwache',
    5,
    ['Fahrzeughalle', 'Verwaltung'],
    ['Fahrzeughalle', 'Umkleide', 'Werkstatt', 'Büro', 'WC'],
  ],
  ['Bibliothek', 5, ['Haupthaus'], ['Lesesaal', 'Archiv', 'Büro', 'WC']],
  ['Sporthalle', 4, ['Halle'], ['Sporthalle', 'Umkleide', 'Umkleide', 'Lager', 'WC']],
  [
    'Gymnasium',
    2,
    ['Altbau', 'Neubau', 'Turnhalle'],
    ['Klassenraum', 'Klassenraum', 'Fachraum', 'Büro', 'WC', 'Lager'],
  ],
  ['Bauhof', 5, ['Werkhalle', 'Büro'], ['Werkstatt', 'Lager', 'Fahrzeughalle', 'Büro', 'WC']],
] as const;

const STREETS = (
  'Lindenstraße,Bahnhofstraße,Am Anger,Schillerweg,Mühlgasse,Ringstraße,Gartenweg,' +
  'Kirchplatz,Nordring,Ulmenallee,Brückenstraße,Steinweg,Talstraße'
).split(',');
/**
 * The position is the level: 0 is the cellar, 1 the ground floor. `addRooms` takes floors from the
 * front, so a building never has an upper floor without those below.
 */
const FLOORS = ['Untergeschoss', 'Erdgeschoss', '1. Obergeschoss', '2. Obergeschoss'];
/** Every floor has some of these beside the rooms of its kind of object. */
const COMMON_ROOMS = ['Flur', 'Treppenhaus', 'Putzmittelraum'];
const CELLAR_ROOMS = ['Heizungsraum', 'Lüftungszentrale', 'Elektroraum', 'Lager'];

/** Fills the objects with so many installations in all, and answers the ids of the objects. */
export function addPlaces(store: Store, dice: Dice, installations: number): number[] {
  // One object for every 50 installations, but at least 3 and at most 400: 1000 installations make
  // 20 objects.
  const count = Math.min(400, Math.max(3, Math.ceil(installations / 50)));
  return Array.from({ length: count }, (_, index) => {
    // Differences of rounded running totals add up to exactly the number asked for. With 10
    // installations and 3 objects the totals are 3, 6 and 10, so the shares are 3, 3 and 4.
    const share = (upTo: number) => Math.floor((installations * upTo) / count);
    return addObject(store, dice, index, share(index + 1) - share(index));
  });
}

function addObject(store: Store, dice: Dice, index: number, installations: number): number {
  const [kind, ks, buildings, rooms] = OBJECTS[index % OBJECTS.length]!;
  // Both lists have no common factor, so every pair comes once before one comes again.
  const round = Math.floor(index / (OBJECTS.length * STREETS.length));
  // Eight kinds and 13 streets make 104 pairs. Object 104, counted from 0, is a Grundschule in the
  // Lindenstraße again and becomes 'Lindenstraße 2', which keeps the names distinct.
  const street = `${STREETS[index % STREETS.length]!}${round ? ` ${round + 1}` : ''}`;
  const kurzname = `${kind} ${street}`;
  const id = store.insert('vrk_objekte', {
    adress_id: dice.between(1, COMPANY_COUNT - 1),
    name: `${kurzname}, Wernstadt`,
    kurzname,
    admin: dice.between(3, 6),
    pdf_protection: 'a:0:{}',
    showwatermark: 0,
    module: MODULES,
    archiv: 0,
    sibling: '',
    kv: '',
    qc: 1,
    qs: 1,
    pos: index + 1,
  });
  store.insert('vrk_objekte_groups', { objekt_id: id, g_id: dice.between(1, 3) });
  addValues(store, dice, 'objekte', 'objekte', id, 3);

  const inside = buildings.flatMap((bezeichnung) => {
    const building = store.insert('vrk_raumbuch_gebaeude', { objekt_id: id, bezeichnung });
    addValues(store, dice, 'geb', 'gebaude', building, 2);
    return addRooms(store, dice, { objekt_id: id, gebaeude: building, ks }, rooms).map((room) => ({
      ...room,
      building: { id: building, name: bezeichnung },
    }));
  });
  addInstallations(store, dice, { objekt_id: id, ks }, inside, installations);

  // The entrances share one UUID and major, so `sort_minor` alone tells their beacons apart.
  store.insert('vrk_standorte', {
    objekt_id: id,
    objekt_name: kurzname,
    sort_name: `${kurzname}, Eingang`,
    sort_uuid: '6F2B1C90-3D5E-4A77-9C41-8E0A57D3B216',
    sort_major: 1,
    sort_minor: index + 1,
    sort_aktdatum: '2024-03-01 08:00:00',
    sort_standort: 'neben der Eingangstür',
    sort_status: 1,
    sort_gpslat: (51.2 + dice.roll() / 20).toFixed(5),
    sort_gpslon: (9.4 + dice.roll() / 20).toFixed(5),
  });
  return id;
}

function addRooms(
  store: Store,
  dice: Dice,
  place: { objekt_id: number; gebaeude: number; ks: number },
  kinds: readonly string[],
): Omit<Room, 'building'>[] {
  // Two floors at least, so each building has a cellar with its technical rooms and a ground
  // floor.
  return FLOORS.slice(0, dice.between(2, FLOORS.length)).flatMap((bezeichnung, level) => {
    // `ks` is taken out because `where` is spread into the rows; it serves to pick the cost
    // centre.
    const { ks, ...where } = place;
    const floor = store.insert('vrk_raumbuch', { ...where, bezeichnung, tech_id: 0 });
    // The cellar has its fixed rooms and none of the object's kinds. The entrance hall exists on
    // the ground floor alone.
    const names =
      level === 0
        ? CELLAR_ROOMS
        : [...(level === 1 ? ['Eingangshalle'] : []), ...COMMON_ROOMS, ...kinds];
    return names.map((kind, number) => {
      const area = dice.between(6, kind === 'Sporthalle' ? 900 : 75);
      // The third cellar room is 'U.03 Elektroraum', the first on the ground floor '0.01
      // Eingangshalle'. The barcode stays unique while a floor has fewer than 100 rooms: floor 7
      // with number 2 gives 702. An area of 25 gives a perimeter of 21, a little more than that of
      // a square.
      const id = store.insert('vrk_raumbuch', {
        ...where,
        geschoss: floor,
        bezeichnung: `${level === 0 ? 'U' : level - 1}.${String(number + 1).padStart(2, '0')} ${kind}`,
        tech_id: categoryNamed(ROOTS.rooms, kind).id,
        kostenstelle: COST_CENTRES[ks - 1]!,
        barcode: code(floor * 100 + number),
        flaeche: area + 0.5,
        umfang: Math.round(Math.sqrt(area) * 42) / 10,
        archiviert: dice.roll() < 0.02 ? 1 : 0,
      });
      addValues(store, dice, 'raum', 'raum', id, 1);
      return { id, kind };
    });
  });
}
