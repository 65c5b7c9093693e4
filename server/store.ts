import { mkdirSync, renameSync } from 'node:fs';
import { dirname } from 'node:path';
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite';

import {
  TABLE_NAMES,
  createStatement,
  type NewRow,
  type Row,
  type RowUpdate,
  type TableName,
} from '../src/app/services/db/schema.ts';

/** What only a server has: sign-ins, locks, received files and signatures, what was written about tickets, keys, the numbers of faults. */
const SERVER_TABLES = [
  'CREATE TABLE server_sign_ins (token_hash TEXT PRIMARY KEY, user_id INTEGER NOT NULL)',
  'CREATE TABLE server_locks (kind TEXT, record_id INTEGER, user_id INTEGER NOT NULL, PRIMARY KEY (kind, record_id))',
  'CREATE TABLE server_photos (id INTEGER PRIMARY KEY, kette TEXT NOT NULL, name TEXT NOT NULL, content BLOB NOT NULL, user_id INTEGER NOT NULL)',
  'CREATE TABLE server_backups (id INTEGER PRIMARY KEY, name TEXT NOT NULL, received TEXT NOT NULL, content BLOB NOT NULL, user_id INTEGER NOT NULL)',
  'CREATE TABLE server_history (id INTEGER PRIMARY KEY, ticket_id INTEGER NOT NULL, user_id INTEGER NOT NULL, text TEXT NOT NULL, time TEXT NOT NULL)',
  'CREATE TABLE server_signatures (kind TEXT, ids TEXT, image TEXT NOT NULL, user_id INTEGER NOT NULL, PRIMARY KEY (kind, ids))',
  'CREATE TABLE server_closures (id INTEGER PRIMARY KEY, objekt_id INTEGER NOT NULL, text TEXT NOT NULL, besch TEXT NOT NULL)',
  // bundles are keys too; `blocked` ones are blocked as a whole, `reserved` names the one who may have them
  `CREATE TABLE server_keys (id INTEGER PRIMARY KEY, kind TEXT NOT NULL, objekt_id INTEGER NOT NULL, closure_id INTEGER NOT NULL,
    bezeichnung TEXT NOT NULL, barcode TEXT NOT NULL, blocked INTEGER NOT NULL, reserved TEXT NOT NULL)`,
  // where the pieces of a key are
  'CREATE TABLE server_key_pieces (id INTEGER PRIMARY KEY, key_id INTEGER NOT NULL, status INTEGER NOT NULL, count INTEGER NOT NULL, holder TEXT NOT NULL)',
  'CREATE TABLE server_key_moves (id INTEGER PRIMARY KEY, call TEXT NOT NULL, form TEXT NOT NULL, user_id INTEGER NOT NULL)',
  'CREATE TABLE server_outsiders (id INTEGER PRIMARY KEY, nutzername TEXT NOT NULL, name TEXT NOT NULL, vorname TEXT NOT NULL, email TEXT NOT NULL)',
  // whoever can have keys
  `CREATE VIEW server_holders AS
    SELECT 'i_' || id AS id, concat_ws(', ', name, vorname) AS name FROM vrk_user
    UNION ALL SELECT 'x_' || id, concat_ws(', ', name, vorname) FROM server_outsiders`,
  // whatever a task can ask about
  `CREATE VIEW server_elements AS
    SELECT 'raum' AS typ, id, bezeichnung AS name, barcode, objekt_id, gebaeude AS geb_id, geschoss AS ref, tech_id FROM vrk_raumbuch
    UNION ALL SELECT 'anlage', id, name, barcode, objekt_id, geb_id, 0, tech_id FROM vrk_anlagen
    UNION ALL SELECT 'teil', T.id, T.bezeichnung, T.barcode, A.objekt_id, A.geb_id, A.id, T.tech_id
      FROM vrk_anlagen_teile T JOIN vrk_anlagen A ON A.id = T.anlage_id
    UNION ALL SELECT 'equipment', id, bezeichnung, barcode, objekt_id, 0, 0, 0 FROM vrk_equipment
    UNION ALL SELECT 'objekt', id, kurzname, '', id, 0, 0, 0 FROM vrk_objekte`,
  `CREATE TRIGGER fault_number AFTER INSERT ON vrk_stoerung BEGIN
    UPDATE vrk_stoerung SET nr = 2600 + NEW.id WHERE id = NEW.id; END`,
  ...['raum', 'geb', 'objekte', 'anlagen', 'bauteile'].map(
    (kind) => `CREATE INDEX ${kind}_field ON vrk_spezifikation_value_${kind} (target_id, spez_id)`,
  ),
];

