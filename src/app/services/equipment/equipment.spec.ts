import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { nameAndPlace } from '../elements/path';
import { setBezeichnung } from './equipment';

it.each([
  [{ objekt_id: 1, gebaeude_id: 2, raum_id: 3 }, 'HQ->B1->R101->Beamer'],
  [{ objekt_id: 1, gebaeude_id: 2 }, 'HQ->B1->Beamer'],
  [{ objekt_id: 1, raum_id: 3 }, 'HQ->Beamer'],
  [{ objekt_id: 1, gebaeude_id: 2, raum_id: 99 }, 'HQ->B1->Beamer'],
  [{ gebaeude_id: 2, raum_id: 3 }, 'Beamer'],
])('names an item by its place: %o', async (place, path) => {
  const db = testDatabase();
  await insert(db, 'vrk_objekte', { id: 1, kurzname: 'HQ' });
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 2, bezeichnung: 'B1' });
  await insert(db, 'vrk_raumbuch', { id: 3, bezeichnung: 'R101' });
  await insert(db, 'vrk_equipment', { id: 7, bezeichnung: 'Beamer', ...place });
  await db.query(setBezeichnung('id', 7));
  const { rows } = await db.query({
    sql: 'SELECT bezeichnung2 FROM vrk_equipment',
    parameters: [],
  });
  expect(rows).toEqual([{ bezeichnung2: path }]);
});

it.each([
  ['HQ->B1->Beamer', '4-7', ['Beamer', 'HQ\u00a0› B1']],
  ['Beamer', null, ['Beamer', '']],
  ['HQ->B1->', '4-7', ['4-7', 'HQ\u00a0› B1']],
  ['HQ->B1->', null, ['HQ\u00a0› B1', '']],
  [null, '4-7', ['4-7', '']],
  // digits, as some servers write them
  [4711, 47, ['4711', '']],
  ['HQ->', 47, ['47', 'HQ']],
])('shows %s with the code %s as a name and its place', (path, code, parts) => {
  expect(nameAndPlace(path, code)).toEqual(parts);
});
