import { sql } from 'kysely';

import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { among, qb, type Query } from '../db/statements';
import { holdsWork } from '../places/register/refresh-data';
import { chosen } from '../places/sync/choices';
import { unchanged } from './deletions';
import { type PlaceKind, PLACE_KINDS, PLACES } from './kinds';
import { AHEAD } from './upload-state';

/** `alone` goes up by itself, `out` with its object, and of `same` there is nothing to send. */
type State = 'same' | 'alone' | 'out';

const AT_REST = 1;
const OUT = 2;
const known = { online_id: 9, objekt_id: AT_REST };
const marked = { ...known, in_bearbeitung: 1 };
const isNew = { online_id: 0, objekt_id: AT_REST };
const inOut = { ...known, objekt_id: OUT };

/** Their ids are 1, 2, 3 … in each kind. */
const ROWS: Record<PlaceKind, readonly (readonly [object, State])[]> = {
  objekte: [
    [{ online_id: 1, in_bearbeitung: 0 }, 'same'],
    [{ online_id: 2, in_bearbeitung: 1 }, 'out'],
  ],
  gebaeude: [
    [known, 'same'],
    [isNew, 'alone'],
    [inOut, 'out'],
  ],
  raeume: [
    // floors: older versions have marked them
    [known, 'same'],
    [marked, 'same'],
    [isNew, 'alone'],
    [inOut, 'out'],
    ...(
      [
        [known, 'same'],
        [marked, 'alone'],
        [isNew, 'alone'],
        [inOut, 'out'],
      ] as const
    ).map(([row, state]) => [{ ...row, geschoss: 1 }, state] as const),
  ],
  anlagen: [
    [known, 'same'],
    [marked, 'alone'],
    [isNew, 'alone'],
    [inOut, 'out'],
  ],
  // a changed one marks its installation
  teile: [
    [{ online_id: 9, anlage_id: 1 }, 'same'],
    [{ online_id: 9, anlage_id: 2 }, 'alone'],
    [{ online_id: 0, anlage_id: 1 }, 'alone'],
    [{ online_id: 9, anlage_id: 4 }, 'out'],
  ],
};

const idsOf = (kind: PlaceKind, ...states: State[]) =>
  ROWS[kind].flatMap(([, state], i) => (states.includes(state) ? [i + 1] : []));

it('gives every question about a place the same answer', async () => {
  const db = testDatabase();
  for (const kind of PLACE_KINDS) {
    const { table } = PLACES[kind];
    const ids = ROWS[kind].map((_, i) => i + 1);
    await insert(db, table, ...ROWS[kind].map(([row], i) => ({ ...row, id: ids[i] })));
  }
  const found = async (query: Query<{ id: number }>) =>
    (await db.query(query)).rows.map(({ id }) => id);

  for (const kind of PLACE_KINDS) {
    const all = qb.selectFrom(PLACES[kind].table as 'vrk_raumbuch').select('id');
    const ahead = all.where(sql.raw<boolean>(AHEAD[kind]));
    expect(await found(ahead), kind).toEqual(idsOf(kind, 'alone', 'out'));
    expect(await found(chosen(kind, 'changed')), kind).toEqual(idsOf(kind, 'alone'));
    const taken = chosen(kind, { objekte: [AT_REST, OUT] });
    expect(await found(taken), kind).toEqual(idsOf(kind, 'out'));
    if (kind === 'objekte') continue;
    const replaced = all.where('id', 'in', unchanged(kind, among([AT_REST, OUT])));
    expect(await found(replaced), kind).toEqual(idsOf(kind, 'same'));
  }
  for (const id of idsOf('raeume', 'same')) expect(await holdsWork(db, 'raeume', id)).toBe(false);
  for (const id of idsOf('raeume', 'alone', 'out'))
    expect(await holdsWork(db, 'raeume', id)).toBe(true);
  // it has a new component, which the server's state would take away
  expect(await holdsWork(db, 'anlagen', 1)).toBe(true);
});
