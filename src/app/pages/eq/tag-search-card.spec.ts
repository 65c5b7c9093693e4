import { taggedRow } from './tag-search-card.component';

it.each([
  ['a free tag', { free: true }, true, 'EQUIPMENT.add'],
  ['a free tag where no items are made', { free: true }, false, undefined],
  ['an item where none are made', {}, false, 'EQUIPMENT.edit'],
] as const)('offers for %s: %o %s', (_, tagged, adds, label) => {
  const row = taggedRow({ rfid: 'E2A', bezeichnung: '', barcode: '', ...tagged }, adds);
  expect([row.act?.label, !row.closed]).toEqual([label, !!label]);
});
