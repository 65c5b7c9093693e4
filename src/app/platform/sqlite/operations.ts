import type { ManyRows, Statement } from '../../services/db/statements';
import type { Engine } from './engine';
import { reply } from './serve';
import { openStored } from './stored';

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
  query: (statement: Statement) => JSON.stringify(engine.query(statement)),
  run: (list: string) => { const t=performance.now(); const l=JSON.parse(list) as ManyRows[]; const t1=performance.now(); engine.run(l); if (list.length>1e5) T.push([t+performance.timeOrigin-1.7989e12 , t1-t, performance.now()-t1].map(x=>x.toFixed(1)).join(' ')); },
  begin: () => engine.begin(),
  commit: () => { const t=performance.now(); engine.commit(); if (T.length) console.log(T.join(' | '), 'commit', performance.now()-t, performance.now()+performance.timeOrigin-1.7989e12); T=[]; },
  rollback: () => engine.rollback(),
};

export type Operations = typeof operations;

let T: string[] = [];
