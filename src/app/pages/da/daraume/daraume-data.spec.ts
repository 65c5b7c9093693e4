/*
 * Runs loadElemente on a table that holds floors and rooms together, then sends its result through
 * byGroup, treeFilter and linesOf to see which names are left. Each case calls elemente, which
 * fills the rows in anew before it reads building 5.
 */
import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { type Filter, NO_FILTER, treeFilter } from '../building/filter';
import { byGroup, linesOf } from '../building/tree-lines';
import { loadElemente } from './daraume-data';

const elemente = async () => {
  const db = testDatabase();
  const floor = { objekt_id: 1, gebaeude: 5 };
  const room = { objekt_id: 1, geschoss: 11 };
  await insert(
    db,
    'vrk_raumbuch',
    { ...floor, id: 11, bezeichnung: 'OG' },
    { ...floor, id: 10, bezeichnung: 'eg', online_id: 10 },
    { ...floor, id: 20, gebaeude: 6, bezeichnung: 'EG' },
    // a room's own building may be empty or old: its floor knows better
    { ...room, id: 12, bezeichnung: 'Übung', tech_id: 31, online_id: 12 },
    { ...room, id: 13, bezeichnung: 'archiv', tech_id: 32, gebaeude: 6 },
    { ...room, id: 14, bezeichnung: 'Abgerissen', archiviert: 1 },
    { ...room, id: 21, bezeichnung: 'Nebenan', geschoss: 20 },
  );
  return loadElemente(db, 5);
};

// Plain byte order would put 'OG' before 'eg', so the expected order also holds the sorting to
// ignoring case.
it('reads the floors of a building and the rooms on them, by name', async () => {
  expect(await elemente()).toEqual({
    etagen: [
      { id: 10, etage_id: 10, online_id: 10, name: 'eg' },
      { id: 11, etage_id: 11, online_id: 0, name: 'OG' },
    ],
    raeume: [
      { id: 13, online_id: 0, name: 'archiv', parent: 11, tech_id: 32 },
      { id: 12, online_id: 12, name: 'Übung', parent: 11, tech_id: 31 },
    ],
  });
});

// The search and the tech_id filter narrow the rooms alone: 'eg' stays though none of its rooms
// match. The etage_id filter narrows the floors, so 'OG' goes and takes its rooms along.
it.each<[Partial<Filter>, string]>([
  [{ etage_id: 10 }, 'eg'],
  [{ row: 'ü' }, 'eg OG Übung'],
  [{ tech_id: 32 }, 'eg OG archiv'],
])('%o leaves %s', async (filter, names) => {
  const { etagen, raeume } = await elemente();
  const open = new Set([11]);
  const lines = linesOf(etagen, byGroup(raeume), open, treeFilter({ ...NO_FILTER, ...filter }));
  expect(lines.map(({ name }) => name).join(' ')).toBe(names);
});
