import { inject, Injectable } from '@angular/core';
import { Device } from '../../platform/device';
import { type FileEntry, Files } from '../../platform/files';
import { safeName } from '../../platform/paths';
import { log } from '../tools/log';

/**
 * Files and folders of the app's data folder. Folder arguments count from there, such as
 * "Tarvo/raeume/"; file and folder names are taken as plain names, wherever they came from.
 */
@Injectable({ providedIn: 'root' })
export class FileService {
  readonly #files = inject(Files);

  /** Absolute address of the data folder, ending in "/"; empty until the device is ready. */
  dataDirectory = '';

  constructor() {
    inject(Device)
      .ready.then(() => this.#files.dataFolder())
      .then((folder) => (this.dataDirectory = folder))
      .catch((error) => log('dataDirectory Fehler', error));
  }

  async checkordner(pfad: string, ordner: string): Promise<true> {
    const { isFile } = await this.#files.entry(inside(pfad, ordner));
    if (isFile) throw new Error(`A file, not a folder: ${ordner}`);
    return true;
  }

  /** An existing folder stays as it is; the parent folder must exist. */
  makepfadsingle(base: string, ordner1: string): Promise<FileEntry> {
    return orEmptyText(() => this.#files.createFolder(inside(base, ordner1)));
  }

  /** Copies a file into the data folder; `base` is an absolute address, such as the camera's. */
  async copydatei(
    base: string,
    dateiname: string,
    neuerPfad: string,
    neuerdateiname: string,
  ): Promise<true> {
    await this.#files.copy(inside(base, dateiname), inside(neuerPfad, neuerdateiname));
    return true;
  }

  /** Replaces an existing file; completes with the absolute address. The folder must exist. */
  async savedatei(info: string | Blob, fname: string): Promise<string> {
    await this.#files.write(fname, info);
    return (await this.#files.dataFolder()) + fname;
  }

  async deldatei(path: string, datei: string): Promise<true> {
    await this.#files.removeFile(inside(path, datei));
    return true;
  }

  /** Fails with false. */
  async deldir(ordner: string): Promise<true> {
    try {
      await this.#files.removeFolder(ordner);
      return true;
    } catch (error) {
      log('deldir Fehler', error);
      throw false;
    }
  }

  /** A missing folder has no entries. */
  readdir(base: string, ordner: string): Promise<FileEntry[]> {
    return this.#files.list(inside(base, ordner)).catch(() => []);
  }

  /** Fails when the target exists. */
  moveDir(base1: string, ordner1: string, base2: string, ordner2: string): Promise<FileEntry> {
    return orEmptyText(() =>
      this.#files.moveFolder(inside(base1, ordner1), inside(base2, ordner2)),
    );
  }
}

function inside(folder: string, name: string): string {
  return `${folder.replace(/\/$/, '')}/${safeName(name)}`;
}

/** What callers expect of a folder that could not be made or moved; the cause goes to the log. */
async function orEmptyText(step: () => Promise<FileEntry>): Promise<FileEntry> {
  try {
    return await step();
  } catch (error) {
    log('createDir Fehler', error);
    throw '';
  }
}
