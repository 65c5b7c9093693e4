import { foundText, getColor, summaryOf, type SummaryItem } from './summary';

let id = 0;
const item = (gebaeude_id: number, raum_id: number, vorhanden = false): SummaryItem => ({
  id: ++id,
  bezeichnung: `${id}`,
  barcode: '',
  gebaeude_id,
  raum_id,
  vorhanden,
});

it('sums up rooms and buildings, without those that nobody knows', () => {
  const items = [
    item(0, 0),
    item(1, 0, true),
    item(1, 11, true),
    item(1, 11),
    item(1, 12, true),
    item(2, 0),
    item(3, 0, true), // its building isn't here
    item(1, 99, true), // nor is this room
  ];
  const { items: atObject, gebaeude } = summaryOf(
    items,
    [
      { id: 1, bezeichnung: 'b' },
      { id: 2, bezeichnung: 'A' },
    ],
    [
      { id: 12, bezeichnung: 'x', gebaeude: 1 },
      { id: 11, bezeichnung: 'W', gebaeude: 1 },
    ],
  );
  expect(atObject).toEqual([items[0]]);
  expect(
    gebaeude.map((place) => [
      [place.bezeichnung, foundText(place), getColor(place), place.items.length],
      ...place.raeume.map((room) => [room.bezeichnung, foundText(room), getColor(room)]),
    ]),
  ).toEqual([
    [['A', '0/1', 'rc', 1]],
    [
      ['b', '3/4', 'yc', 1],
      ['W', '1/2', 'yc'],
      ['x', '1/1', 'gc'],
    ],
  ]);
  expect(getColor({ ok: 0, nok: 0 })).toBe('rc');
});
