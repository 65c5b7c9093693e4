import { CapacitorSQLite, type CapacitorSQLitePlugin } from '@capacitor-community/sqlite';
import { Capacitor } from '@capacitor/core';

import type { ManyRows, Statement } from '../../services/db/statements';
import type { Connection, Opener } from './connection';

const database = 'dbTarvo';
/** Statements in one call: each goes over the bridge as JSON. */
const CALL = 500;
/** Values in one INSERT of many rows. */
const VALUES = 900;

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
  return { connection: connect(CapacitorSQLite, Capacitor.getPlatform() === 'ios'), lasting: true };
};

export function connect(plugin: CapacitorSQLitePlugin, ios: boolean): Connection {
  return {
    query: async (given) => {
      const { sql, parameters } = numbersInText(given);
      if (!writes(sql) || /\breturning\b/i.test(sql)) {
        const { values = [] } = await plugin.query({
          database,
          statement: sql,
          values: parameters as never[],
          readonly: false,
        });
        // iOS puts the column names before the rows.
        return {
          rows: values[0]?.ios_columns ? values.slice(1) : values,
          insertId: 0,
          changes: 0,
        };
      }
      const { changes } = await plugin.run({
        database,
        statement: unwatched(sql),
        values: parameters as never[],
        transaction: false,
        readonly: false,
        returnMode: 'no',
      });
      return {
        rows: [],
        insertId: /^\s*(insert|replace)/i.test(sql) ? (changes?.lastId ?? 0) : 0,
        changes: changes?.changes ?? 0,
      };
    },
    run: async (list) => {
      const statements = list.flatMap(together).map((one) => (ios ? numbersInText(one) : one));
      for (let at = 0; at < statements.length; at += CALL) {
        await plugin.executeSet({
          database,
          set: statements.slice(at, at + CALL).map(({ sql, parameters }) => ({
            statement: unwatched(sql),
            values: parameters as unknown[],
          })),
          transaction: false,
          readonly: false,
          returnMode: 'no',
        });
      }
    },
    begin: async () => void (await plugin.beginTransaction({ database })),
    commit: async () => void (await plugin.commitTransaction({ database })),
    rollback: async () => void (await plugin.rollbackTransaction({ database })),
  };
}

const writes = (sql: string): boolean => !/^\s*(select|with|pragma|values|explain)\b/i.test(sql);

/** Before a plain DELETE the plugin looks through every table for columns of its own. */
const unwatched = (sql: string): string => sql.replace(/^\s*(?=delete\b)/i, '/**/');

/** Inserts of many rows as few statements with many rows each. */
function together({ sql, rows }: ManyRows): Statement[] {
  const tuple = /\((?:\?, )*\?\)$/.exec(sql)?.[0];
  if (!tuple || !/\bVALUES \([?, ]+\)$/.test(sql)) {
    return rows.map((parameters) => ({ sql, parameters }));
  }
  const size = Math.max(1, Math.floor(VALUES / rows[0].length));
  return Array.from({ length: Math.ceil(rows.length / size) }, (_, i) => {
    const some = rows.slice(i * size, (i + 1) * size);
    return { sql: sql + `, ${tuple}`.repeat(some.length - 1), parameters: some.flat() };
  });
}

/**
 * Android binds the numbers of queries as texts, iOS binds all numbers as reals (5 in a text column
 * becomes "5.0"): written into the text they stay what they are.
 */
function numbersInText({ sql, parameters }: Statement): Statement {
  const bound: unknown[] = [];
  let next = 0;
  const text = sql.replace(/'[^']*'|"[^"]*"|\?/g, (part) => {
    if (part !== '?') return part;
    const value = parameters[next++];
    if (typeof value === 'number' && Number.isFinite(value)) return `(${value})`;
    bound.push(value);
    return '?';
  });
  return { sql: text, parameters: bound };
}
