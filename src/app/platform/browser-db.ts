/**
 * The browser's own database, for what a phone has a place of its own for: the files, and the key
 * that seals secrets. The app's records are not in here.
 */
const STORES = ['entries', 'contents', 'keys'] as const;

let name = 'device';
let opened: Promise<IDBDatabase> | undefined;

function open(): Promise<IDBDatabase> {
  return (opened ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open(name, 1);
    request.onupgradeneeded = () => {
      const database = request.result;
      database
        .createObjectStore('entries', { keyPath: 'id', autoIncrement: true })
        .createIndex('place', ['folder', 'name'], { unique: true });
      database.createObjectStore('contents');
      database.createObjectStore('keys');
    };
    request.onsuccess = () => {
      const database = request.result;
      // the browser may close it at any time, the next call then opens it again
      database.onclose = () => (opened = undefined);
      resolve(database);
    };
    request.onerror = () => {
      opened = undefined;
      reject(request.error);
    };
  }));
}

/**
 * For a page whose records are in memory: from now on its files lie apart. Those of an earlier page would
 * pass for sent photos of the same records, as nothing is left that knows better.
 */
export async function setFilesApart(): Promise<void> {
  [name, opened] = ['memory', undefined];
  await transact('readwrite', async (tx) => {
    for (const store of STORES) tx.objectStore(store).clear();
  });
}

/**
 * Safari ends the process that keeps what is stored, mostly while the page is hidden. Until the page is
 * loaded anew it gets at nothing more, here or in SQLite's files.
 */
export async function onStorageLost(react: () => void): Promise<void> {
  (await open()).addEventListener('close', () =>
    // other browsers close it when a write fails, and open it again
    onStorageLost(react).catch((error) => /connection.* lost/i.test(String(error)) && react()),
  );
}

/** All that `work` changes is on disk when this completes; when it fails, nothing has changed. */
export async function transact<T>(
  mode: 'readonly' | 'readwrite',
  work: (transaction: IDBTransaction) => Promise<T>,
): Promise<T> {
  const transaction = (await open()).transaction(STORES, mode, { durability: 'strict' });
  // Safari waits for ever for what a page had begun when it was left, and every later page with it.
  const leave = () => transaction.abort();
  addEventListener('pagehide', leave);
  const stored = new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error);
  }).finally(() => removeEventListener('pagehide', leave));
  const result = work(transaction).catch((error: unknown) => {
    if (!transaction.error) transaction.abort();
    throw error;
  });
  return (await Promise.all([result, stored]))[0];
}

export function answer<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}
