import type { NewRow } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { day } from './day.ts';
import { fieldIds } from './fields.ts';
import { addNamedValues, lock } from './lookup.ts';
import { code } from './records.ts';

type Item = Partial<NewRow<'vrk_equipment'>>;
type Place = readonly [objekt_id: number, building?: string, room?: string];

/** What an RFID label holds. */
const tag = (number: number) => `E280116060000209${String(number).padStart(8, '0')}`;

const SCHOOL: Place = [1];
const CLASSROOM: Place = [1, 'Hauptgebäude', '0.05 Klassenraum'];
const NEXT_CLASSROOM: Place = [1, 'Hauptgebäude', '0.06 Klassenraum'];
const LABORATORY: Place = [1, 'Hauptgebäude', '0.07 Fachraum'];
const GYM: Place = [1, 'Turnhalle', '0.01 Eingangshalle'];
const GYM_STORE: Place = [1, 'Turnhalle', 'U.04 Lager'];
const CANTEEN: Place = [1, 'Mensa', '0.01 Eingangshalle'];
const OFFICE: Place = [2, 'Altbau', '0.05 Büro'];
const CELLAR: Place = [2, 'Altbau', 'U.04 Lager'];
const ANNEXE: Place = [2, 'Anbau', '0.05 Büro'];

const NO_TAG = { rfid: '' };
const NO_CODE = { barcode: '' };
const SAME_CODE = { barcode: code(200_999_999) };
const SAME_TAG = { rfid: tag(99_999_999) };

/** Each has a code and a tag of its own unless something else is said. */
const ITEMS: readonly (readonly [name: string, place: Place, more?: Item])[] = [
  ['Rasenmäher', SCHOOL],
  ['Defibrillator', [1, 'Hauptgebäude']],
  ['Beamer', CLASSROOM],
  ['Dokumentenkamera', CLASSROOM, { hersteller: null, anmerkung: null }],
  ['Schülerstuhl', CLASSROOM, { ...NO_TAG, anzahl: 28 }],
  ["Beamer 'Ersatz'", NEXT_CLASSROOM],
  ['Whiteboard ohne Etikett und Tag', NEXT_CLASSROOM, { ...NO_CODE, ...NO_TAG }],
  ['Mikroskop', LABORATORY, { anzahl: 12 }],
  ['Netzgerät ohne Etikett', LABORATORY, NO_CODE],
  ['Laptop A mit gleichem Etikett', CLASSROOM, SAME_CODE],
  ["Laptop 'B' mit gleichem Etikett", LABORATORY, SAME_CODE],
  ['Tablet-Koffer mit gleichem Tag', LABORATORY, SAME_TAG],
  ['Ladestation mit gleichem Tag', GYM, SAME_TAG],
  ['Mattenwagen', GYM_STORE],
  ['Sprungkasten', GYM_STORE],
  ['Messrad, Tag mit 25 Zeichen', GYM_STORE, { rfid: `${tag(16)}F` }],
  ['Stoppuhr, Tag in Kleinbuchstaben', GYM, { rfid: tag(17).toLowerCase() }],
  ['', CANTEEN, { hersteller: 'Elmatik' }],
  ['Drucker', OFFICE],
  ['Aktenvernichter', OFFICE],
  ['Faltwand', CELLAR],
  ['Monitor', ANNEXE],
  ['Kopierer, Raum abgerissen', [2, 'Altbau'], { raum_id: 999_999, geschoss: 999_998 }],
  ['Laubbläser, bei Kollegen', [2]],
  ['Bollerwagen', [3, 'Haupthaus', '0.05 Gruppenraum']],
  ['Leihlaptop ohne Objekt', [0]],
];

function placeIds(store: Store, [objekt_id, building = '', room = '']: Place) {
  const found = store.first<{ gebaeude_id: number; raum_id: number; geschoss: number }>(
    `SELECT G.id AS gebaeude_id, coalesce(R.id, 0) AS raum_id, coalesce(R.geschoss, 0) AS geschoss
     FROM vrk_raumbuch_gebaeude G LEFT JOIN vrk_raumbuch R ON R.gebaeude = G.id AND R.bezeichnung = ?
     WHERE G.objekt_id = ? AND G.bezeichnung = ?`,
    room,
    objekt_id,
    building,
  );
  return { objekt_id, ...found };
}

const about = (number: number) => ({
  anzahl: 1,
  hersteller: 'Steigwerk',
  zustaendiger: 4,
  barcode: code(200_001_000 + number),
  rfid: tag(number),
  erstellt_von: 6,
  erstellt_am: `${day(-200)} 10:00:00`,
  zeitstempel: `${day(-30)} 10:00:00`,
  bearbeitet_von: 4,
});

