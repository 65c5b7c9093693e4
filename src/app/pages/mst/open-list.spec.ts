import { emptyHint } from './open-list.service';

it.each([
  [{ raum_id: 7 }, 'noneofelement'],
  [{ raum_id: 1000000 }, 'noneofnew'],
  // only the check is new: others may have found something in the room
  [{ raum_id: 7, qc_id: 1000000 }, 'noneofelement'],
])('without records of %o the list says %s', (where, hint) => {
  expect(emptyHint({ where, start: {} })).toBe(hint);
});
