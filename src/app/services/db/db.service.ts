import { inject, Injectable, InjectionToken, signal } from '@angular/core';
import type { Compilable } from 'kysely';

import type { Connection, Opener } from '../../platform/sqlite/connection';
import { openDatabase } from '../../platform/sqlite/open';
import type { RecordInsert, Records } from '../../platform/sqlite/records';
import { log } from '../log';
import { FullStorage } from './full-storage';
import { addNewColumns } from './new-columns';
import {
  columnTexts,
  createStatement,
  INDEXES,
  TABLE_NAMES,
  TABLES,
  type TableName,
  tablesOfReset,
} from './schema';
import type { BatchElement, ResultSet, Statement } from './statements';
import { atomically, parts, reported, statementOf } from './transaction';

export type { ResultSet } from './statements';

/** What data functions take as their first argument: the database itself or a transaction. */
export interface Db {
  query<Row>(statement: Compilable<Row> | Statement): Promise<ResultSet<Row>>;
  /**
   * Runs all elements in their order; when one fails, none of its part stays. A part has 25000
   * elements, where each row of `ManyRows` counts as one. True when the last part was a full one.
   */
  querybatch(list: readonly BatchElement[]): Promise<true | void>;
}

/** The database inside a transaction. */
export interface Tx extends Db {
  /** Inserts a list of the JSON text that `withRecords` has read. */
  insertRecords(records: Records, insert: RecordInsert): Promise<void>;
}

/** What only reads may run beside other reads; anything else, also `WITH …`, has its turn alone. */
const READS = /^\s*select\b/i;

export const DATABASE = new InjectionToken<Opener>('database', { factory: () => openDatabase });

/**
 * The one connection to the app's database. Calls run one after another, in the order asked, except
 * that reads don't wait for each other's answers: a busy page takes those late. When the storage is
 * full their failure says so, in words for the user.
 */
@Injectable({ providedIn: 'root' })
export class DbService implements Db {
  readonly #storage = inject(FullStorage);
  readonly #state = signal<'opening' | 'open' | 'elsewhere' | 'forbidden' | 'failed'>('opening');
  readonly #error = signal('');
  readonly #lasting = signal(true);
  /**
   * `elsewhere` while another tab has the database: calls wait until that is closed. `forbidden` where
   * the user doesn't let the page store anything.
   */
  readonly state = this.#state.asReadonly();
  /** Why the database could not be opened. */
  readonly error = this.#error.asReadonly();
  /** False where the data end with the page. */
  readonly lasting = this.#lasting.asReadonly();

  readonly #connection = this.#open(inject(DATABASE));
  /** The end of the last call that may have changed something: reads wait for it. */
  #changed: Promise<void> = this.#connection.then(nothing, nothing);
  /** The end of all calls: what may change something waits for it. */
  #idle = this.#changed;

  query<Row>(statement: Compilable<Row> | Statement): Promise<ResultSet<Row>> {
    const compiled = statementOf(statement);
    const run = (connection: Connection) =>
      reported(connection.query(compiled) as Promise<ResultSet<Row>>);
    return READS.test(compiled.sql) ? this.#read(run) : this.#next(run);
  }