/** Equipment with tags, and what was counted of it. */
export function addStock(store: Store): void {
  // no item shares its number with an object or a room of a small account, no inventory with either
  store.run("UPDATE sqlite_sequence SET seq = 3000 WHERE name = 'vrk_equipment'");
  store.run("INSERT INTO sqlite_sequence VALUES ('vrk_equipment_inventur', 900)");
  ITEMS.forEach(([bezeichnung, place, more], index) => {
    const id = store.insert('vrk_equipment', {
      bezeichnung,
      ...about(index + 1),
      ...placeIds(store, place),
      objektlos: place[0] ? 0 : 1,
      ...more,
    });
    if (index % 3 === 0)
      addNamedValues(store, 'vrk_equipment_spez', 'lagerverwaltung', id, {
        Inventarnummer: `W-${id}`,
        'Garantie bis': '2027-06-30',
      });
    if (bezeichnung.includes('bei Kollegen')) lock(store, 'eq', id);
  });

  addInventory(store, 'Inventur Grundschule', 1);
  addInventory(store, 'Inventur Turnhalle', 1, {
    where: "gebaeude_id = (SELECT id FROM vrk_raumbuch_gebaeude WHERE bezeichnung = 'Turnhalle')",
    found: ['Mattenwagen', 'Stoppuhr, Tag in Kleinbuchstaben'],
  });
  const rooms = addInventory(store, "Inventur Rathaus 'Räume'", 2, {
    where: 'raum_id > 0',
    found: ['Drucker', 'Monitor'],
  });
  // the stock has lost it since
  store.insert('vrk_equipment_inventur_detail', {
    ...placeIds(store, OFFICE),
    ...{ inventur_id: rooms, online_inventur_id: rooms, equipment_id: 2999, vorhanden: 1 },
    bemerkung: "Wird ausgemustert, siehe 'Liste'",
  });
  countFound(store, rooms);
  addInventory(store, 'Inventur Kita, leer', 3, { where: '0', until: '0000-00-00' });
  lock(store, 'inventur', addInventory(store, 'Inventur Kita, bei Kollegen', 3));
}

interface Part {
  /** Which of the object's equipment; all unless something is said. */
  readonly where?: string;
  readonly found?: readonly string[];
  readonly until?: string;
}

/** What is in the object, each item where it stands now. Answers the inventory's id. */
function addInventory(
  store: Store,
  bezeichnung: string,
  objekt_id: number,
  { where = '1', found = [], until = day(14) }: Part = {},
): number {
  const id = store.insert('vrk_equipment_inventur', {
    bezeichnung,
    objekt_id,
    ultimatum_ist: until,
  });
  store.run(
    `INSERT INTO vrk_equipment_inventur_detail (inventur_id, online_inventur_id, objekt_id, gebaeude_id,
       geschoss, raum_id, equipment_id, vorhanden)
     SELECT ?, ?, objekt_id, gebaeude_id, geschoss, raum_id, id,
       bezeichnung IN (SELECT value FROM json_each(?)) FROM vrk_equipment WHERE objekt_id = ? AND ${where}`,
    id,
    id,
    found,
    objekt_id,
  );
  countFound(store, id);
  return id;
}

const countFound = (store: Store, id: number) =>
  store.run(
    `UPDATE vrk_equipment_inventur SET (ok, nok) = (SELECT coalesce(sum(vorhanden), 0),
       count(*) - coalesce(sum(vorhanden), 0) FROM vrk_equipment_inventur_detail WHERE inventur_id = ?)
     WHERE id = ?`,
    id,
    id,
  );

const IN_EACH_ROOM = (
  'Bett,Nachttisch,Infusionsständer,Patientenmonitor,Rollstuhl,' +
  'Stehlampe,Fernseher,Besucherstuhl,Hebelifter,Notrufgerät'
).split(',');

/** Ten items in each of the hospital's 500 rooms, all with tags, and their inventory. */
export function addLargeStock(store: Store, objekt_id: number): void {
  const rooms = store.all<{ id: number; gebaeude: number; geschoss: number }>(
    'SELECT id, gebaeude, geschoss FROM vrk_raumbuch WHERE objekt_id = ? AND geschoss > 0',
    objekt_id,
  );
  rooms.forEach(({ id: raum_id, gebaeude: gebaeude_id, geschoss }, room) =>
    IN_EACH_ROOM.forEach((bezeichnung, position) => {
      const number = 10_000 + room * IN_EACH_ROOM.length + position;
      const place = { objekt_id, gebaeude_id, geschoss, raum_id };
      const id = store.insert('vrk_equipment', { bezeichnung, ...about(number), ...place });
      store.insertAll(
        'vrk_equipment_spez',
        fieldIds('lagerverwaltung').map((spez_id, field) => ({
          target_id: id,
          spez_id,
          value: field ? '2028-12-31' : `K-${number}`,
        })),
      );
    }),
  );
  addInventory(store, 'Inventur Klinikum', objekt_id);
}
