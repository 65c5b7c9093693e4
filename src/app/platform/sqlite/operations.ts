import type { Engine } from './engine';
import { forgetRecords, readRecords, type RecordInsert, rowsOf } from './records';
import { reply } from './serve';
import type { ManyRows, Statement } from './statement';
import { inMemory, openStored } from './stored';

export let engine: Engine;

/**
 * What the page may ask of the database's worker: one entry for each kind of message. Many
 * rows travel as JSON text, which costs the page far less time than copies of the lists.
 */
export const operations = {
  /** Answers whether the data are stored, or live in memory alone. */
  open: async (): Promise<boolean> => {
    const opened = await openStored(() => reply('elsewhere'));
    engine = opened.engine;
    return opened.stored;
  },
  openInMemory: async () => {
    engine = await inMemory();
  },
  query: (statement: Statement) => JSON.stringify(engine.query(statement)),
  run: (list: string) => engine.run(JSON.parse(list) as ManyRows[]),
  readRecords,
  insertRecords: ({ id, insert }: { id: number; insert: RecordInsert }) =>
    engine.run([{ sql: insert.sql, rows: rowsOf(id, insert) }]),
  forgetRecords,
  begin: () => engine.begin(),
  commit: () => engine.commit(),
  rollback: () => engine.rollback(),
};

export type Operations = typeof operations;