type Value = string | number | bigint | null | Uint8Array;
type Values = Readonly<Record<string, unknown>>;

/** How a new data file gets its content. */
export interface Content {
  /** Tells files of another version of this server; such a file is set aside and made anew. */
  readonly edition: number;
  fill(store: Store): void;
}

/** The account's data, in the tables that the app knows too. */
export class Store {
  readonly #db: DatabaseSync;
  readonly #inserts = new Map<string, StatementSync>();

  constructor(file: string, content: Content) {
    if (file !== ':memory:') mkdirSync(dirname(file), { recursive: true });
    let db = new DatabaseSync(file);
    if (editionOf(db) !== content.edition && !isEmpty(db)) {
      db.close();
      renameSync(file, `${file}.old`);
      db = new DatabaseSync(file);
    }
    this.#db = db;
    if (!isEmpty(db)) return;
    this.transaction(() => {
      for (const name of TABLE_NAMES) db.exec(createStatement(name));
      for (const statement of SERVER_TABLES) db.exec(statement);
      content.fill(this);
      db.exec(`PRAGMA user_version = ${Math.trunc(content.edition)}`);
    });
  }

  all<T = Record<string, Value>>(sql: string, ...values: unknown[]): T[] {
    return this.#db.prepare(sql).all(...values.map(bound)) as T[];
  }

  first<T = Record<string, Value>>(sql: string, ...values: unknown[]): T | undefined {
    return this.#db.prepare(sql).get(...values.map(bound)) as T | undefined;
  }

  /** Answers how many rows it changed. */
  run(sql: string, ...values: unknown[]): number {
    return Number(this.#db.prepare(sql).run(...values.map(bound)).changes);
  }

  rows<T extends TableName>(table: T): Row<T>[] {
    return this.all<Row<T>>(`SELECT * FROM ${table}`).map((row) => ({ ...row }));
  }

  /** Answers the key that the row got. */
  insert<T extends TableName>(table: T, row: NewRow<T>): number {
    const columns = Object.keys(row);
    const sql = `INSERT INTO ${table} (${columns.map(quoted).join()}) VALUES (${columns.map(() => '?').join()})`;
    let statement = this.#inserts.get(sql);
    if (!statement) this.#inserts.set(sql, (statement = this.#db.prepare(sql)));
    return Number(statement.run(...Object.values(row as Values).map(bound)).lastInsertRowid);
  }

  insertAll<T extends TableName>(table: T, rows: Iterable<NewRow<T>>): void {
    for (const row of rows) this.insert(table, row);
  }

  /** Answers whether there is such a row. */
  update<T extends TableName>(table: T, id: number, row: RowUpdate<T>, key = 'id'): boolean {
    const columns = Object.keys(row);
    const sql = `UPDATE ${table} SET ${columns.map((name) => `${quoted(name)} = ?`).join()} WHERE ${quoted(key)} = ?`;
    return this.run(sql, ...Object.values(row as Values), id) > 0;
  }

  transaction<T>(work: () => T): T {
    this.#db.exec('BEGIN');
    try {
      const result = work();
      this.#db.exec('COMMIT');
      return result;
    } catch (error) {
      this.#db.exec('ROLLBACK');
      throw error;
    }
  }

  close(): void {
    this.#db.close();
  }
}

const editionOf = (db: DatabaseSync) => db.prepare('PRAGMA user_version').get()?.['user_version'];

const isEmpty = (db: DatabaseSync) => !db.prepare('SELECT 1 FROM sqlite_master').get();

/** Column names reach a statement only quoted; those of uploads are checked against the table before. */
const quoted = (name: string) => `"${name.replaceAll('"', '""')}"`;

/** A whole number goes in as one: a plain number would become "5.0" in a text column. */
function bound(value: unknown): SQLInputValue {
  if (typeof value === 'number') return Number.isSafeInteger(value) ? BigInt(value) : value;
  if (value === null || typeof value === 'string' || typeof value === 'bigint') return value;
  if (value instanceof Uint8Array) return value;
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (value === undefined) return null;
  return JSON.stringify(value);
}
