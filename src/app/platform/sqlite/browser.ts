import { setFilesApart, onStorageLost } from '../browser-db';
import type { Connection, OpenedConnection, Opener } from './connection';
import { type RawResult, withNames } from './engine';
import type { Operations } from './operations';
import { isPrivateWindow, leaveMemory } from './private-window';
import { caller, type WorkerCall } from './serve';
import type { ManyRows } from './statement';

/** Rows in one message: the worker stores the first while the page still sends the next. */
const ROWS = 2000;

/** SQLite in a worker of its own, so that no statement holds up the page. */
export const openBrowser: Opener = async (elsewhere) => {
  // Throws where nothing may be stored. In memory the app would start all the same, but lose photos.
  localStorage.getItem('');
  const worker = new Worker(new URL('./sqlite.worker', import.meta.url), { type: 'module' });
  // A page that the browser keeps for the back button must not keep the database with it.
  addEventListener('pagehide', () => worker.terminate());
  addEventListener('pageshow', ({ persisted }) => persisted && location.reload());
  const opened = await openThrough(caller<Operations>(worker, elsewhere));
  // what was typed is there again afterwards, but not what is in memory
  if (opened.lasting) onStorageLost(() => location.reload()).catch(() => undefined);
  return opened;
};

export async function openThrough(call: WorkerCall<Operations>): Promise<OpenedConnection> {
  const stored = await call('open').catch(async (refusal: Error) => {
    if (!(await isPrivateWindow(refusal))) throw refusal;
    await call('openInMemory');
    return false;
  });
  const connection: Connection = {
    query: async (statement) => withNames(JSON.parse(await call('query', statement)) as RawResult),
    run: async (list) => {
      await Promise.all(pieces(list).map((piece) => call('run', JSON.stringify([piece]))));
    },
    readRecords: (json) => call('readRecords', json),
    insertRecords: ({ id }, insert) => call('insertRecords', { id, insert }),
    forgetRecords: ({ id }) => call('forgetRecords', id),
    begin: () => call('begin'),
    commit: () => call('commit'),
    rollback: () => call('rollback'),
  };
  if (stored) {
    leaveMemory();
    void persist();
  } else await setFilesApart().catch(() => undefined);
  return { connection, lasting: stored };
}

function pieces(list: readonly ManyRows[]): ManyRows[] {
  return list.flatMap(({ sql, rows }) =>
    Array.from({ length: Math.ceil(rows.length / ROWS) }, (_, i) => ({
      sql,
      rows: rows.slice(i * ROWS, (i + 1) * ROWS),
    })),
  );
}

/**
 * Asks the browser not to clear the data away when the disk gets full. Many refuse it to pages that
 * are new to them, and keep the data for years all the same.
 */
async function persist(): Promise<void> {
  await navigator.storage.persist().catch(() => undefined);
}
