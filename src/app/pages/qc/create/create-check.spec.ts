/*
 * Runs createCheck on a test database and reads back the check and its header rows. The rows put
 * in before each test hold one reason each for an element to be left out, so the expected ids show
 * which conditions apply. Further tests cover the chance in the draw, the counting of failures,
 * and that a failed try leaves nothing behind.
 */
import { testDatabase } from '../../../../testing/database';
import { A, B } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import type { DbService } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import type { Template } from '../../evaluation/create/templates';
import type { Variant } from '../../evaluation/create/variants';
import { createCheck, type NewCheck } from './create-check';

/**
 * The quotes in the names have to come back unchanged from the database.
 */
const CHECK: NewCheck = {
  objekt_id: 3,
  objekt: "O'Hara",
  bezeichnung: "Rundgang 'Keller'",
  begleiter: '',
  typ: 'raum',
  vertragshalter: 0,
  annahmezahl: 2,
  user_id: 6,
  bewertungohnenull: 1,
};
/**
 * The ids come both as text and as number, as '30' and 31 show. In a special check just 30 counts,
 * being on level 3.
 */
const TEMPLATE: Template = {
  id: 4,
  name: 'Hygiene',
  special: 0,
  // 31 is no category of rooms or installations there, only one above them
  data: JSON.stringify([
    { id: '30', level: 3, fragen: 2 },
    { id: 31, level: 2 },
  ]),
  quest_first: '{"1":[{"id":5}]}',
};
const LEVELS: Variant = {
  id: 2,
  name: 'Standard',
  maxpoints: 5,
  stufen_noten: 0,
  stufen_value: '["red","green"]',
  stufen_maxpoints: 25,
};
const NONE = { template: TEMPLATE, variant: LEVELS, sample: 0 };

let db: DbService;
beforeEach(async () => {
  db = testDatabase();
  const objekt_id = 3;
  await insert(
    db,
    'vrk_raumbuch_gebaeude',
    { id: 1, objekt_id, bezeichnung: 'Neubau' },
    { id: 2, objekt_id, bezeichnung: 'Altbau' },
    { id: 3, objekt_id: 4, bezeichnung: 'Halle' },
  );
  // Both floors have a category and belong to the object, so what keeps them out of the sample is
  // that they lie on no floor themselves.
  const floor = { objekt_id, tech_id: 30 };
  // Rooms 11, 12 and 21 can be drawn. 22 has no category, 23 is archived and 24 belongs to another
  // object, though its floor is the same as that of 21.
  await insert(
    db,
    'vrk_raumbuch',
    { ...floor, id: 10, gebaeude: 1 },
    { ...floor, id: 20, gebaeude: 2 },
    { id: 11, objekt_id, geschoss: 10, tech_id: 30 },
    { id: 12, objekt_id, geschoss: 10, tech_id: 30 },
    { id: 21, objekt_id, geschoss: 20, tech_id: 31 },
    { id: 22, objekt_id, geschoss: 20, tech_id: 0 },
    { id: 23, objekt_id, geschoss: 20, tech_id: 30, archiviert: 1 },
    { id: 24, objekt_id: 4, geschoss: 20, tech_id: 30 },
  );
  // Ids 11 and 12 exist as rooms too, so a mix-up of the two tables would show in the buildings.
  // 12 has a category but no building, 13 a building but no category.
  await insert(
    db,
    'vrk_anlagen',
    { id: 11, objekt_id, geb_id: 2, tech_id: 30 },
    { id: 12, objekt_id, geb_id: 0, tech_id: 31 },
    { id: 13, objekt_id, geb_id: 1, tech_id: 0 },
  );
});

const stored = async () =>
  (await db.query(qb.selectFrom('vrk_raumbuch_quickcheck').selectAll())).rows;
const headers = async () =>
  (await db.query(qb.selectFrom('vrk_raumbuch_quickcheck_detail').selectAll())).rows;
/**
 * The draw has no fixed order, so the ids are sorted before they are compared.
 */
