import type { Db } from '../../db/db.service';
import type { ManyRows } from '../../db/statements';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import type { IdPair } from '../upload/id-pairs';

/*
 * The server has an evaluation before it has what was found in it. Should the upload break in between,
 * the row stays and remembers the server's id as a negative `online_id`: nothing else would go with the
 * row, with every reset and into every backup.
 */

/** SQL for the id by which the server knows an evaluation. One that came from there has it as its `key`. */
export const knownId = (key: string): string => `iif(online_id < 0, -online_id, ${key})`;

/**
 * The ids of evaluations that the server has, while some of what was found in them still waits for the
 * next upload. They stay in their list, but can't be opened or deleted: an answer given now would
 * never go up.
 */
export async function sentChecks(db: Db, record: CheckRecord): Promise<ReadonlySet<number>> {
  const { table, key } = CHECKS[record];
  const sql = `SELECT ${key} AS id FROM ${table} WHERE online_id < 0`;
  const { rows } = await db.query<{ id: number }>({ sql, parameters: [] });
  return new Set(rows.map(({ id }) => id));
}

/** Those among the evaluations, with the ids that the server has given them. */
export async function sentPairs(
  db: Db,
  record: CheckRecord,
  ids: readonly number[],
): Promise<IdPair[]> {
  const { table, key } = CHECKS[record];
  const { rows } = await db.query<IdPair>({
    sql: `SELECT ${key} AS altID, -online_id AS neuID FROM ${table}
      WHERE online_id < 0 AND ${key} IN (SELECT value FROM json_each(?))`,
    parameters: [JSON.stringify(ids)],
  });
  return rows;
}

/** Those of the evaluations that the server hasn't got yet. */
export async function unsentChecks(
  db: Db,
  record: CheckRecord,
  ids: readonly number[],
): Promise<number[]> {
  const { table, key } = CHECKS[record];
  const { rows } = await db.query<{ id: number }>({
    sql: `SELECT ${key} AS id FROM ${table}
      WHERE coalesce(online_id, 0) >= 0 AND ${key} IN (SELECT value FROM json_each(?))`,
    parameters: [JSON.stringify(ids)],
  });
  return rows.map(({ id }) => id);
}

/** The ids by which photos name the evaluations: those of what went up earlier have followed. */
export async function photoOwners(
  db: Db,
  record: CheckRecord,
  ids: readonly number[],
): Promise<number[]> {
  const sent = await sentPairs(db, record, ids);
  return [...ids, ...sent.map(({ neuID }) => neuID)];
}

/** For the transaction that takes the server's reply. */
export function markSent(record: CheckRecord, pairs: readonly IdPair[]): ManyRows {
  const { table, key } = CHECKS[record];
  return {
    sql: `UPDATE ${table} SET online_id = ? WHERE ${key} = ?`,
    rows: pairs.map(({ altID, neuID }) => [-neuID, altID]),
  };
}
