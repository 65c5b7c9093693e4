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

it('sums up rooms and buildings; what lies in one that nobody knows counts in the next larger place', () => {
  const items = [
    item(0, 0),
    item(1, 0, true),
    item(1, 11, true),
    item(1, 11),
    item(1, 12, true),
    item(2, 0),
    item(3, 0, true), // its building isn't here
    item(1, 99), // nor is this room
    item(2, 12, true), // it is in the other building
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
  expect(atObject).toEqual([items[0], items[6]]);
  expect(
    gebaeude.map((place) => [
      [place.bezeichnung, foundText(place), getColor(place), place.items.length],
      ...place.raeume.map((room) => [room.bezeichnung, foundText(room), getColor(room)]),
    ]),
  ).toEqual([
    [['A', '1/2', 'yc', 2]],
    [
      ['b', '3/5', 'yc', 2],
      ['W', '1/2', 'yc'],
      ['x', '1/1', 'gc'],
    ],
  ]);
  expect(getColor({ ok: 0, nok: 0 })).toBe('rc');
});
