import { loadCategories } from '../../src/app/components/places/category-tree';
import { offeredObjects } from '../../src/app/pages/da/active-object';
import { loadElemente } from '../../src/app/pages/da/daanlagen/daanlagen-data';
import type { Db } from '../../src/app/services/db/db.service';
import { insertMany } from '../../src/app/services/db/statements';
import { aloneFor, db, holdAccount, store } from './account-page';

const FIRST_ID = 1_000_000;
const FLOORS = 20;
const ROOMS = 2000;
const ANLAGEN = 20_000;
const BAUTEILE = 30_000;

const objekt_id = FIRST_ID;
const gebaeude = FIRST_ID;

/** Makes this address a device on which a large building was captured. */
export async function prepare(url: string): Promise<void> {
  await holdAccount(url);
  const { rows: categories } = await db.query<{ id: number }>({
    sql: `SELECT id FROM vrk_categories WHERE level = 3 AND name GLOB '4*'`,
    parameters: [],
  });
  const rows = <Row>(count: number, row: (i: number) => Row) =>
    Array.from({ length: count }, (_, i) => ({ ...row(i), id: FIRST_ID + i }));
  const nothing = { adress_id: 0, admin: 0, pdf_protection: '', showwatermark: 0, pos: 0 };
  const texts = { name: '', kurzname: 'Klinikum', module: '', archiv: 0, sibling: '', kv: '' };
  await db.querybatch([
    insertMany('vrk_objekte', [{ id: objekt_id, ...nothing, ...texts, in_bearbeitung: 1 }]),
    // the only one would be chosen by itself
    insertMany('vrk_raumbuch_gebaeude', [
      { id: gebaeude, objekt_id, bezeichnung: 'Bettenhaus' },
      { id: gebaeude + 1, objekt_id, bezeichnung: 'Küche' },
    ]),
    insertMany(
      'vrk_raumbuch',
      rows(FLOORS + ROOMS, (i) => ({
        objekt_id,
        gebaeude,
        tech_id: 0,
        geschoss: i < FLOORS ? 0 : FIRST_ID + (i % FLOORS),
        bezeichnung: i < FLOORS ? `Ebene ${i}` : `Zimmer ${i}`,
      })),
    ),
    insertMany(
      'vrk_anlagen',
      rows(ANLAGEN, (i) => ({
        objekt_id,
        geb_id: gebaeude,
        raum_id: FIRST_ID + FLOORS + (i % ROOMS),
        name: `Lüftungsgerät ${(i * 7919) % ANLAGEN}`,
        tech_id: categories[i % categories.length].id,
        hersteller: 'Hallbruck',
      })),
    ),
    insertMany(
      'vrk_anlagen_teile',
      rows(BAUTEILE, (i) => ({
        anlage_id: FIRST_ID + (i % ANLAGEN),
        bezeichnung: `Filter ${i}`,
        hersteller: 'Venturo',
      })),
    ),
  ]);
  await store.set('defaultobjektid', `${objekt_id}`);
}

/** How long SQLite alone takes for what the page reads as it opens, and for the building. */
export async function alone(): Promise<[number, number]> {
  const outside = { objekt_id, geb_id: 0 };
  const opening = async (reader: Db) => {
    await loadCategories(reader, 0);
    await offeredObjects(reader);
    await loadElemente(reader, outside);
  };
  const building = (reader: Db) => loadElemente(reader, { ...outside, geb_id: gebaeude });
  return [await aloneFor(opening), await aloneFor(building)];
}
