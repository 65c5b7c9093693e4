import { byGroup, linesOf, type TreeFilter, type TreeGroup, type TreeRow } from './tree-lines';

const groups = [
  { id: 1, name: 'EG' },
  { id: 2, name: 'OG' },
  { id: 3, name: 'DG' },
];
const rows = byGroup([
  // groups and rows may have the same ids
  { id: 2, name: 'Flur', parent: 1 },
  { id: 4, name: 'Flur', parent: 2 },
  { id: 5, name: 'WC', parent: 1 },
]);

it.each<[string, number[], TreeFilter<TreeGroup, TreeRow> | undefined, string]>([
  ['closed groups', [], undefined, 'EG OG DG'],
  ['open ones over their rows', [1, 3], undefined, 'EG Flur WC OG DG'],
  ['what is searched for', [1, 2], { row: ({ name }) => name === 'WC' }, 'EG WC OG DG'],
  ['the groups that pass', [2], { group: ({ id }) => id === 2 }, 'OG Flur'],
])('shows %s', (_, open, filter, shown) => {
  const lines = linesOf(groups, rows, new Set(open), filter);
  expect(lines.map(({ name }) => name).join(' ')).toBe(shown);
});
