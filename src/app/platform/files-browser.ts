import { answer, transact } from './browser-db';
import type { FileEntry, Files } from './files';
import { entryAt, pathIn } from './paths';

/** Folders name their parent by its id, so a folder moves with all it holds in one change. */
interface Item {
  id: number;
  folder: number;
  name: string;
  isFile: boolean;
}

/** A file as Safari keeps it for a private window, which takes no blobs. */
interface Bytes {
  bytes: ArrayBuffer;
  type: string;
}

const TOP: Item = { id: 0, folder: 0, name: '', isFile: false };
const ROOT = 'file:///';

/**
 * The data folder in a browser, kept in IndexedDB: each call is one transaction, which the
 * browser's file system (OPFS) can't offer; it can't move folders either.
 */
export class BrowserFiles implements Files {
  async dataFolder(): Promise<string> {
    return ROOT;
  }

  async entry(path: string): Promise<FileEntry> {
    const { isFile } = await transact('readonly', (tx) => existing(tx, path));
    return entryAt(ROOT, path, isFile);
  }

  async createFolder(path: string): Promise<FileEntry> {
    await transact('readwrite', async (tx) => {
      const { folder, name } = await place(tx, path);
      const found = await child(tx, folder, name);
      if (found) folderOnly(found);
      else await answer(tx.objectStore('entries').add({ folder, name, isFile: false }));
    });
    return entryAt(ROOT, path, false);
  }

  async list(path: string): Promise<FileEntry[]> {
    const items = await transact('readonly', async (tx) => {
      const folder = await find(tx, path);
      return folder ? children(tx, folder.id) : [];
    });
    return items.map(({ name, isFile }) => entryAt(ROOT, `${path}/${name}`, isFile));
  }

  async read(path: string): Promise<Blob> {
    const kept = await transact('readonly', async (tx) => {
      const { id } = fileOnly(await existing(tx, path));
      return answer<Blob | Bytes>(tx.objectStore('contents').get(id));
    });
    return kept instanceof Blob ? kept : new Blob([kept.bytes], { type: kept.type });
  }

  async write(path: string, content: string | Blob): Promise<void> {
    const file = new Blob([content], typeOf(content));
    await this.#keep(path, file).catch(async (error: Error) => {
      if (error.name !== 'UnknownError') throw error;
      await this.#keep(path, { bytes: await file.arrayBuffer(), type: file.type });
    });
  }

  async #keep(path: string, content: Blob | Bytes): Promise<void> {
    await transact('readwrite', async (tx) => {
      const { folder, name } = await place(tx, path);
      const found = await child(tx, folder, name);
      const id = found
        ? fileOnly(found).id
        : await answer(tx.objectStore('entries').add({ folder, name, isFile: true }));
      await answer(tx.objectStore('contents').put(content, id));
    });
  }

  async copy(from: string, to: string): Promise<void> {
    if (!from.startsWith('blob:')) return this.write(to, await this.read(from));
    await this.write(to, await (await fetch(from)).blob());
    this.release(from);
  }

  async moveFolder(from: string, to: string): Promise<FileEntry> {
    await transact('readwrite', async (tx) => {
      const item = { ...folderOnly(await existing(tx, from)), ...(await place(tx, to)) };
      for (let above = item.folder; above !== TOP.id; above = (await byId(tx, above)).folder)
        if (above === item.id) throw new Error('A folder cannot move into itself');
      await answer(tx.objectStore('entries').put(item));
    });
    return entryAt(ROOT, to, false);
  }

  async removeFile(path: string): Promise<void> {
    await transact('readwrite', async (tx) => remove(tx, fileOnly(await existing(tx, path))));
  }

  async removeFolder(path: string): Promise<void> {
    await transact('readwrite', async (tx) => remove(tx, folderOnly(await existing(tx, path))));
  }

  async url(path: string): Promise<string> {
    return URL.createObjectURL(await this.read(path));
  }

  release(url: string): void {
    URL.revokeObjectURL(url);
  }
}

function byId(tx: IDBTransaction, id: number): Promise<Item> {
  return answer<Item>(tx.objectStore('entries').get(id));
}

function child(tx: IDBTransaction, folder: number, name: string): Promise<Item | undefined> {
  return answer<Item | undefined>(tx.objectStore('entries').index('place').get([folder, name]));
}

/** Ordered by name, as the index is. */
function children(tx: IDBTransaction, folder: number): Promise<Item[]> {
  const all = IDBKeyRange.bound([folder], [folder, []]);
  return answer<Item[]>(tx.objectStore('entries').index('place').getAll(all));
}

async function find(tx: IDBTransaction, path: string): Promise<Item | undefined> {
  let item: Item | undefined = TOP;
  for (const name of pathIn(ROOT, path).split('/').filter(Boolean)) {
    item = await child(tx, item.id, name);
    if (!item) return undefined;
  }
  return item;
}

async function existing(tx: IDBTransaction, path: string): Promise<Item> {
  const item = await find(tx, path);
  if (!item) throw new Error(`Not found: ${path}`);
  return item;
}

/** Where a new entry goes: its folder must be there. */
async function place(tx: IDBTransaction, path: string): Promise<{ folder: number; name: string }> {
  const names = pathIn(ROOT, path).split('/');
  const name = names.pop();
  if (!name) throw new Error('The data folder itself is always there');
  return { folder: folderOnly(await existing(tx, names.join('/'))).id, name };
}

async function remove(tx: IDBTransaction, item: Item): Promise<void> {
  if (item.id === TOP.id) throw new Error('The data folder itself stays');
  if (!item.isFile) for (const inside of await children(tx, item.id)) await remove(tx, inside);
  // not waited for one by one: the transaction ends only when all are done
  tx.objectStore('contents').delete(item.id);
  tx.objectStore('entries').delete(item.id);
}

function fileOnly(item: Item): Item {
  if (!item.isFile) throw new Error(`A folder, not a file: ${item.name}`);
  return item;
}

function folderOnly(item: Item): Item {
  if (item.isFile) throw new Error(`A file, not a folder: ${item.name}`);
  return item;
}

function typeOf(content: string | Blob): BlobPropertyBag {
  return { type: content instanceof Blob ? content.type : 'text/plain' };
}