  async querybatch(list: readonly BatchElement[]): Promise<true | void> {
    const { full, cut } = parts(list);
    if (cut.length) {
      await this.#next(async (connection) => {
        for (const [i, part] of cut.entries()) {
          await atomically(connection, () => reported(connection.run(part)));
          if (full || i < cut.length - 1) log(`Querybatch Vorgang wurde geteilt ${i + 1}`);
        }
      });
    }
    if (full) return true;
  }

  /**
   * Several statements and batches, all or nothing; after one has failed nothing of it stays, also
   * when the work caught the error. The work uses `tx` alone: a call to the service itself waits
   * for the end of the transaction, and the work would wait with it for ever.
   */
  transaction<T>(work: (tx: Tx) => Promise<T>): Promise<T> {
    return this.#next((connection) => atomically(connection, work));
  }

  /**
   * Reads a JSON text with many records beside the page, for a transaction to insert them. Works
   * inside a transaction too, because it doesn't touch the database.
   */
  async withRecords<T>(json: Blob, work: (records: Records) => Promise<T>): Promise<T> {
    const connection = await this.#connection;
    const records = await connection.readRecords(json);
    try {
      return await work(records);
    } finally {
      await connection.forgetRecords(records);
    }
  }

  /** Makes the whole schema; fails where it is already there. */
  async createDB(db: Db = this): Promise<true> {
    log('createDB wurde gestartet');
    await db.querybatch(TABLE_NAMES.map(creation));
    return true;
  }

  /**
   * Makes whatever is missing, so that a start after a cut-off reset or an update is whole again. True
   * when all tables that downloads make anew were there as this version of the app has them.
   */
  async createMissing(): Promise<boolean> {
    const there = await this.transaction(async (tx) => {
      const { rows } = await tx.query<{ name: string; sql: string }>({
        sql: "SELECT name, sql FROM sqlite_master WHERE type = 'table'",
        parameters: [],
      });
      const there = new Map(rows.map(({ name, sql }) => [name, sql]));
      await tx.querybatch(TABLE_NAMES.filter((name) => !there.has(name)).map(creation));
      return there;
    });
    // SQLite keeps the text from the name on
    const fits = (name: TableName) => there.get(name)?.endsWith(`${name} (${columnTexts(name)})`);
    const others = TABLE_NAMES.filter((name) => !fits(name));
    await addNewColumns(
      this,
      others.filter((name) => there.has(name)),
    );
    await this.createIndexes();
    return others.every((name) => TABLES[name].level === 0 || TABLES[name].level === 3);
  }

  /**
   * Makes those that are missing; tables that are filled first take less time. Never fails: without
   * them the app only works slower, also where the storage has no room for them.
   */
  async createIndexes(): Promise<void> {
    try {
      const { rows } = await this.query<{ name: string }>({
        sql: "SELECT name FROM sqlite_master WHERE type = 'index'",
        parameters: [],
      });
      const there = new Set(rows.map(({ name }) => name));
      const missing = INDEXES.filter(({ name }) => !there.has(name));
      if (missing.length)
        await this.querybatch(missing.map(({ sql }) => ({ sql, parameters: [] })));
    } catch (error) {
      log('createIndexes', error);
    }
  }

  /** Drops what the account's download brings; with `deleteall` all the account's work. */
  async resetDB(deleteall: boolean, db: Db = this): Promise<true> {
    await db.querybatch(tablesOfReset(deleteall ? 2 : 1).map(removal));
    return true;
  }

  /** Drops the user too. */
  async resetDBtotal(db: Db = this): Promise<true> {
    await db.querybatch(tablesOfReset(3).map(removal));
    return true;
  }

  /**
   * Takes what was deleted out of the files too: SQLite leaves it there until it needs the place. Only
   * for whole accounts, because on a full storage the old place of the journal is all that changes
   * have. Never fails, since the data are gone for the app.
   */
  async purge(): Promise<void> {
    try {
      for (const sql of PURGE) await this.query({ sql, parameters: [] });
    } catch (error) {
      log('purge', error);
    }
  }

  async #open(open: Opener): Promise<Connection> {
    try {
      const { connection, lasting } = await open(() => this.#state.set('elsewhere'));
      this.#state.set('open');
      this.#lasting.set(lasting);
      return connection;
    } catch (error) {
      console.error('Unable to open database', error);
      const told = this.#storage.explain(error) as Error;
      this.#error.set(told.message);
      this.#state.set(told.name === 'SecurityError' ? 'forbidden' : 'failed');
      throw told;
    }
  }

  #next<T>(job: (connection: Connection) => Promise<T>): Promise<T> {
    const done = this.#idle.then(async () => job(await this.#connection));
    this.#changed = this.#idle = done.then(nothing, nothing);
    return this.#storage.told(done);
  }

  #read<T>(job: (connection: Connection) => Promise<T>): Promise<T> {
    const done = this.#changed.then(async () => job(await this.#connection));
    const others = this.#idle;
    this.#idle = done.then(nothing, nothing).then(() => others);
    return this.#storage.told(done);
  }
}

/** The journal is emptied with the end of the VACUUM, which wrote the database anew. */
const PURGE = ['PRAGMA journal_size_limit = 0', 'VACUUM', 'PRAGMA journal_size_limit = -1'];

const nothing = (): void => undefined;

const creation = (name: TableName): Statement => ({ sql: createStatement(name), parameters: [] });
const removal = (name: TableName): Statement => ({
  sql: `DROP TABLE IF EXISTS ${name}`,
  parameters: [],
});
