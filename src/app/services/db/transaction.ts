import type { Compilable } from 'kysely';

import type { Connection } from '../../platform/sqlite/connection';
import type { RecordInsert, Records } from '../../platform/sqlite/records';
import type { Tx } from './db.service';
import type { BatchElement, ManyRows, ResultSet, Statement } from './statements';

const PART = 25000;

/** Runs the work between a begin and a commit. When anything in it fails, nothing of it stays. */
export async function atomically<T>(
  connection: Connection,
  work: (tx: Tx) => Promise<T>,
): Promise<T> {
  await connection.begin();
  const tx = new Transaction(connection);
  try {
    const result = await work(tx);
    await tx.end();
    await connection.commit();
    return result;
  } catch (error) {
    await tx.end().catch(() => undefined);
    await connection
      .rollback()
      .catch((second: unknown) => console.error('Unable to roll back', second));
    throw error;
  }
}

class Transaction implements Tx {
  readonly #connection: Connection;
  /** Never caught: a call after a failed one fails with the same error, and so does the end. */
  #last: Promise<unknown> = Promise.resolve();
  #ended = false;

  constructor(connection: Connection) {
    this.#connection = connection;
  }

  query<Row>(statement: Compilable<Row> | Statement): Promise<ResultSet<Row>> {
    const compiled = statementOf(statement);
    return this.#next(() => this.#connection.query(compiled) as Promise<ResultSet<Row>>);
  }

  async querybatch(list: readonly BatchElement[]): Promise<true | void> {
    const { full, cut } = parts(list);
    await this.#next(async () => {
      for (const part of cut) await this.#connection.run(part);
    });
    if (full) return true;
  }

  insertRecords(records: Records, insert: RecordInsert): Promise<void> {
    return this.#next(() => this.#connection.insertRecords(records, insert));
  }

  /** Waits for calls that the work didn't wait for itself. */
  async end(): Promise<void> {
    this.#ended = true;
    await this.#last;
  }

  #next<T>(job: () => Promise<T>): Promise<T> {
    if (this.#ended) return Promise.reject(new Error('The transaction has already ended'));
    const done = this.#last.then(() => reported(job()));
    this.#last = done;
    return done;
  }
}

/** Tells developers of a failed statement; what the user sees is up to the caller. */
export async function reported<T>(call: Promise<T>): Promise<T> {
  try {
    return await call;
  } catch (error) {
    console.error('Unable to execute sql', error);
    throw error;
  }
}

export function statementOf(given: Compilable<unknown> | Statement): Statement {
  const { sql, parameters } = 'compile' in given ? given.compile() : given;
  return { sql, parameters };
}

/** A batch cut into its parts. `full` when no row is left over, as in an empty list. */
export function parts(list: readonly BatchElement[]): { full: boolean; cut: ManyRows[][] } {
  const cut: { sql: string; rows: ManyRows['rows'][number][] }[][] = [];
  let room = 0;
  for (const element of list) {
    const { sql, rows } = 'rows' in element ? element : oneRow(element);
    for (let at = 0; at < rows.length;) {
      if (!room) {
        cut.push([]);
        room = PART;
      }
      const part = cut[cut.length - 1];
      const some = rows.slice(at, at + room);
      // Neighbours with the same text are prepared and sent once.
      const last = part[part.length - 1];
      if (last?.sql === sql) for (const row of some) last.rows.push(row);
      else part.push({ sql, rows: some });
      at += some.length;
      room -= some.length;
    }
  }
  return { full: !room, cut };
}

function oneRow(element: Compilable<unknown> | Statement): ManyRows {
  const { sql, parameters } = statementOf(element);
  return { sql, rows: [parameters as ManyRows['rows'][number]] };
}
