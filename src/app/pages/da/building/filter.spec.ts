import { NO_FILTER, treeFilter } from './filter';
import { byGroup, linesOf } from './tree-lines';

const anlage = (id: number, name: string, tech_id: number, etage_id: number | null) => ({
  id,
  name,
  tech_id,
  etage_id,
});
const ANLAGEN = [
  anlage(1, 'Lüftung', 5, 7),
  anlage(2, 'Kessel', 4, 7),
  anlage(3, 'Ablüfter', 4, null),
];
const BAUTEILE = ['Feinfilter', 'Motor'].map((name, id) => ({ id, name, parent: 1 }));

it.each([
  [{}, ['Lüftung', 'Feinfilter', 'Motor', 'Kessel', 'Ablüfter']],
  [{ group: 'LÜFT ' }, ['Lüftung', 'Feinfilter', 'Motor', 'Ablüfter']],
  [{ etage_id: 7 }, ['Lüftung', 'Feinfilter', 'Motor', 'Kessel']],
  [{ tech_id: 4 }, ['Kessel', 'Ablüfter']],
  [{ tech_id: 4, etage_id: 7, group: 'k' }, ['Kessel']],
  [{ row: 'FILT' }, ['Lüftung', 'Feinfilter', 'Kessel', 'Ablüfter']],
])('with %j the list of installations shows %j', (chosen, names) => {
  const filter = treeFilter({ ...NO_FILTER, ...chosen });
  const lines = linesOf(ANLAGEN, byGroup(BAUTEILE), new Set([1]), filter);
  expect(lines.map(({ name }) => name)).toEqual(names);
});
