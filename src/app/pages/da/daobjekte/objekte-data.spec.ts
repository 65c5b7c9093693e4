/*
 * Checks hasContents on three objects: 1 has only a building, 2 only an installation and 3
 * neither, so a row in either table must be enough.
 */
import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { hasContents } from './objekte-data';

it('knows whether buildings or installations would be deleted with an object', async () => {
  const db = testDatabase();
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 1, objekt_id: 1 });
  await insert(db, 'vrk_anlagen', { id: 1, objekt_id: 2 });
  expect(await Promise.all([1, 2, 3].map((id) => hasContents(db, id)))).toEqual([
    true,
    true,
    false,
  ]);
});
