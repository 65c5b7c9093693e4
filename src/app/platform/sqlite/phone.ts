import { CapacitorSQLite, type CapacitorSQLitePlugin } from '@capacitor-community/sqlite';
import { Capacitor } from '@capacitor/core';

import type { Connection, Opener } from './connection';
import type { RecordOperations } from './records.worker';
import { caller, type WorkerCall } from './serve';
import type { ManyRows, SqlValue, Statement } from './statement';

const database = 'dbTarvo';
/** Statements in one call: each goes over the bridge as JSON. */
const CALL = 500;
/** Values in one INSERT of many rows. */
const VALUES = 900;
/** Rows that the page takes from the worker at a time. */
const ROWS = 2000;

export const openPhone: Opener = async () => {
  // The native side outlives a reload of the page and would refuse a second connection.
  await CapacitorSQLite.checkConnectionsConsistency({ dbNames: [], openModes: [] });
  await CapacitorSQLite.createConnection({
    database,
    version: 1,
    encrypted: false,
    mode: 'no-encryption',
    readonly: false,
  });
  await CapacitorSQLite.open({ database, readonly: false });
  const worker = new Worker(new URL('./records.worker', import.meta.url), { type: 'module' });
  const call = caller<RecordOperations>(worker, () => undefined);
  const connection = connect(CapacitorSQLite, Capacitor.getPlatform() === 'ios', call);
  return { connection, lasting: true };
};

export function connect(
  plugin: CapacitorSQLitePlugin,
  ios: boolean,
  records: WorkerCall<RecordOperations>,
): Connection {
  const set = { database, transaction: false, readonly: false, returnMode: 'no' };
  const connection: Connection = {
    query: async (statement) => {
      const { sql, parameters } = writtenOut(statement);
      const values = [...parameters];
      if (!CHANGES.test(sql) || RETURNS.test(sql)) {
        const found = await plugin.query({ database, statement: sql, values, readonly: false });
        const rows: unknown[] = found.values ?? [];
        // iOS puts a row with the names of the columns before the others.
        if (ios) rows.shift();
        return { rows, insertId: 0, changes: 0 };
      }
      const { changes } = await plugin.run({ ...set, statement: unwatched(sql), values });
      const insertId = INSERTS.test(sql) ? changes?.lastId : 0;
      return { rows: [], insertId: insertId ?? 0, changes: changes?.changes ?? 0 };
    },
    run: async (list) => {
      const statements = list
        .flatMap(together)
        .map((one) =>
          ios ? writtenOut(one) : { ...one, parameters: one.parameters.map(checked) },
        );
      for (let at = 0; at < statements.length; at += CALL) {
        const some = statements.slice(at, at + CALL);
        await plugin.executeSet({
          ...set,
          set: some.map(({ sql, parameters }) => ({
            statement: unwatched(sql),
            values: [...parameters],
          })),
        });
      }
    },
    readRecords: (json) => records('readRecords', json),
    insertRecords: async ({ id, lists }, insert) => {
      const count = lists[insert.list]?.count ?? 0;
      for (let start = 0; start < count; start += ROWS) {
        const part = await records('rows', { id, insert, start, end: start + ROWS });
        await connection.run([{ sql: insert.sql, rows: JSON.parse(part) as SqlValue[][] }]);
      }
    },
    forgetRecords: ({ id }) => records('forgetRecords', id),
    begin: async () => void (await plugin.beginTransaction({ database })),
    commit: async () => void (await plugin.commitTransaction({ database })),
    rollback: async () => void (await plugin.rollbackTransaction({ database })),
  };
  return connection;
}

const CHANGES = /^\s*(insert|replace|update|delete|create|drop|alter)\b/i;
const INSERTS = /^\s*(insert|replace)\b/i;
const RETURNS = /\breturning\b/i;
/** The end of an INSERT of one row whose values are all bound. */
const ONE_ROW = /\bvalues (\((?:\?, )*\?\))$/i;

/** Before a plain DELETE the plugin looks through every table for columns of its own. */
const unwatched = (sql: string): string => sql.replace(/^\s*(?=delete\b)/i, '/**/');

/** Inserts of many rows as few statements with many rows each. */
function together({ sql, rows }: ManyRows): Statement[] {
  const row = ONE_ROW.exec(sql)?.[1];
  const size = row ? Math.max(1, Math.floor(VALUES / rows[0].length)) : 1;
  return Array.from({ length: Math.ceil(rows.length / size) }, (_, i) => {
    const some = rows.slice(i * size, (i + 1) * size);
    return { sql: sql + `, ${row}`.repeat(some.length - 1), parameters: some.flat() };
  });
}

/** What stands in a statement: names and texts, in which "?" means nothing, and places for values. */
const PARTS = /'[^']*'|"[^"]*"|\?(\d*)/g;

/**
 * Writes all values but texts into the statement: Android refuses a null among a query's values, and
 * iOS binds every number as a real, so that 5 becomes "5.0" in a text column.
 */
function writtenOut({ sql, parameters }: Statement): Statement {
  const values = parameters.map(checked);
  const texts: string[] = [];
  let count = 0;
  const text = sql.replace(PARTS, (part, number?: string) => {
    if (number === undefined) return part;
    const place = number ? Number(number) : count + 1;
    count = Math.max(count, place);
    const value = values[place - 1];
    if (typeof value !== 'string') return `(${value})`;
    texts.push(value);
    return '?';
  });
  if (values.length !== count)
    throw new Error(`The statement takes ${count} values, not ${values.length}`);
  return { sql: text, parameters: texts };
}

/** Handed a list, Android's plugin writes what it holds into the statement, where it would run as SQL. */
function checked(value: unknown, at: number): SqlValue {
  if (typeof value === 'string') return value;
  if (typeof value === 'boolean') return Number(value);
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (value === null || value === undefined) return null;
  throw new Error(`Value ${at + 1} is neither a text nor a number`);
}
