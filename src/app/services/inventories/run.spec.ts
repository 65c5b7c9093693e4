import { NOWHERE } from '../places/place';
import {
  corrected,
  type CountedItem,
  foundTags,
  freeTags,
  heard,
  lookedUp,
  marked,
  NO_RUN,
  type Run,
  runCounts,
  takenIn,
} from './run';

const item = (id: number, rfid: string, more: Partial<CountedItem> = {}): CountedItem => ({
  id,
  rfid,
  online_id: id,
  barcode: `c${id}`,
  bezeichnung: `n${id}`,
  bezeichnung2: '',
  objekt_id: 1,
  gebaeude_id: 2,
  geschoss: 3,
  raum_id: 4,
  vorhanden: false,
  ...more,
});

/** A and B are expected, and an item without a tag; D is free, S and T are strays, two items carry T. */
const read = lookedUp(
  heard({ ...NO_RUN, items: [item(1, 'A'), item(2, 'B'), item(3, '')] }, ['A', 'D', 'S', 'T']),
  ['D', 'S', 'T'],
  ['T', 'S', 'T'],
);
const ROOM = { ...NOWHERE, objekt_id: 1, geb_id: 2, etage_id: 3, raum_id: 4 };

const state = (run: Run) => {
  const { all, found, unassigned, outliers } = runCounts(run);
  return { all, found, unassigned, outliers, lasteq: run.lasteq, change: run.change };
};
const AFTER = { all: 3, found: 1, unassigned: 1, outliers: 3, lasteq: 'n1', change: true };

it.each<[string, Run, Partial<ReturnType<typeof state>>]>([
  ['expected, free and strayed tags', read, {}],
  ['the same tags once more', heard(read, ['A', 'D', 'T']), {}],
  ['another tag in other letters', heard(read, ['b']), {}],
  ['the last one found', heard(read, ['B', 'A']), { found: 2, lasteq: 'n2' }],
  ['a mark by hand', marked(read, 1, false), { found: 0 }],
  [
    'the first of two items with one tag',
    heard({ ...NO_RUN, items: [item(1, 'A'), item(2, 'A')] }, ['A']),
    { all: 2, unassigned: 0, outliers: 0 },
  ],
  [
    'a free tag that an item got',
    corrected(read, read.items[2], item(3, 'D')),
    { found: 2, unassigned: 0, lasteq: 'n3' },
  ],
  ['no tag that is not free', corrected(read, read.items[2], item(3, 'S')), {}],
  [
    'a stray that is in the place now',
    takenIn(read, item(9, 'S', { raum_id: 5 }), item(9, 'S'), ROOM),
    { all: 4, found: 2, outliers: 2, lasteq: 'n9' },
  ],
  [
    'a stray that is still elsewhere',
    takenIn(read, item(9, 'S', { raum_id: 5 }), item(9, 'S', { geschoss: 7 }), ROOM),
    {},
  ],
])('counts %s', (_, run, differs) => {
  expect(state(run)).toEqual({ ...AFTER, ...differs });
});

it('judges only the tags that were looked up', () => {
  const later = heard(heard(NO_RUN, ['A']), ['B']);
  expect(freeTags(lookedUp(later, ['A'], []))).toEqual(['A']);
});

it('finds no item by an empty tag', () => {
  const run = marked(read, 3, true);
  expect([...foundTags(run)]).toEqual(['A']);
  expect(heard(run, ['A'])).toBe(run);
});
