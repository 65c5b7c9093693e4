import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../db/db.service';
import { putRecords } from '../../db/reply-list';
import type { TableName } from '../../db/schema';
import { among, type BatchElement, insertMany } from '../../db/statements';
import { deleteValues } from '../../elements/deletions';
import { type ElementKind, ELEMENTS, type RecordPictures } from '../../elements/kinds';
import { removeNotes } from '../../elements/notes';
import { valuesOf } from '../../elements/spez';
import { namesIn } from '../../pictures/record-pictures';
import { canBeCompared } from '../../records/entered-values';
import { noteHere } from '../../records/server-notes';
import { getlastID } from '../../server/ids';
import type { LockKind } from '../../server/locks';
import type { Delivery, PictureList, Stored } from './delivery';
import { clashes, type Incoming, recordsHere } from './incoming';

/** How the records are kept: in this the modules differ. */
interface Keeping {
  /** New ones get the server's id on the device too, not the device's next one. */
  readonly serverIds?: boolean;
  /** Where a record's photos belong. The server knows them by the name of the record's lock. */
  readonly pictures?: (row: never) => RecordPictures;
  /** Missing where they aren't locked by themselves. */
  readonly lock?: LockKind;
}

/** Records of one kind in a reply. */
export interface RecordReply extends Keeping, Pick<Incoming, 'kind' | 'columns'> {
  /** Each with its server id as `online_id`. */
  readonly records: readonly Entries[];
  /** What was entered into their fields, and which entry of it names the record. */
  readonly values?: readonly Entries[] | null;
  readonly owner?: string;
}

/** There is one row for each server id: one that is here already is replaced, under its own id. */
export function recordDelivery(reply: RecordReply): Delivery {
  const { kind, columns, owner = 'target_id' } = reply;
  const records = reply.records.map((each) => [Number(each['online_id']), each] as const);
  const incoming: Incoming = {
    kind,
    columns,
    // one without a server id would go up again as a new one
    records: new Map(records.filter(([online_id]) => online_id > 0)),
    values: (reply.values ?? []).map((each) => ({
      online_id: Number(each[owner]),
      // defects call the field otherwise
      spez_id: Number(each['spez_id'] ?? each['spez']),
      value: String(each['value'] ?? ''),
    })),
  };
  return {
    clashes: (db) => clashes(db, incoming),
    store: (tx, stay) => store(tx, incoming, reply, stay),
  };
}

async function store(
  tx: Db,
  incoming: Incoming,
  { serverIds, lock, pictures }: RecordReply,
  stay: ReadonlySet<number>,
): Promise<Stored> {
  const { kind, columns, records, values } = incoming;
  const ids = await idsOnDevice(tx, incoming, serverIds);
  for (const online_id of stay) ids.delete(online_id);
  const taken = [...ids].map(([online_id, id]) => ({ ...records.get(online_id), id }));
  await tx.querybatch([
    putRecords(columns, taken),
    deleteValues(kind, among([...ids.values()])),
    removeNotes('notLocked', kind, [...ids.values()]),
    insertMany(
      valuesOf(kind),
      values.flatMap(({ online_id, spez_id, value }) => {
        const target_id = ids.get(online_id);
        return target_id ? [{ target_id, spez_id, value }] : [];
      }),
    ),
    ...(pictures ? [countTaken(kind, [...ids.values()])] : []),
  ]);
  // of the whole stock of equipment that is noted with the first change: it has many thousands
  if ((lock || kind !== 'equipment') && canBeCompared(kind))
    await noteHere(tx, kind, [...ids.values()]);
  return {
    count: records.size,
    pictures: lock && pictures ? await pictureLists(tx, incoming, lock, pictures, stay) : [],
  };
}

/** By server id the id that each record has here; new ones get theirs in the order of the reply. */
async function idsOnDevice(
  tx: Db,
  incoming: Incoming,
  serverIds = false,
): Promise<Map<number, number>> {
  const rows = await recordsHere(tx, incoming);
  const ids = new Map(rows.map(({ id, online_id }) => [online_id, id]));
  const fresh = [...incoming.records.keys()].filter((online_id) => !ids.has(online_id));
  if (!fresh.length) return ids;
  const { table } = ELEMENTS[incoming.kind];
  const taken = serverIds ? await takenIds(tx, table, fresh) : new Set(fresh);
  for (const online_id of fresh) ids.set(online_id, online_id);
  const first = taken.size && (await getlastID(tx, table, taken.size));
  [...taken].forEach((online_id, i) => ids.set(online_id, first + i));
  return ids;
}

/** What came with an evaluation may have another record's number here. */
async function takenIds(tx: Db, table: TableName, ids: readonly number[]): Promise<Set<number>> {
  const { rows } = await tx.query<{ id: number }>({
    sql: `SELECT id FROM ${table} WHERE id IN (SELECT value FROM json_each(?))`,
    parameters: [JSON.stringify(ids)],
  });
  return new Set(rows.map(({ id }) => id));
}

/** The server doesn't know the photos that were taken here and wait for the record's upload. */
function countTaken(kind: ElementKind, ids: readonly number[]): BatchElement {
  const { table, bilder } = ELEMENTS[kind];
  return {
    sql: `UPDATE ${table} SET bilder = bilder + (SELECT count(*) FROM bilder_protokoll
        WHERE lokalid = ${table}.id AND tosend = 0 AND tp IN (SELECT value FROM json_each(?)))
      WHERE id IN (SELECT value FROM json_each(?))`,
    parameters: [JSON.stringify(bilder), JSON.stringify(ids)],
  };
}

/**
 * Also of those that stayed: some of their photos may not have come the last time. The camera has
 * counted only the others then.
 */
async function pictureLists(
  tx: Db,
  incoming: Incoming,
  typ: string,
  kindOf: NonNullable<Keeping['pictures']>,
  stay: ReadonlySet<number>,
): Promise<PictureList[]> {
  const rows = await recordsHere(tx, incoming);
  return rows
    .filter(({ online_id, bilder }) => bilder || stay.has(online_id))
    .map((row) => {
      const { id, online_id: onlineid, objekt_id } = row;
      const owner = { pfad: kindOf(row as never), id, onlineid, objekt_id, itemid: 0 };
      return { typ, owner, names: namesIn(row.bilderliste ?? '') };
    });
}
