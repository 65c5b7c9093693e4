import { sortItems } from './lists';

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
])('sorts: %s', (_what, values, ascending, descending) => {
  const list = values.map((value) => ({ value }));
  expect(sortItems(list, 'value', false).map(({ value }) => value)).toEqual(descending);
  const again = values.map((value) => ({ value }));
  sortItems(again, 'value', true);
  expect(again.map(({ value }) => value)).toEqual(ascending);
});
