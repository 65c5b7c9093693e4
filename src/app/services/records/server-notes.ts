import type { Db } from '../db/db.service';
import { among, insertMany, qb } from '../db/statements';
import {
  type Entered,
  enteredHere,
  enteredIn,
  isOwnField,
  type Reply,
  type SourceKind,
} from './entered-values';

/*
 * What the server has of a record is noted with it, value by value. So an upload sends only what was
 * changed here, and takes the place of nothing that somebody else, or the user's second device, has
 * entered since.
 */

/** The server has it: it came from there, or a reply has named it. */
const SERVER = 'server ';
/** The server may have it: it went up, and no clear answer came. */
const POSTED = 'posted ';

/**
 * For the transaction that stores them. `ids` has by server id the one that each has here, `reply` the
 * lists as they came.
 */
export function noteServer(
  tx: Db,
  kind: SourceKind,
  reply: Reply,
  ids: ReadonlyMap<number, number>,
): Promise<void> {
  const there = enteredIn(kind, 'there', reply);
  return note(tx, kind, new Map(Array.from(ids, ([online_id, id]) => [id, there(online_id)])));
}

/** The server has these as they stand here now. For the transaction that makes them so. */
export async function noteHere(tx: Db, kind: SourceKind, ids: readonly number[]): Promise<void> {
  const here = await enteredHere(tx, kind, ids);
  await note(tx, kind, new Map(ids.map((id) => [id, here(id)])));
}

/** Selects from a table of field values those that the server has as well, as far as that is noted. */
export const asNoted = (kind: SourceKind, table: string): string => `SELECT V.rowid
  FROM ${table} AS V JOIN lokal_notes ON record_id = target_id
  WHERE kind = '${kind}' AND (note LIKE '${SERVER}{%' OR note LIKE '${POSTED}{%')
  GROUP BY V.rowid
  HAVING max(value <> coalesce(substr(note, ${SERVER.length + 1}) ->> ('value ' || spez_id), '')) = 0`;

/**
 * For a download that leaves records as they are here, and brings what the server has beside them: `before` is
 * what they held. That the others stand here as the server has them is noted, too.
 */
export async function noteBrought(
  tx: Db,
  kind: SourceKind,
  ids: readonly number[],
  before: ReadonlyMap<number, Entered>,
): Promise<void> {
  const stayed = ids.filter((id) => before.has(id));
  const [noted, here] = [await textsOf(tx, kind, stayed), await enteredHere(tx, kind, stayed)];
  const notes = stayed.flatMap((record_id) => {
    const [old, now] = [before.get(record_id)!, here(record_id)];
    const brought = Object.keys({ ...old, ...now }).filter((field) => now[field] !== old[field]);
    const texts = brought.length ? (noted.get(record_id) ?? []) : [];
    return texts.map((text) => {
      const values = brought.map((field) => [field, now[field] ?? '']);
      const entered = { ...stateOf(text), ...Object.fromEntries(values) };
      const of = text.startsWith(SERVER) ? SERVER : POSTED;
      return { kind, record_id, note: `${of}${textOf(entered)}` as const };
    });
  });
  const renewed = notes.map(({ record_id }) => record_id);
  await tx.querybatch([notesOf(kind, renewed), insertMany('lokal_notes', notes)]);
  await noteHere(
    tx,
    kind,
    ids.filter((id) => !before.has(id)),
  );
}

/**
 * Call it when records leave, and all places have the server's ids: at the next try it may have them,
 * though no answer says so. Of one that it knew before, and that nothing is noted of, that alone would
 * tell nothing.
 */
export async function noteSent(
  db: Db,
  kind: SourceKind,
  rows: readonly { readonly id: number; readonly online_id: number | null }[],
): Promise<void> {
  const ids = rows.map(({ id }) => id);
  const noted = await textsOf(db, kind, ids);
  const sent = rows.filter(({ id, online_id }) => !online_id || noted.has(id));
  const here = await enteredHere(
    db,
    kind,
    sent.map(({ id }) => id),
  );
  const notes = sent
    .map(({ id }) => ({ kind, record_id: id, note: `${POSTED}${textOf(here(id))}` as const }))
    // one that is noted as the server's stays known as unchanged here
    .filter(
      ({ record_id, note }) =>
        !noted.get(record_id)?.some((old) => old.endsWith(note.slice(POSTED.length))),
    );
  await db.querybatch([insertMany('lokal_notes', notes)]);
}

/**
 * On a full storage no other note finds room. What was noted stays, but the server may have something else from
 * now on.
 */
