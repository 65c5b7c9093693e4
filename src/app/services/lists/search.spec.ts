import { findLowest } from '../evaluation/tree/nodes';
import { searchGroups, searchItems, searchRows, type SelectGroup } from './search';

const room = (id: number, text: string) => ({ id, text, beschsuche: text });
const floor = (text: string, besch: SelectGroup['besch']): SelectGroup => ({
  id: 0,
  text,
  beschsuche: [text, ...besch.map((entry) => entry.text)].join(' '),
  besch,
});

it.each([
  ['', ['Keller', 'Flur 11', 'Lager', 'Öl', 'Dach', 'Flur 1']],
  ['FLUR 1', ['Keller', 'Flur 11', 'Dach', 'Flur 1']],
  ['keller ', ['Keller']],
  ['r f', ['Keller']],
  ['nowhere', []],
])('a search for "%s" in groups', (text, shown) => {
  const groups = [
    floor('Keller', [room(1, 'Öl'), room(2, 'Lager'), room(3, 'Flur 11')]),
    floor('Dach', [room(4, 'Flur 1')]),
  ];
  expect(searchGroups(groups)(text).map((row) => row.text)).toEqual(shown);
  expect(groups[0].besch[0].id).toBe(1);
});

it('shows the search text as second line, but not where it repeats the first', () => {
  const search = searchItems([
    { id: 'u7', text: 'Nord GmbH', besch: 'Aufzüge', beschsuche: 'Nord GmbH Aufzüge' },
    { id: 'u8', text: 'Kraft', besch: '', beschsuche: 'Anna Kraft' },
    room(3, 'Süd'),
  ]);
  expect(search('').map(({ id, detail }) => [id, detail])).toEqual([
    ['u7', 'Nord GmbH Aufzüge'],
    ['u8', ''],
    [3, ''],
  ]);
});

it('finds imported names by what they look like', () => {
  const names = ['Grüner Saal', 'Grüner  Saal', 'Grüner\u00a0Saal', 'Gru\u0308ner Saal'];
  const wanted = 'GRÜNER SAAL ';
  const rows = names.map((text, id) => ({ id, text, detail: 'Nord' }));
  expect(searchRows(rows)(wanted)).toEqual(rows);
  // it stands in two lines
  expect(searchRows(rows)('Saal Nord')).toEqual([]);
  const nodes = names.map((name, id) => ({ id, name, ref: 0, level: 1, cls: 'rc' as const }));
  expect(nodes.filter(findLowest(wanted, nodes))).toEqual(nodes);
});
