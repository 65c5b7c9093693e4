import type { Database, PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm';

import type { ManyRows, ResultSet, Statement } from './statement';

/** Rows as lists of values, in the order of the columns. */
export interface RawResult extends Omit<ResultSet<unknown>, 'rows'> {
  readonly columns: readonly string[];
  readonly rows: readonly (readonly unknown[])[];
}

export function withNames({ columns, rows, insertId, changes }: RawResult): ResultSet<unknown> {
  return {
    rows: rows.map((values) => {
      const row: Record<string, unknown> = {};
      for (let i = 0; i < columns.length; i++) row[columns[i]] = values[i];
      return row;
    }),
    insertId,
    changes,
  };
}

const KEPT_STATEMENTS = 100;
const ROW = 100;
const DONE = 101;
const INTEGER = 1;
const FLOAT = 2;
const NULL = 5;

const encoder = new TextEncoder();
const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

/**
 * SQLite with its statements kept prepared. Values go through the exported C functions: the
 * package's own `bind` and `get` take several times as long as SQLite itself.
 */
export class Engine {
  readonly sqlite3: Sqlite3Static;
  readonly db: Database;
  readonly #statements = new Map<string, PreparedStatement>();
  #texts = 0;
  #textsSize = 0;

  constructor(sqlite3: Sqlite3Static, db: Database) {
    this.sqlite3 = sqlite3;
    this.db = db;
  }

  query({ sql, parameters }: Statement): RawResult {
    const { capi, wasm } = this.sqlite3;
    const db = this.db.pointer!;
    const before = Number(capi.sqlite3_total_changes64(db));
    capi.sqlite3_set_last_insert_rowid(db, 0n);
    return this.#use(sql, (statement, pointer) => {
      this.#bind(pointer, parameters);
      const columns = statement.columnCount ? statement.getColumnNames() : [];
      const rows: unknown[][] = [];
      while (this.#step(pointer)) {
        rows.push(columns.map((_, i) => this.#read(wasm.exports, pointer, i)));
      }
      return {
        columns,
        rows,
        insertId: Number(capi.sqlite3_last_insert_rowid(db)),
        changes: Number(capi.sqlite3_total_changes64(db)) - before,
      };
    });
  }

  run(list: readonly ManyRows[]): void {
    // SQLite gives a transaction up by itself when the disk is full: what follows must not stay.
    if (this.#idle()) throw new Error('No transaction is open');
    const { exports } = this.sqlite3.wasm;
    for (const { sql, rows } of list) {
      this.#use(sql, (_, pointer) => {
        for (const row of rows) {
          this.#bind(pointer, row);
          while (this.#step(pointer));
          exports.sqlite3_reset(pointer);
        }
      });
    }
  }

  begin(): void {
    this.db.exec('BEGIN IMMEDIATE');
  }

  commit(): void {
    this.db.exec('COMMIT');
  }

  rollback(): void {
    if (!this.#idle()) this.db.exec('ROLLBACK');
  }

  #idle(): boolean {
    return this.sqlite3.capi.sqlite3_get_autocommit(this.db.pointer!) !== 0;
  }

  #use<T>(sql: string, work: (statement: PreparedStatement, pointer: number) => T): T {
    const { exports } = this.sqlite3.wasm;
    const statement = this.#prepare(sql);
    const pointer = statement.pointer as number;
    try {
      return work(statement, pointer);
    } finally {
      exports.sqlite3_reset(pointer);
      exports.sqlite3_clear_bindings(pointer);
    }
  }

  #prepare(sql: string): PreparedStatement {
    let statement = this.#statements.get(sql);
    if (statement) {
      this.#statements.delete(sql);
    } else {
      statement = this.db.prepare(sql);
      for (const [oldest, unused] of this.#statements) {
        if (this.#statements.size < KEPT_STATEMENTS) break;
        this.#statements.delete(oldest);
        unused.finalize();
      }
    }
    this.#statements.set(sql, statement);
    return statement;
  }

  #bind(pointer: number, values: readonly unknown[]): void {
    const { exports } = this.sqlite3.wasm;
    const expected = exports.sqlite3_bind_parameter_count(pointer);
    if (values.length !== expected) {
      throw new Error(`The statement takes ${expected} values, not ${values.length}`);
    }
    let text = this.#reserveTexts(values);
    const heap = this.sqlite3.wasm.heap8u();
    for (let i = 0; i < values.length; i++) {
      const value = values[i] ?? null;
      if (typeof value === 'string') {
        const { written } = encoder.encodeInto(value, heap.subarray(text));
        exports.sqlite3_bind_text(pointer, i + 1, text, written, 0);
        text += written;
      } else if (typeof value === 'number' || typeof value === 'boolean') {
        const number = Number(value);
        if (number === (number | 0)) exports.sqlite3_bind_int(pointer, i + 1, number);
        else if (Number.isSafeInteger(number))
          exports.sqlite3_bind_int64(pointer, i + 1, BigInt(number));
        else exports.sqlite3_bind_double(pointer, i + 1, number);
      } else if (value === null) {
        exports.sqlite3_bind_null(pointer, i + 1);
      } else {
        throw new Error(`Value ${i + 1} is neither a text nor a number`);
      }
    }
  }

  /** Room for the texts of one row; SQLite reads them there until the row is done. */
  #reserveTexts(values: readonly unknown[]): number {
    let size = 1;
    for (const value of values) if (typeof value === 'string') size += value.length * 3;
    if (size > this.#textsSize) {
      this.#texts = this.sqlite3.wasm.realloc(this.#texts, size * 2);
      this.#textsSize = size * 2;
    }
    return this.#texts;
  }

  #step(pointer: number): boolean {
    const code = this.sqlite3.wasm.exports.sqlite3_step(pointer);
    if (code !== ROW && code !== DONE) {
      throw new Error(this.sqlite3.capi.sqlite3_errmsg(this.db.pointer!));
    }
    return code === ROW;
  }

  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- the package's own type
  #read(exports: any, pointer: number, column: number): unknown {
    const type = exports.sqlite3_column_type(pointer, column);
    if (type === NULL) return null;
    if (type === INTEGER || type === FLOAT) return exports.sqlite3_column_double(pointer, column);
    const text = exports.sqlite3_column_text(pointer, column);
    const size = exports.sqlite3_column_bytes(pointer, column);
    return size ? decoder.decode(this.sqlite3.wasm.heap8u().subarray(text, text + size)) : '';
  }
}
