import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../db/db.service';
import { putRecords, type ReplyList } from '../../db/reply-list';
import { among, qb } from '../../db/statements';
import { deleteValues, type KindInObject } from '../../elements/deletions';
import { PLACES } from '../../elements/kinds';
import { AHEAD, NEW } from '../../elements/upload-state';
import { FETCHED } from '../../records/places';
import { changedHere, noteHere } from '../../records/server-notes';
import {
  type Entry,
  insertValues,
  type PlacesThere,
  valueIn,
} from '../collection/object-info-rows';

type Reply = Readonly<Record<string, readonly Entries[] | null | undefined>>;

/** Records in a reply, and the list with the values of their fields. */
interface Part {
  readonly kind: KindInObject;
  readonly records: ReplyList;
  readonly values: string;
  /** The column that names the asked record. */
  readonly owner: 'id' | 'anlage_id';
}

const fromServer = { online_id: 'id' };

/** What the server tells of one record and of what belongs to it; the record itself comes first. */
const PARTS: Record<'anlagen' | 'raeume', readonly Part[]> = {
  anlagen: [
    {
      kind: 'anlagen',
      owner: 'id',
      records: FETCHED.installation.replyList('anlagen', { ...fromServer, baujahr: { empty: 0 } }),
      values: 'speza',
    },
    {
      kind: 'teile',
      owner: 'anlage_id',
      records: FETCHED.component.replyList('teile', { ...fromServer, baujahr: { empty: 0 } }),
      values: 'spezr',
    },
  ],
  raeume: [
    {
      kind: 'raeume',
      owner: 'id',
      records: FETCHED.room.replyList('raeume', fromServer),
      values: 'spezr',
    },
  ],
};

/** Is there anything on the device that the server's state would take the place of? */
export async function holdsWork(db: Db, kind: 'anlagen' | 'raeume', id: number): Promise<boolean> {
  const newParts = `id IN (SELECT anlage_id FROM vrk_anlagen_teile WHERE ${NEW})`;
  const work = kind === 'anlagen' ? `(${AHEAD.anlagen} OR ${newParts})` : AHEAD.raeume;
  const sql = `SELECT id FROM ${PLACES[kind].table} WHERE id = ? AND ${work}`;
  return (await db.query({ sql, parameters: [id] })).rows.length > 0;
}

/** The lists that a reply may lack, as there are no entries in them. */
export function listsOfParts(kind: 'anlagen' | 'raeume'): string[] {
  return PARTS[kind].flatMap(({ records, values }) => [records.insert.list, values]);
}

/** The record and what belongs to it, as the reply has them. */
export function partsIn(kind: 'anlagen' | 'raeume', reply: Reply): PlacesThere[] {
  return PARTS[kind].map((part) => ({
    kind: part.kind,
    records: (reply[part.records.insert.list] ?? []) as readonly Entry[],
    values: ((reply[part.values] ?? []) as readonly Entry[]).map(valueIn),
  }));
}

/**
 * Makes the record and what belongs to it the same as in the reply. A component that has moved to it stays
 * where it is here while changes of it have yet to go up.
 */
export async function replaceRecord(
  tx: Db,
  kind: 'anlagen' | 'raeume',
  id: number,
  reply: Reply,
): Promise<void> {
  // a record that the server no longer has takes its parts along, whatever else the reply lists
  const known = reply[kind]?.some((each) => Number(each['id']) === id);
  const lists = known ? reply : {};
  for (const { kind: part, owner, records, values } of PARTS[kind]) {
    const table = records.table as 'vrk_anlagen_teile';
    const own = (lists[records.insert.list] ?? []).filter((each) => Number(each[owner]) === id);
    const changed = await waitingAmong(tx, part, own.map(idOf));
    const told = own.filter((each) => !changed.has(idOf(each)));
    const ids = among(told.map(idOf));
    const stored = qb.selectFrom(table).select('id').where(owner, '=', id);
    const ofTold = new Set(told.map(idOf));
    const entered = ((lists[values] ?? []) as readonly Entry[]).filter((each) =>
      ofTold.has(Number(valueIn(each)['target_id'])),
    );
    await tx.querybatch([
      deleteValues(part, ids),
      deleteValues(part, stored.$asScalar()),
      qb.deleteFrom(table).where(owner, '=', id).where('id', 'not in', ids),
      putRecords(records, part === 'teile' ? await withRemarks(tx, told) : told),
      insertValues(part, entered),
    ]);
    // others can have moved it into an object that is out, which sends all that isn't noted
    await noteHere(tx, part, [...(await waitingAmong(tx, part, told.map(idOf)))]);
  }
}

const idOf = (each: Entries) => Number(each['id']);

/** Those with changes that have yet to go up. */
async function waitingAmong(
  tx: Db,
  kind: KindInObject,
  ids: readonly number[],
): Promise<ReadonlySet<number>> {
  const { rows } = await tx.query<{ id: number }>({
    sql: `SELECT id FROM ${PLACES[kind].table}
      WHERE id IN (SELECT value FROM json_each(?)) AND ${AHEAD[kind]}`,
    parameters: [JSON.stringify(ids)],
  });
  return changedHere(
    tx,
    kind,
    rows.map(({ id }) => id),
  );
}

/** Replies may lack the second remark. The device's own stays then: it goes up with the next change. */
async function withRemarks(tx: Db, parts: readonly Entries[]): Promise<Entries[]> {
  const ids = among(parts.map(({ id }) => Number(id)));
  const stored = qb.selectFrom('vrk_anlagen_teile').select(['id', 'spez2']).where('id', 'in', ids);
  const own = new Map((await tx.query(stored)).rows.map(({ id, spez2 }) => [id, spez2]));
  return parts.map((part) => ({ spez2: own.get(Number(part['id'])), ...part }));
}
