import type { Db } from '../db/db.service';
import { among, qb, type Statement } from '../db/statements';
import type { SentKind } from './kinds';

/** Records as uploads name them, and activities. */
export type NotedKind = SentKind | 'akt' | 'schluessel' | 'bund';

/**
 * - `unclear`: it went up as a new one, or came back from a backup, and nobody knows whether the server has it
 * - `underway`: a component that was changed, while its installation goes up first and loses its mark
 * - `notLocked`: somebody else may have changed it on the server since it came from there
 * - `fetched …`: what an evaluation held when it came from the server, as a digest
 * - `server …`: what the server has of it, value by value (`records/server-notes.ts`)
 * - `posted …`: the same of what went up without a clear answer
 * - `labelled`: its code comes from a label, or is on one
 * - `opened`: the page of its kind shows it, also when the app has ended meanwhile
 * - `at …`: of a task, the element that it shows
 * - `issuing`, `returning`: of a key, that it was sent, and no clear answer came
 * - `sent …`: what an unclear one is known again by, as it went up
 * - `signed …`: the signature for this record and those after it (`upload-signature.service.ts`)
 *
 * No other one compiles, but nothing checks those in the text of a statement.
 */
export type Note =
  | 'unclear'
  | 'underway'
  | 'notLocked'
  | 'labelled'
  | 'opened'
  | 'issuing'
  | 'returning'
  | `at ${string}`
  | `fetched ${string}`
  | `server ${string}`
  | `posted ${string}`
  | `sent ${string}`
  | `signed ${string}`;

/*
 * Notes go with their records: into the work that a download keeps, into backups and back, under
 * another id and away with them. Write one in the transaction that stores what it guards.
 */

export function addNotes(note: Note, kind: NotedKind, ids: readonly number[]): Statement {
  return {
    sql: `INSERT INTO lokal_notes (kind, record_id, note)
      SELECT ?, value, ? FROM json_each(?) WHERE value NOT IN
        (SELECT record_id FROM lokal_notes WHERE kind = ? AND note = ?)`,
    parameters: [kind, note, JSON.stringify(ids), kind, note],
  };
}

/** All that is noted of an upload without a clear answer. */
export const OF_UNCLEAR = "(note = 'unclear' OR note LIKE 'sent %')";

/** What the server has of a record, or may have: it stays noted as long as the record is here. */
export const OF_SERVER = "(note LIKE 'server %' OR note LIKE 'posted %')";

export function removeUnclear(kind: NotedKind, ids: readonly number[]): Statement {
  return {
    sql: `DELETE FROM lokal_notes WHERE kind = ? AND ${OF_UNCLEAR}
      AND record_id IN (SELECT value FROM json_each(?))`,
    parameters: [kind, JSON.stringify(ids)],
  };
}

export function removeNotes(note: Note, kind: NotedKind, ids: readonly number[]) {
  return withoutNotes(kind, ids).where('note', '=', note);
}

/** For records that are deleted, or that the server has as they are here. */
export function withoutNotes(kind: NotedKind, ids: readonly number[]) {
  return qb.deleteFrom('lokal_notes').where('kind', '=', kind).where('record_id', 'in', among(ids));
}

/** The records of a kind that have the note, by their ids on the device. */
export async function noted(db: Db, note: Note, kind: NotedKind): Promise<ReadonlySet<number>> {
  const { rows } = await db.query(
    qb
      .selectFrom('lokal_notes')
      .select('record_id')
      .where('kind', '=', kind)
      .where('note', '=', note),
  );
  return new Set(rows.map(({ record_id }) => record_id));
}
