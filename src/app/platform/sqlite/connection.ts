import type { RecordInsert, Records } from './records';
import type { ManyRows, ResultSet, Statement } from './statement';

/** The one open database. Its user sees to it that calls don't overlap. */
export interface Connection {
  query(statement: Statement): Promise<ResultSet<unknown>>;
  /** Runs statements that yield no rows, inside an open transaction. */
  run(list: readonly ManyRows[]): Promise<void>;
  /** Reads a JSON text without touching the database; the page gets a description alone. */
  readRecords(json: Blob): Promise<Records>;
  /** Inserts one list of such a text, inside an open transaction. */
  insertRecords(records: Records, insert: RecordInsert): Promise<void>;
  forgetRecords(records: Records): Promise<void>;
  begin(): Promise<void>;
  commit(): Promise<void>;
  rollback(): Promise<void>;
}

export interface OpenedConnection {
  connection: Connection;
  /** False where the data end with the page. */
  lasting: boolean;
}

/**
 * Opens the database. Calls `elsewhere` when another tab has it, then waits until that is closed. Fails
 * with a `SecurityError` where the user has forbidden the page to store anything.
 */
export type Opener = (elsewhere: () => void) => Promise<OpenedConnection>;
