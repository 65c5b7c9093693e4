import sqlite3InitModule, { type SAHPoolUtil, type Sqlite3Static } from '@sqlite.org/sqlite-wasm';

import { Engine } from './engine';

const NAME = 'dbTarvo';
/** The old page of a reload lets go within this time; only a longer wait is another tab. */
const GRACE = 1000;

/**
 * The database in the browser's private files; in memory where the browser has none. There too one tab
 * waits for the other: they share settings, the login among them, and photos.
 */
export async function openStored(
  elsewhere: () => void,
): Promise<{ engine: Engine; stored: boolean }> {
  const patiently = async <T>(step: Promise<T>): Promise<T> => {
    const timer = setTimeout(elsewhere, GRACE);
    return step.finally(() => clearTimeout(timer));
  };
  await patiently(holdLock());
  if (!(await hasFiles())) return { engine: await inMemory(), stored: false };
  const sqlite3 = await sqlite3InitModule();
  const pool = await patiently(openPool(sqlite3));
  // A first start that was cut short may have left fewer files than SQLite needs.
  await pool.reserveMinimumCapacity(6);
  const db = new pool.OpfsSAHPoolDb(`/${NAME}`);
  db.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA temp_store = MEMORY');
  return { engine: new Engine(sqlite3, db), stored: true };
}

export async function inMemory(): Promise<Engine> {
  const sqlite3 = await sqlite3InitModule();
  return new Engine(sqlite3, new sqlite3.oo1.DB(':memory:'));
}

async function hasFiles(): Promise<boolean> {
  if (
    !navigator.storage?.getDirectory ||
    !('createSyncAccessHandle' in FileSystemFileHandle.prototype)
  ) {
    return false;
  }
  try {
    await navigator.storage.getDirectory();
    return true;
  } catch (error) {
    // Some browsers refuse private windows. Any other error must not pass for an empty database.
    if (error instanceof DOMException && error.name === 'SecurityError') return false;
    throw error;
  }
}

/** Waits until no other tab has the app open, and keeps others waiting until the worker ends. */
function holdLock(): Promise<void> {
  return new Promise((granted, failed) => {
    // an address without encryption has no locks, nor files
    if (!navigator.locks) return granted();
    navigator.locks
      .request(NAME, () => {
        granted();
        return new Promise(() => undefined);
      })
      .catch(failed);
  });
}

async function openPool(sqlite3: Sqlite3Static): Promise<SAHPoolUtil> {
  const options = {
    name: NAME,
    verbosity: 0,
    // Without this a start that fails deletes all files.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  };
  for (let spared = false; ;) {
    try {
      return await sqlite3.installOpfsSAHPoolVfs(options);
    } catch (error) {
      if (error instanceof DOMException && error.name === 'NoModificationAllowedError') {
        // The files of a closed tab may stay taken for a moment longer than its lock.
        await new Promise((resolve) => setTimeout(resolve, 50));
      } else if (spared) throw error;
      else {
        spareTrialFile();
        spared = true;
      }
    }
  }
}

/**
 * The package makes a file at each start, to see how the browser closes it. Where no room is left for
 * one, nobody would get at the data that are there, nor upload them to make room.
 */
function spareTrialFile(): void {
  const prototype = FileSystemDirectoryHandle.prototype;
  const { getFileHandle, removeEntry } = prototype;
  const isTrial = (name: string) => name.startsWith('.opfs-sahpool-sync-check');
  const trial = { createSyncAccessHandle: async () => ({ close: () => undefined }) };
  prototype.getFileHandle = async function (name, options) {
    return isTrial(name) ? (trial as never) : getFileHandle.call(this, name, options);
  };
  prototype.removeEntry = async function (name, options) {
    if (!isTrial(name)) await removeEntry.call(this, name, options);
  };
}