const sorted = (ids: string | null) => (JSON.parse(ids!) as number[]).sort((a, b) => a - b);

// A sample of 9 exceeds what is there and so takes all that qualify. Installations 11 and 12 name
// just Altbau, as 12 has building 0. Without a sample no element is drawn, and both buildings of
// object 3 are listed.
it.each<[string, 'raum' | 'anlage', special: number, sample: number, number[], string[]]>([
  ['all rooms that have a category', 'raum', 0, 9, [11, 12, 21], ['Altbau', 'Neubau']],
  ['rooms of its own categories', 'raum', 1, 9, [11, 12], ['Neubau']],
  ['installations', 'anlage', 0, 9, [11, 12], ['Altbau']],
  ['installations of its own categories', 'anlage', 1, 9, [11], ['Altbau']],
  ['no element without a sample', 'raum', 0, 0, [], ['Altbau', 'Neubau']],
])('draws %s', async (_, typ, special, sample, elements, buildings) => {
  const basis = { ...NONE, template: { ...TEMPLATE, special }, sample };
  const created = await createCheck(db, { ...CHECK, typ }, basis);
  expect(created).toEqual({ id: A, maxanzahl: elements.length });
  const [check] = await stored();
  expect(check).toMatchObject({
    ...CHECK,
    typ,
    special,
    maxanzahl: elements.length,
    cat_first: TEMPLATE.data,
    quest_first: TEMPLATE.quest_first,
    stufen: LEVELS.stufen_value,
    maxpoints: 5,
    fehler: 0,
  });
  expect(sorted(check.elemente)).toEqual(elements);
  const named = JSON.parse(check.gebaeude!) as { bezeichnung: string }[];
  expect(named.map(({ bezeichnung }) => bezeichnung)).toEqual(buildings);
  const rows = await headers();
  // Compared without sorting: the headers have to follow the order in which the elements were
  // drawn.
  expect(rows.map((row) => row[`${typ}_id`])).toEqual(JSON.parse(check.elemente!));
  for (const row of rows)
    expect(row).toMatchObject({ quickcheck_id: A, objekt_id: 3, cat_last: TEMPLATE.data });
});

it('draws each element once, by chance', async () => {
  const drawn = new Set<string>();
  // Two of three rooms make three possible pairs. The chance that one of them is missing after 40
  // draws is about 3 in 10 million, so the test can rely on seeing all.
  for (let i = 0; i < 40; i++) await createCheck(db, CHECK, { ...NONE, sample: 2 });
  for (const { elemente } of await stored()) {
    const ids = sorted(elemente);
    expect(new Set(ids).size).toBe(2);
    drawn.add(ids.join());
  }
  expect([...drawn].sort()).toEqual(['11,12', '11,21', '12,21']);
});

it('counts failures where the levels say so', async () => {
  // With 500 here fehler becomes 1, and maxpoints is stored as 100 instead of the 5 of the
  // variant.
  const variant = { ...LEVELS, stufen_maxpoints: 500, stufen_value: '[]' };
  await createCheck(db, CHECK, { ...NONE, variant });
  expect((await stored())[0]).toMatchObject({ fehler: 1, maxpoints: 100, annahmezahl: 2 });
});

it('stores nothing when the sample can not be stored; the next try makes one check', async () => {
  const table = 'vrk_raumbuch_quickcheck_detail';
  const sql = (text: string) => db.query({ sql: text, parameters: [] });
  // The trigger stops the header rows, which are written after the check itself. An empty check
  // table afterwards shows that the whole transaction was undone.
  await sql(`CREATE TRIGGER stop BEFORE INSERT ON ${table} BEGIN SELECT raise(ABORT, 'full'); END`);
  await expect(createCheck(db, CHECK, { ...NONE, sample: 2 })).rejects.toThrow('full');
  expect(await stored()).toEqual([]);
  await sql('DROP TRIGGER stop');
  await createCheck(db, CHECK, { ...NONE, sample: 2 });
  expect(await stored()).toHaveLength(1);
  expect((await headers()).map(({ id }) => id)).toEqual([A, B]);
});
