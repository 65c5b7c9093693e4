import type { Db } from '../../db/db.service';
import { columnsOf, type NewRow, type TableName, TABLES } from '../../db/schema';
import { among, insertMany, type ManyRows, qb, type SqlValue } from '../../db/statements';
import { type KindInObject, strayValues, unchanged } from '../../elements/deletions';
import { PLACES } from '../../elements/kinds';
import { validateNumber } from '../../formats/text';
import { OWN } from '../../records/places';
import { noteHere } from '../../records/server-notes';

export type Entry = Readonly<Record<string, SqlValue>>;

/** What the server sends; a list without entries may be missing or null. */
type Lists<Name extends string> = Partial<Record<Name, readonly Entry[] | null>>;
export type PlacesReply = Lists<(typeof PLACES)[KindInObject]['downloadList']>;
export type ValuesReply = Lists<'spezr' | 'speza' | 'spezb'>;

/** Places, the list with their field values, and what the user reads meanwhile. */
const KINDS: readonly {
  readonly kind: KindInObject;
  readonly spez?: keyof ValuesReply;
  readonly name?: string;
}[] = [
  { kind: 'raeume', spez: 'spezr' },
  { kind: 'gebaeude', name: 'GENERAL.FM.buildings' },
  { kind: 'anlagen', spez: 'speza', name: 'ANLAGEN.units' },
  { kind: 'teile', spez: 'spezb', name: 'ANLAGEN.components' },
];

/**
 * Replaces buildings, rooms, installations and components of the objects, and their field values, by
 * what the server sent, and notes that it has them so. What it doesn't know yet stays. `tell` learns what
 * is being stored.
 */
export async function replacePlaces(
  tx: Db,
  objekteIds: readonly number[],
  reply: PlacesReply & ValuesReply,
  tell: (advance: number, name: string) => void,
): Promise<void> {
  // components first: they are found through their installations
  for (const { kind, spez } of KINDS.toReversed()) {
    const { table } = PLACES[kind];
    const gone = unchanged(kind, among(objekteIds), replacedBy(reply, kind));
    await tx.querybatch([
      qb.deleteFrom('lokal_notes').where('kind', '=', kind).where('record_id', 'in', gone),
      qb.deleteFrom(table as 'vrk_raumbuch').where('id', 'in', gone),
    ]);
    if (spez) await tx.query(strayValues(kind));
  }
  for (const [advance, { kind, spez, name }] of KINDS.entries()) {
    if (name) tell(advance, name);
    const { table, downloadList } = PLACES[kind];
    const unsent = await present(tx, kind, idsIn(reply[downloadList]));
    const entries = (reply[downloadList] ?? []).filter(({ id }) => !unsent.has(Number(id)));
    await tx.querybatch([insertMany(table, rowsOf(kind, entries))]);
    if (spez) await tx.querybatch([insertValues(kind, reply[spez], unsent)]);
    await noteHere(tx, kind, idsIn(entries));
  }
  // no call tells of the objects themselves
  await noteHere(tx, 'objekte', objekteIds);
}

/** Places of a kind as the server has them, with the values of their fields. */
export interface PlacesThere {
  readonly kind: KindInObject;
  readonly records: readonly Entry[];
  readonly values: readonly Entry[];
}

/** The same entries as the reply's, by kind. */
export function placesIn(reply: PlacesReply & ValuesReply): PlacesThere[] {
  return KINDS.map(({ kind, spez }) => ({
    kind,
    records: reply[PLACES[kind].downloadList] ?? [],
    values: ((spez && reply[spez]) ?? []).map(valueIn),
  }));
}

/** Each list has its own names for element and field. */
export const valueIn = (entry: Entry): Entry => ({
  id: entry['id'],
  target_id: entry['target_id'] ?? entry['raum_id'] ?? entry['teil_id'],
  spez_id: entry['spez_id'] ?? entry['spez'],
  value: entry['value'],
});

const idsIn = (entries?: readonly Entry[] | null) => (entries ?? []).map(({ id }) => Number(id));

/**
 * An installation can come from another object. Of the components that it has here, the reply lacks those that
 * others have moved away: they would go up with the object, and back to it.
 */
function replacedBy(reply: PlacesReply, kind: KindInObject) {
  const ids = among(idsIn(reply[PLACES[kind].downloadList]));
  if (kind !== 'teile') return ids;
  const installations = among<number | null>(idsIn(reply.anlagen));
  return qb
    .selectFrom('vrk_anlagen_teile')
    .select('id')
    .where((part) => part.or([part('id', 'in', ids), part('anlage_id', 'in', installations)]))
    .$asScalar();
}

async function present(tx: Db, kind: KindInObject, ids: readonly number[]): Promise<Set<number>> {
  const { rows } = await tx.query(
    qb
      .selectFrom(PLACES[kind].table as 'vrk_raumbuch')
      .select('id')
      .where('id', 'in', among(ids)),
  );
  return new Set(rows.map(({ id }) => id));
}

/** Columns that the server doesn't send keep their default. */
export function rowsOf(kind: KindInObject, entries: readonly Entry[]): NewRow<TableName>[] {
  const { table } = PLACES[kind];
  const types: Record<string, { sql: string }> = TABLES[table].columns;
  const columns = columnsOf(table)
    .filter(
      (name) =>
        !(OWN as readonly string[]).includes(name) && entries.some((entry) => name in entry),
    )
    .map((name) => ({ name, text: types[name].sql.startsWith('TEXT') }));
  return entries.map((entry) => {
    const values = columns.map(({ name, text }) => {
      const value = String(entry[name] ?? '');
      // numbers may come as texts, also as "1.234,50", unknown ones as empty texts
      return [name, text ? value : Number(entry[name]) || validateNumber(value) || 0];
    });
    return { ...Object.fromEntries(values), online_id: Number(entry['id']) };
  });
}

/** A value that was entered on the device may have taken the id of one of the server's. */
export function insertValues(
  kind: KindInObject,
  entries?: readonly Entry[] | null,
  unsent: ReadonlySet<number> = new Set(),
): ManyRows {
  const rows = (entries ?? [])
    .map(valueIn)
    .map(({ id, target_id, spez_id, value }) => [
      Number(id),
      Number(target_id),
      Number(spez_id),
      String(value ?? ''),
    ]);
  const table = PLACES[kind].values;
  return {
    sql: `INSERT INTO ${table} (id, online_id, target_id, spez_id, value)
      VALUES ((SELECT ?1 WHERE NOT EXISTS (SELECT 1 FROM ${table} WHERE id = ?1)), ?1, ?2, ?3, ?4)`,
    rows: rows.filter(([, target]) => !unsent.has(Number(target))),
  };
}
