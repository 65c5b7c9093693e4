/*
 * Pins down the edge cases of the list helpers behind the filter and sort pipes: which values mean
 * "all", how strictly values compare, and where empty values sort.
 */
import { filterItems, sortItems } from './lists';

const ids = (list: { id: number }[]) => list.map(({ id }) => id);

describe('filter', () => {
  // Look-alike values on purpose: 5 beside '5', and true beside 'true' and 1. The last item has no
  // `ref`, so it shows that 0 does not match a missing value.
  const list = [
    { id: 1, ref: 0, name: 'Gärten', open: true },
    { id: 2, ref: 5, name: 'Garten', open: 'true' },
    { id: 3, ref: '5', name: 'GÄRTNEREI', open: 1 },
    { id: 4, name: undefined },
  ];

  it.each<
    [
      string,
      Parameters<typeof filterItems<(typeof list)[number]>> extends [unknown, ...infer A]
        ? A
        : never,
      number[],
    ]
  >([
    ['a number is no text', ['ref', 5], [2]],
    ['below 0 stands for all', ['ref', -1], [1, 2, 3, 4]],
    ['below 0 stands for all, whatever is searched', ['ref', '-1', 'name', 'zzz'], [1, 2, 3, 4]],
    ['0 is a value', ['ref', 0], [1]],
    ['0 stands for all where wanted', ['ref', 0, '', '', true], [1, 2, 3, 4]],
    ['no value stands for all where wanted', ['ref', undefined, '', '', true], [1, 2, 3, 4]],
    ['"true" is the boolean', ['open', 'true'], [1]],
    ['value and search', ['ref', 5, 'name', 'gart'], [2]],
    ['value and empty search', ['ref', 5, 'name', ''], [2]],
    ['search only', ['LIKE', '', 'name', 'ÄR'], [1, 3]],
    ['empty search', ['LIKE', '', 'name', ''], [1, 2, 3, 4]],
  ])('%s', (_what, how, found) => {
    expect(ids(filterItems(list, ...how))).toEqual(found);
  });
});

describe('orderBy', () => {
  // Columns are the input, then the ascending and the descending result. '05' and 5 count as
  // equal, so they keep their input order both ways.
  it.each<[string, unknown[], unknown[], unknown[]]>([
    [
      'case does not count, no value comes first',
      ['b', 'A', null, 'a'],
      [null, 'A', 'a', 'b'],
      ['b', 'A', 'a', null],
    ],
    ['numbers sort as text', [2, 10, 1], [1, 10, 2], [2, 10, 1]],
    ['umlauts come after z', ['Ö', 'z'], ['z', 'Ö'], ['Ö', 'z']],
    ['a text is the number it spells', ['05', 5], ['05', 5], ['05', 5]],
  ])('%s', (_what, values, ascending, descending) => {
    const list = values.map((value) => ({ value }));
    expect(sortItems(list, 'value', false).map(({ value }) => value)).toEqual(descending);
    // A fresh list, because the first sort reordered the other one. This time the return value is
    // ignored, which proves that the list itself is sorted.
    const again = values.map((value) => ({ value }));
    sortItems(again, 'value', true);
    expect(again.map(({ value }) => value)).toEqual(ascending);
  });
});