export async function noteSentInPlace(
  db: Db,
  kind: SourceKind,
  ids: readonly number[],
): Promise<void> {
  await db.query({
    sql: `UPDATE lokal_notes SET note = '${POSTED}' || substr(note, ${SERVER.length + 1})
      WHERE kind = ? AND note LIKE '${SERVER}%' AND record_id IN (SELECT value FROM json_each(?))`,
    parameters: [kind, JSON.stringify(ids)],
  });
}

/** Those of the records that differ from what the server has, or of which that isn't noted. */
export async function changedHere(
  db: Db,
  kind: SourceKind,
  ids: readonly number[],
): Promise<ReadonlySet<number>> {
  const [noted, here] = await Promise.all([textsOf(db, kind, ids), enteredHere(db, kind, ids)]);
  // where an answer is missing the server can have something in between
  const isSame = (id: number) =>
    noted.get(id)?.every((text) => daysIn(text) === daysIn(`${SERVER}${textOf(here(id))}`));
  return new Set(ids.filter((id) => !isSame(id)));
}

/** Those of the records whose user-defined fields weren't changed here, as far as it is noted what they held. */
export async function fieldsAsNoted(
  db: Db,
  kind: SourceKind,
  ids: readonly number[],
): Promise<number[]> {
  const [noted, here] = [await textsOf(db, kind, ids), await enteredHere(db, kind, ids)];
  const fieldsOf = (entered: Entered) => {
    const fields = Object.entries(entered).filter(([field]) => !isOwnField(field));
    return textOf(Object.fromEntries(fields));
  };
  return ids.filter((id) => {
    const texts = noted.get(id) ?? [];
    const now = fieldsOf(here(id));
    // what went up as new and without an answer, the server may have taken in part
    const isKnown = texts.some((text) => text.startsWith(SERVER));
    return isKnown && texts.every((text) => fieldsOf(stateOf(text)) === now);
  });
}

/**
 * By record all that the server can have of it, as far as this device knows. Nothing of those that older
 * versions have brought here.
 */
export async function knownOf(
  db: Db,
  kind: SourceKind,
  ids: readonly number[],
): Promise<ReadonlyMap<number, readonly Entered[]>> {
  const noted = await textsOf(db, kind, ids);
  return new Map(Array.from(noted, ([id, texts]) => [id, texts.map(stateOf)]));
}

/** The same of those that it surely has, not only may have. */
export async function surelyKnownOf(
  db: Db,
  kind: SourceKind,
  ids: readonly number[],
): Promise<ReadonlyMap<number, readonly Entered[]>> {
  const noted = [...(await textsOf(db, kind, ids))];
  const sure = noted.filter(([, texts]) => texts.some((text) => text.startsWith(SERVER)));
  return new Map(sure.map(([id, texts]) => [id, texts.map(stateOf)]));
}

async function note(tx: Db, kind: SourceKind, states: ReadonlyMap<number, Entered>): Promise<void> {
  const notes = Array.from(states, ([record_id, entered]) => ({
    kind,
    record_id,
    note: `${SERVER}${textOf(entered)}` as const,
  }));
  await tx.querybatch([notesOf(kind, [...states.keys()]), insertMany('lokal_notes', notes)]);
}

/** Deletes them. */
function notesOf(kind: SourceKind, ids: readonly number[]) {
  return qb
    .deleteFrom('lokal_notes')
    .where('kind', '=', kind)
    .where('record_id', 'in', among(ids))
    .where((row) => row.or([row('note', 'like', `${SERVER}%`), row('note', 'like', `${POSTED}%`)]));
}

/** The notes themselves. Older versions have noted digests, which nothing can be read from. */
async function textsOf(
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
      .where((row) =>
        row.or([row('note', 'like', `${SERVER}{%`), row('note', 'like', `${POSTED}{%`)]),
      ),
  );
  const notes = new Map<number, string[]>();
  for (const { record_id, note } of rows)
    notes.set(record_id, [...(notes.get(record_id) ?? []), note]);
  return notes;
}

/** Some forms write a day with a time that nobody has entered. */
const daysIn = (text: string) => text.replace(/(:"\d{4}-\d\d-\d\d) 00:00:00"/g, '$1"');

const stateOf = (text: string) => JSON.parse(text.slice(SERVER.length)) as Entered;

/** The same text for the same values. */
function textOf(entered: Entered): string {
  const filled = Object.entries(entered).filter(([, value]) => value);
  return JSON.stringify(Object.fromEntries(filled.sort(([a], [b]) => (a < b ? -1 : 1))));
}
