import { Capacitor } from '@capacitor/core';
import { Directory, Encoding, Filesystem } from '@capacitor/filesystem';
import type { FileEntry, Files } from './files';
import { entryAt, pathIn } from './paths';

/** The app's private folder; iOS leaves it out of its cloud backup. */
const directory = Directory.LibraryNoCloud;

/** Bytes that cross to the device in one piece: they travel as text. */
const PIECE = 3 * 1024 * 1024;

let root: Promise<string> | undefined;

function dataFolder(): Promise<string> {
  return (root ??= makeDataFolder().catch((error) => {
    root = undefined;
    throw error;
  }));
}

async function makeDataFolder(): Promise<string> {
  const place = { path: '', directory };
  // a new iPhone has none; the device refuses to make one again
  await Filesystem.mkdir({ ...place, recursive: true }).catch((error) =>
    Filesystem.stat(place).catch(() => Promise.reject(error)),
  );
  // asked only now: iOS leaves a folder out of its backup when it names one that is there
  const { uri } = await Filesystem.getUri(place);
  return uri.replace(/\/*$/, '/');
}

async function at(path: string): Promise<{ path: string; directory: Directory }> {
  return { path: pathIn(await dataFolder(), path), directory };
}

/** The file's address as other apps of the device take it; fails when there is no file. */
export async function phoneAddress(path: string): Promise<string> {
  return (await Filesystem.stat(await at(path))).uri;
}

/** The data folder on a phone or tablet. */
export class PhoneFiles implements Files {
  dataFolder(): Promise<string> {
    return dataFolder();
  }

  async entry(path: string): Promise<FileEntry> {
    const { type } = await Filesystem.stat(await at(path));
    return entryAt(await dataFolder(), path, type === 'file');
  }

  async createFolder(path: string): Promise<FileEntry> {
    try {
      await Filesystem.mkdir(await at(path));
    } catch (error) {
      // a folder that is there already is fine
      const there = await this.entry(path).catch(() => undefined);
      if (!there || there.isFile) throw error;
    }
    return entryAt(await dataFolder(), path, false);
  }

  async list(path: string): Promise<FileEntry[]> {
    const folder = await dataFolder();
    const { files } = await Filesystem.readdir(await at(path)).catch(async (error) => {
      if (await this.entry(path).catch(() => undefined)) throw error;
      return { files: [] };
    });
    return files
      .map(({ name, type }) => entryAt(folder, `${path}/${name}`, type === 'file'))
      .sort((a, b) => (a.name < b.name ? -1 : 1));
  }

  async read(path: string): Promise<Blob> {
    const reply = await fetch(await this.url(path));
    if (!reply.ok) throw new Error(`Not readable: ${path}`);
    return reply.blob();
  }

  async write(path: string, content: string | Blob): Promise<void> {
    const target = await at(path);
    if (typeof content === 'string') {
      await Filesystem.writeFile({ ...target, data: content, encoding: Encoding.UTF8 });
      return;
    }
    await Filesystem.writeFile({ ...target, data: await base64(content.slice(0, PIECE)) });
    for (let from = PIECE; from < content.size; from += PIECE) {
      const data = await base64(content.slice(from, from + PIECE));
      await Filesystem.appendFile({ ...target, data });
    }
  }

  async copy(from: string, to: string): Promise<void> {
    const outside = from.includes(':') && !from.startsWith(await dataFolder());
    const source = outside ? { path: from, directory: undefined } : await at(from);
    // iOS takes an old file away before it looks for the new one
    await Filesystem.stat(source);
    await Filesystem.copy(between(source, await at(to)));
    // the camera never tidies up after itself
    if (outside) await Filesystem.deleteFile({ path: from }).catch(() => undefined);
  }

  async moveFolder(from: string, to: string): Promise<FileEntry> {
    // the device itself would replace what is there
    if (await this.entry(to).catch(() => undefined)) throw new Error(`Already there: ${to}`);
    await Filesystem.rename(between(await at(from), await at(to)));
    return entryAt(await dataFolder(), to, false);
  }

  async removeFile(path: string): Promise<void> {
    // iOS would take a folder too, with all it holds
    if (!(await this.entry(path)).isFile) throw new Error(`A folder, not a file: ${path}`);
    await Filesystem.deleteFile(await at(path));
  }

  async removeFolder(path: string): Promise<void> {
    const folder = await at(path);
    if (!folder.path) throw new Error('The data folder itself stays');
    await Filesystem.rmdir({ ...folder, recursive: true });
  }

  async url(path: string): Promise<string> {
    return Capacitor.convertFileSrc(await phoneAddress(path));
  }

  release(): void {
    // the address is the file's own, nothing is held
  }
}

interface Place {
  path: string;
  directory?: Directory;
}

function between(source: Place, target: Place) {
  return {
    from: source.path,
    directory: source.directory,
    to: target.path,
    toDirectory: target.directory,
  };
}

function base64(content: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve((reader.result as string).replace(/^[^,]*,/, ''));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(content);
  });
}
