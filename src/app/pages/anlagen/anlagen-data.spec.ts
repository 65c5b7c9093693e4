import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import type { DbService } from '../../services/db/db.service';
import { changedAnlagen, findAnlagen, recordsWithCode, usedCategories } from './anlagen-data';

let db: DbService;

beforeEach(async () => {
  db = testDatabase();
  const here = { objekt_id: 1, geb_id: 2, tech_id: 431 };
  await insert(
    db,
    'vrk_anlagen',
    { id: 1, ...here, name: 'Übergabestation', lvpos: '4.1', anzahl: 2, barcode: 'A' },
    { id: 2, ...here, name: 'Kessel', tech_id: 421, barcode: 'A' },
    { id: 3, ...here, name: 'Alt', archiviert: 1, barcode: 'C' },
    { id: 4, ...here, name: 'kessel neu', in_bearbeitung: 1, tech_id: 440 },
    { id: 5, ...here, name: 'Brenner', in_bearbeitung: 1, barcode: 'B' },
    { id: 6, ...here, name: 'Ohne Gebäude', geb_id: 0 },
    { id: 7, ...here, name: 'Woanders', objekt_id: 9 },
  );
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 2, objekt_id: 1 });
  await insert(
    db,
    'vrk_anlagen_teile',
    { id: 1, anlage_id: 1, bezeichnung: 'Pumpe', barcode: 'B' },
    { id: 2, anlage_id: 3, bezeichnung: 'Pumpe', barcode: 'B' },
  );
});

it('lists what was changed, by name in any case', async () => {
  expect((await changedAnlagen(db)).map(({ title }) => title)).toEqual(['Brenner', 'kessel neu']);
});

it.each([
  ['all in the building', {}, ['Kessel', 'Übergabestation (2)'], 2],
  ['by a part of the name in any case', { name: 'ÜBER' }, ['Übergabestation (2)'], 0],
  ['by a name with the blank that a keyboard has added', { name: 'kessel ' }, ['Kessel'], 1],
  ['by LV position', { lvpos: '.1' }, ['Übergabestation (2)'], 0],
  ['by category', { tech_id: 421 }, ['Kessel'], 0],
  ['those without a building', { geb_id: 0 }, ['Ohne Gebäude'], 0],
])('finds %s, and tells how many changed ones match', async (_, filter, expected, changed) => {
  const search = { objekt_id: 1, geb_id: 2, name: '', lvpos: '', tech_id: 0, ...filter };
  const found = await findAnlagen(db, search);
  expect([found.rows.map(({ title }) => title), found.changed]).toEqual([expected, changed]);
});

it('finds what others have put into a building that is not on the device, and says where it is', async () => {
  await insert(db, 'vrk_anlagen', { id: 8, objekt_id: 1, geb_id: 77, tech_id: 9, name: 'Neubau' });
  const place = { objekt_id: 1, geb_id: 0 };
  const found = await findAnlagen(db, { ...place, name: '', lvpos: '', tech_id: 0 }, 'not here');
  expect(found.rows.map(({ title, lines }) => [title, lines[0].text])).toEqual([
    ['Neubau', 'not here'],
    ['Ohne Gebäude', ''],
  ]);
  expect([...(await usedCategories(db, place))]).toContain(9);
});

it('offers the categories of the place, also of changed installations', async () => {
  expect([...(await usedCategories(db, { objekt_id: 1, geb_id: 2 }))].sort()).toEqual([
    421, 431, 440,
  ]);
});

it('finds installations and components by their code, none that is archived', async () => {
  const found = async (code: string) => {
    const { anlagen, teile } = await recordsWithCode(db, code);
    return [anlagen.map(({ id }) => id), teile.map(({ id }) => id)];
  };
  expect([await found('A'), await found('B'), await found('C')]).toEqual([
    [[1, 2], []],
    [[5], [1]],
    [[], []],
  ]);
});
