import sqlite3InitModule from '@sqlite.org/sqlite-wasm';

import type { Connection } from './connection';
import { Engine, withNames } from './engine';
import { forgetRecords, readRecords, rowsOf } from './records';

/** A database without a file, gone with its page. */
export async function openMemory(): Promise<Connection> {
  const sqlite3 = await sqlite3InitModule();
  const engine = new Engine(sqlite3, new sqlite3.oo1.DB(':memory:'));
  return {
    query: async (statement) => withNames(engine.query(statement)),
    run: async (list) => engine.run(list),
    readRecords,
    insertRecords: async ({ id }, insert) =>
      engine.run([{ sql: insert.sql, rows: rowsOf(id, insert) }]),
    forgetRecords: async ({ id }) => forgetRecords(id),
    begin: async () => engine.begin(),
    commit: async () => engine.commit(),
    rollback: async () => engine.rollback(),
  };
}
