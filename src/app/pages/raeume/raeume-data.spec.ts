/*
 * Checks both room queries against a test database that is filled anew before each test with one
 * object, two buildings and a floor "EG" in each. The cases cover which rooms count as changed,
 * the order of rooms below their headings, the name filter, and rooms whose floor or building
 * isn't on the device.
 */
import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import type { DbService } from '../../services/db/db.service';
import { changedRaeume, findRaeume } from './raeume-data';

let db: DbService;
beforeEach(async () => {
  db = testDatabase();
  await insert(db, 'vrk_objekte', { id: 1, kurzname: 'Schule' });
  await insert(
    db,
    'vrk_raumbuch_gebaeude',
    { id: 1, objekt_id: 1, bezeichnung: 'Turm' },
    { id: 2, objekt_id: 1, bezeichnung: 'Anbau' },
  );
  // Floors go into the same table as rooms, but without a `geschoss`. They are marked as changed
  // so that a query that forgot to leave floors out would show them.
  const floor = { objekt_id: 1, in_bearbeitung: 1 };
  await insert(
    db,
    'vrk_raumbuch',
    { ...floor, id: 10, gebaeude: 1, bezeichnung: 'EG' },
    { ...floor, id: 20, gebaeude: 2, bezeichnung: 'EG' },
  );
});

/**
 * `more` is spread last, so a case can add columns or override the defaults.
 */
const rooms = (...rows: [name: string, geschoss: number, more?: object][]) =>
  insert(
    db,
    'vrk_raumbuch',
    ...rows.map(([bezeichnung, geschoss, more]) => ({
      objekt_id: 1,
      bezeichnung,
      geschoss,
      ...more,
    })),
  );

it('lists the changed rooms with where they are, but no floor', async () => {
  const changed = { in_bearbeitung: 1 };
  // the second one names another building than its floor, the third one's floor is gone
  await rooms(['b', 10, changed], ['A', 20, { ...changed, gebaeude: 1 }], ['c', 99, changed]);
  // Neither may appear: the first isn't marked as changed, the second is archived.
  await rooms(['sent', 10], ['old', 10, { ...changed, archiviert: 1 }]);
  const found = await changedRaeume(db);
  expect(found.map(({ title, lines }) => [title, ...lines.map(({ text }) => text)])).toEqual([
    ['A', 'Schule', 'Anbau - EG'],
    ['b', 'Schule', 'Turm - EG'],
    ['c', 'Schule', ''],
  ]);
});

// Each case has the filter, the expected titles with their headings, and the number of matching
// changed rooms. "Neubau" is changed, so it is counted but has no row; with `geb_id` 1 the count
// is 0, as it stands in building 2.
it.each([
  [{}, ['Anbau', 'EG', 'Küche', 'Turm', 'EG', 'WC', 'Übung'], 1],
  [{ geb_id: 1 }, ['Turm', 'EG', 'WC', 'Übung'], 0],
  [{ name: 'ü' }, ['Anbau', 'EG', 'Küche', 'Turm', 'EG', 'Übung'], 0],
  [{ name: 'wc ' }, ['Turm', 'EG', 'WC'], 0],
  [{ name: 'neu' }, [], 1],
  [{ objekt_id: 2 }, [], 0],
])('finds rooms below their buildings and floors: %o', async (filter, titles, changed) => {
  // "Übung" comes after "WC" in the results because SQLite compares bytes, not letters of the
  // alphabet.
  await rooms(['WC', 10], ['Küche', 20], ['Übung', 10], ['Neubau', 20, { in_bearbeitung: 1 }]);
  const found = await findRaeume(db, { objekt_id: 1, geb_id: 0, name: '', ...filter });
  expect([found.rows.map(({ title }) => title), found.changed]).toEqual([titles, changed]);
});

it('finds a room that others have moved to a new floor, as its own building has it', async () => {
  const moved = { gebaeude: 1 };
  // Floors 98 and 99 and building 9 don't exist. "Flur" and "WC" name different missing floors but
  // share one heading, since both join to null.
  await rooms(['WC', 99, moved], ['Flur', 98, moved], ['Saal', 99, { gebaeude: 9 }], ['Bad', 10]);
  const titles = async (geb_id: number) => {
    const missing = { gebaeude: 'new building', etage: 'new floor' };
    const found = await findRaeume(db, { objekt_id: 1, geb_id, name: '' }, missing);
    return found.rows.map(({ title }) => title);
  };
  expect(await titles(1)).toEqual(['Turm', 'EG', 'Bad', 'new floor', 'Flur', 'WC']);
  // the building is new too
  expect((await titles(0)).slice(-3)).toEqual(['new building', 'new floor', 'Saal']);
});
