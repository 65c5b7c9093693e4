import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import type { DbService } from '../db/db.service';
import { getAnlagen, getKategorien, getRaume, type Group, inUse } from './groups';

let db: DbService;

/** Object 1 has buildings 1 and 2, object 2 has building 3; building 2 has no floors. */
beforeEach(async () => {
  db = testDatabase();
  await insert(
    db,
    'vrk_raumbuch_gebaeude',
    { id: 1, objekt_id: 1, bezeichnung: 'Altbau' },
    { id: 2, objekt_id: 1, bezeichnung: 'Neubau' },
    { id: 3, objekt_id: 2, bezeichnung: 'Halle' },
  );
  await insert(
    db,
    'vrk_raumbuch',
    { id: 11, gebaeude: 1, bezeichnung: 'Keller' },
    { id: 12, gebaeude: 1, bezeichnung: 'Dach' },
    { id: 13, gebaeude: 3, bezeichnung: 'Erdgeschoss' },
    { id: 21, geschoss: 11, bezeichnung: 'Lager', tech_id: 110 },
    { id: 22, geschoss: 11, bezeichnung: 'Flur', tech_id: 111 },
    { id: 23, geschoss: 11, bezeichnung: 'Abstellraum', archiviert: 1 },
    { id: 24, geschoss: 13, bezeichnung: 'Halle', tech_id: 110 },
  );
  await insert(
    db,
    'vrk_categories',
    { id: 1, level: 1, name: 'Technik' },
    { id: 12, level: 2, ref: 1, pos: 2, name: 'Heizung' },
    { id: 11, level: 2, ref: 1, pos: 1, name: 'Aufzüge' },
    { id: 110, level: 3, ref: 12, pos: 2, name: 'Kessel' },
    { id: 111, level: 3, ref: 12, pos: 1, name: 'Netze' },
    { id: 130, level: 3, ref: 13, pos: 1, name: 'Tore' },
  );
  await insert(
    db,
    'vrk_anlagen',
    { id: 31, objekt_id: 1, geb_id: 1, tech_id: 110, name: 'Kessel 2' },
    { id: 32, objekt_id: 1, geb_id: 0, tech_id: 110, name: 'Kessel 1' },
    { id: 33, objekt_id: 1, geb_id: 3, tech_id: 111, name: 'Verteiler' },
    { id: 34, objekt_id: 1, geb_id: 2, tech_id: 999, name: 'Ohne Kategorie' },
    { id: 37, objekt_id: 1, name: 'Kategorie fehlt' },
    { id: 35, objekt_id: 1, geb_id: 2, tech_id: 111, name: 'Alt', archiviert: 1 },
    { id: 36, objekt_id: 2, geb_id: 3, tech_id: 111, name: 'Fremd' },
  );
});

const shown = (groups: readonly Group[]) =>
  groups.map(({ text, besch }) => `${text}: ${besch.map((item) => item.text).join(', ')}`);

it.each([
  ['all', 1, {}, ['Dach: ', 'Keller: Abstellraum, Flur, Lager']],
  ['those in use', 1, { archived: false }, ['Dach: ', 'Keller: Flur, Lager']],
  ['no others twice', 1, { without: [22, 23, 24] }, ['Dach: ', 'Keller: Lager']],
  ['those of a category', 1, { categories: [111] }, ['Dach: ', 'Keller: Flur']],
  ['those of no category', 1, { categories: [] }, ['Dach: ', 'Keller: ']],
  ['none without floors', 2, {}, []],
] as const)('offers rooms by floor: %s', async (_, building, offered, expected) => {
  expect(shown(await getRaume(db, building, offered))).toEqual(expected);
});

it.each([
  [
    'of the whole object with their buildings',
    { noBuilding: 'kein Gebäude' },
    ['Netze: Alt (Neubau), Verteiler', 'Kessel: Kessel 1 (kein Gebäude), Kessel 2 (Altbau)'],
  ],
  ['in one building', { geb_id: 1 }, ['Kessel: Kessel 2']],
  ['in no building of the object', { geb_id: 0 }, ['Netze: Verteiler', 'Kessel: Kessel 1']],
  ['in use, of a category', { archived: false, categories: [111] }, ['Netze: Verteiler']],
  [
    'those without a category last',
    { uncategorised: true, archived: false },
    [
      'Netze: Verteiler',
      'Kessel: Kessel 1, Kessel 2 (Altbau)',
      '–: Kategorie fehlt, Ohne Kategorie (Neubau)',
    ],
  ],
  ['that the owner lacks', { without: [31, 33, 35] }, ['Kessel: Kessel 1']],
] as const)('offers installations by category: %s', async (_, offered, expected) => {
  expect(shown(await getAnlagen(db, 1, offered))).toEqual(expected);
});

it('leaves out what is out of use, except for what is chosen, and no search finds it', async () => {
  const rooms = async (chosen: number) => inUse(await getRaume(db, 1), chosen);
  expect(shown(await rooms(23))).toEqual(['Dach: ', 'Keller: Abstellraum, Flur, Lager']);
  expect((await rooms(22)).map(({ beschsuche }) => beschsuche)).toEqual([
    'Dach',
    'Keller Flur Lager',
  ]);
  const [nets] = inUse(await getAnlagen(db, 1), 0);
  expect(nets.beschsuche).toBe(' Verteiler');
});

it('offers categories below those that are given with them, also where there are none', async () => {
  const groups = await getKategorien(db, [1, 11, 12, 110, 111, 130]);
  expect(shown(groups)).toEqual(['Aufzüge: ', 'Heizung: Netze, Kessel']);
});

it('finds floors by their own names and those of their rooms, categories by their items alone', async () => {
  const [, cellar] = await getRaume(db, 1, { archived: false });
  const [, boilers] = await getAnlagen(db, 1, { noBuilding: 'kein Gebäude' });
  expect([cellar.beschsuche, boilers.beschsuche]).toEqual([
    'Keller Flur Lager',
    ' Kessel 1 Kessel 2',
  ]);
});
