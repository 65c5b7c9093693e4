/*
 * Fills a test database with three objects, two of them out, and checks which buildings and floors
 * come back and in which order.
 */
import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { loadEtagen, loadGebaeude } from './gebaeude-data';

it('reads the buildings and floors of the objects that are out, by name', async () => {
  const db = testDatabase();
  // Object 3 isn't marked as out, so building 30 and floor 300 must not appear below.
  await insert(
    db,
    'vrk_objekte',
    { id: 1, kurzname: 'Schule', in_bearbeitung: 1 },
    { id: 2, kurzname: 'Kita', in_bearbeitung: 1 },
    { id: 3, kurzname: 'Rathaus' },
  );
  // The null name has to come back as '' and sort first. 'anbau' before 'Turm' shows that capitals
  // don't go first.
  await insert(
    db,
    'vrk_raumbuch_gebaeude',
    { id: 10, objekt_id: 1, bezeichnung: 'Turm', online_id: 10, bilder: 2 },
    { id: 20, objekt_id: 2, bezeichnung: 'anbau' },
    { id: 21, objekt_id: 2, bezeichnung: null },
    { id: 30, objekt_id: 3, bezeichnung: 'Altbau' },
  );
  // Row 102 points to floor 101 in `geschoss`, so it isn't a floor itself and drops out.
  await insert(
    db,
    'vrk_raumbuch',
    { id: 100, objekt_id: 1, gebaeude: 10, bezeichnung: 'KG' },
    { id: 101, objekt_id: 1, gebaeude: 10, bezeichnung: 'EG', online_id: 101 },
    { id: 102, objekt_id: 1, gebaeude: 10, bezeichnung: 'Flur', geschoss: 101 },
    { id: 300, objekt_id: 3, gebaeude: 30, bezeichnung: 'EG' },
  );
  expect(await loadGebaeude(db)).toEqual([
    { id: 21, objekt_id: 2, name: '', online_id: 0, bilder: 0 },
    { id: 20, objekt_id: 2, name: 'anbau', online_id: 0, bilder: 0 },
    { id: 10, objekt_id: 1, name: 'Turm', online_id: 10, bilder: 2 },
  ]);
  expect(await loadEtagen(db)).toEqual([
    { id: 101, gebaeude: 10, name: 'EG', online_id: 101 },
    { id: 100, gebaeude: 10, name: 'KG', online_id: 0 },
  ]);
});
