import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync, type SQLInputValue } from 'node:sqlite';

import { type Methods, Refusal, type System } from '../native';

interface Statement {
  readonly statement: string;
  readonly values: readonly unknown[];
}

interface Named {
  readonly database: string;
}

const FOLDERS = { android: 'databases', ios: 'Library/CapacitorDatabase' };

export function sqlite({ kind, folder }: System): Methods {
  const ios = kind === 'ios';
  /** Connections outlive the page; one that isn't open yet has no database. */
  const connections = new Map<string, DatabaseSync | undefined>();

  const opened = (name: string): DatabaseSync => {
    if (!connections.has(name)) throw new Refusal(`No available connection for database ${name}`);
    return connections.get(name) ?? fail(`Database ${name} not opened`);
  };

  /** What the bridge makes of numbers: iOS binds each as a real, Android whole ones as integers. */
  const bound = (values: readonly unknown[]): SQLInputValue[] =>
    values.map((value, i) => {
      if (typeof value === 'boolean') return Number(value);
      if (typeof value === 'number') return !ios && Number.isInteger(value) ? BigInt(value) : value;
      if (value !== null && typeof value !== 'string') fail(`Value ${i} is none that SQL knows`);
      return value as string | null;
    });

  const single = (db: DatabaseSync, sql: string) => db.prepare(`SELECT ${sql} AS n`).get()!['n'];

  const change = (name: string, set: readonly Statement[], transaction: boolean) => {
    const db = opened(name);
    const before = Number(single(db, 'total_changes()'));
    if (transaction) db.exec('BEGIN');
    try {
      for (const { statement, values } of set) db.prepare(statement).run(...bound(values));
      if (transaction) db.exec('COMMIT');
    } catch (error) {
      if (transaction) db.exec('ROLLBACK');
      throw error;
    }
    const changes = Number(single(db, 'total_changes()')) - before;
    // of the last insert at all, not of this statement
    return { changes: { changes, lastId: Number(single(db, 'last_insert_rowid()')), values: [] } };
  };

  return {
    checkConnectionsConsistency: () => {
      for (const db of connections.values()) db?.close();
      connections.clear();
      return { result: false };
    },
    createConnection: ({ database }: Named) => {
      if (connections.has(database)) fail(`Connection ${database} already exists`);
      connections.set(database, undefined);
    },
    open: ({ database }: Named) => {
      mkdirSync(join(folder, FOLDERS[kind]), { recursive: true });
      const db = new DatabaseSync(join(folder, FOLDERS[kind], `${database}SQLite.db`));
      // the phone's files end with the test
      db.exec('PRAGMA synchronous = OFF');
      connections.set(database, db);
    },
    query: ({ database, statement, values }: Named & Statement) => {
      const empty = values.indexOf(null) + 1;
      if (!ios && empty) fail(`in selectSQL cursor the bind value at index ${empty} is null`);
      const rows = opened(database)
        .prepare(statement)
        .all(...bound(values));
      if (!ios || !rows.length) return { values: rows };
      // iOS keeps no order of columns, so it puts their names before the rows
      const anyOrder = rows.map((row) => Object.fromEntries(Object.entries(row).reverse()));
      return { values: [{ ios_columns: Object.keys(rows[0]) }, ...anyOrder] };
    },
    run: ({
      database,
      transaction = true,
      ...one
    }: Named & Statement & { transaction?: boolean }) => change(database, [one], transaction),
    executeSet: ({
      database,
      set,
      transaction = true,
    }: Named & { set: readonly Statement[]; transaction?: boolean }) => {
      if (!set.length) fail('ExecuteSet: Must provide a non-empty set of SQL statements');
      return change(database, set, transaction);
    },
    beginTransaction: ({ database }: Named) => {
      opened(database).exec('BEGIN');
      return { changes: { changes: 0 } };
    },
    commitTransaction: ({ database }: Named) => {
      opened(database).exec('COMMIT');
      return { changes: { changes: 0 } };
    },
    rollbackTransaction: ({ database }: Named) => {
      const db = opened(database);
      // without a transaction Android does nothing, iOS refuses
      if (ios || db.isTransaction) db.exec('ROLLBACK');
      return { changes: { changes: 0 } };
    },
  };
}

function fail(message: string): never {
  throw new Refusal(message);
}
