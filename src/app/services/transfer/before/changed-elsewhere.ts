import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../db/db.service';
import { among, insertMany, qb } from '../../db/statements';
import type { Server } from '../../server/call';
import {
  enteredHere,
  enteredIn,
  type Reply,
  type Source,
  type SourceKind,
  SOURCES,
} from './entered-values';

/*
 * A lock is the user's, who may have the same record on a second device. What the server has of it is
 * noted when it comes, so that no upload takes the place of something newer without a word.
 */

export const canBeElsewhere = (kind: string): kind is SourceKind => kind in SOURCES;

/**
 * For the transaction that stores them. `ids` has by server id the one that each has here, `reply` the
 * lists as they came.
 */
export async function noteServer(
  tx: Db,
  kind: SourceKind,
  reply: Reply,
  ids: ReadonlyMap<number, number>,
): Promise<void> {
  const there = enteredIn(kind, 'there', reply);
  const notes = [...ids].map(([id, record_id]) => ({ kind, record_id, note: there(id) }));
  await tx.querybatch([
    qb
      .deleteFrom('lokal_notes')
      .where('kind', '=', kind)
      .where('record_id', 'in', among([...ids.values()]))
      .where('note', 'like', 'server %'),
    insertMany('lokal_notes', notes),
  ]);
}

/** The same for single records with the values of their fields. */
export function noteRecords(
  tx: Db,
  kind: SourceKind,
  records: readonly Entries[],
  values: Reply[string],
  ids: ReadonlyMap<number, number>,
): Promise<void> {
  const [data, spez] = Object.keys(SOURCES[kind].lists);
  return noteServer(tx, kind, { [data]: records, [spez]: values }, ids);
}

/**
 * Call it when records leave, and all places have the server's ids: at the next try it may have them,
 * though no answer says so.
 */
export async function noteSent(db: Db, kind: SourceKind, ids: readonly number[]): Promise<void> {
  const known = await notesOf(db, kind, ids);
  if (!known.size) return;
  const here = await enteredHere(db, kind, [...known.keys()]);
  const own = [...known].filter(([id, notes]) => !notes.includes(here(id)));
  const notes = own.map(([record_id]) => ({ kind, record_id, note: here(record_id) }));
  await db.querybatch([insertMany('lokal_notes', notes)]);
}

/**
 * Those of the records, which are about to go up, that have something on the server which neither came
 * from there nor went up from here.
 */
export async function changedElsewhere(
  db: Db,
  server: Server,
  kind: SourceKind,
  records: readonly { readonly id: number; readonly online_id: number }[],
): Promise<ReadonlySet<number>> {
  const ids = records.map(({ id }) => id);
  const known = await notesOf(db, kind, ids);
  const asked = records.filter(({ id }) => known.has(id));
  if (!asked.length) return new Set();
  const here = await enteredHere(db, kind, [...known.keys()]);
  const { func, params = {}, body, records: list }: Source = SOURCES[kind];
  const data1 = asked.map(({ online_id }) => online_id);
  const reply = await server.call<Reply>(func, params, { body: { data1, ...body } });
  const offered = new Set(reply[list[0]]?.map((each) => Number(each[list[1]])));
  const there = enteredIn(kind, 'there', reply);
  const changed = asked.filter(
    ({ id, online_id }) =>
      offered.has(online_id) && !isOf(there(online_id), [...known.get(id)!, here(id)]),
  );
  return new Set(changed.map(({ id }) => id));
}

async function notesOf(
  db: Db,
  kind: SourceKind,
  ids: readonly number[],
): Promise<ReadonlyMap<number, readonly string[]>> {
  const { rows } = await db.query(
    qb
      .selectFrom('lokal_notes')
      .select(['record_id', 'note'])
      .where('kind', '=', kind)
      .where('record_id', 'in', among(ids))
      .where('note', 'like', 'server %'),
  );
  const notes = new Map<number, string[]>();
  for (const { record_id, note } of rows)
    notes.set(record_id, [...(notes.get(record_id) ?? []), note]);
  return notes;
}

/** As in one of the states, but for what was emptied since: no upload takes that away from the server. */
function isOf(now: string, states: readonly string[]): boolean {
  const values = new Set(now.split(' '));
  const known = new Set(states.flatMap((state) => state.split(' ')));
  return (
    [...values].every((value) => known.has(value)) &&
    states.some((state) => state.split(' ').every((value) => values.has(value)))
  );
}
