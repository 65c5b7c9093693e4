import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { getAutocomplete } from './autocomplete';

it('offers what the database holds, each value once', async () => {
  const db = testDatabase();
  const names = ['Pumpe', 'Pumpe', 'pumpwerk', "Kühl'pumpe", 'Heizung'];
  await insert(db, 'vrk_anlagen', ...names.map((name) => ({ name })));

  expect(await getAutocomplete(db, 'Pum', 'aname')).toEqual(['Pumpe', 'pumpwerk']);
  expect(await getAutocomplete(db, "l'pum", 'aname', true)).toEqual(["Kühl'pumpe"]);
  expect(await getAutocomplete(db, 'Pu', 'aname')).toBeUndefined();
  expect(await getAutocomplete(db, '   ', 'aname')).toBeUndefined();
});
