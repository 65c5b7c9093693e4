import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { copyFile, mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';

import type { Provider } from '@angular/core';

import { type FileEntry, Files } from '../app/platform/files';
import { entryAt, pathIn } from '../app/platform/paths';

/** A device's data folder as a folder of this machine, gone when the tests end. */
class TempFiles implements Files {
  readonly #folder = `${mkdtempSync(`${tmpdir()}/tarvo-`)}/`;
  readonly #root = `file://${this.#folder}`;

  constructor() {
    process.once('exit', () => rmSync(this.#folder, { recursive: true }));
  }

  async dataFolder(): Promise<string> {
    return this.#root;
  }

  async entry(path: string): Promise<FileEntry> {
    return entryAt(this.#root, path, (await stat(this.#at(path))).isFile());
  }

  async createFolder(path: string): Promise<FileEntry> {
    if (!existsSync(this.#at(path))) await mkdir(this.#at(path));
    return this.entry(path);
  }

  async list(path: string): Promise<FileEntry[]> {
    const names = await readdir(this.#at(path)).catch(() => []);
    return Promise.all(names.sort().map((name) => this.entry(`${path}/${name}`)));
  }

  async read(path: string): Promise<Blob> {
    return new Blob([await readFile(this.#at(path))]);
  }

  async write(path: string, content: string | Blob): Promise<void> {
    const bytes = typeof content === 'string' ? content : await bytesOf(content);
    await writeFile(this.#at(path), bytes);
  }

  async copy(from: string, to: string): Promise<void> {
    await copyFile(this.#at(from), this.#at(to));
  }

  async moveFolder(from: string, to: string): Promise<FileEntry> {
    if (existsSync(this.#at(to))) throw new Error(`Already there: ${to}`);
    await rename(this.#at(from), this.#at(to));
    return this.entry(to);
  }

  async removeFile(path: string): Promise<void> {
    await rm(this.#at(path));
  }

  async removeFolder(path: string): Promise<void> {
    await rm(this.#at(path), { recursive: true });
  }

  async url(path: string): Promise<string> {
    return (await this.entry(path)).nativeURL;
  }

  release(): void {}

  #at(path: string): string {
    return this.#folder + pathIn(this.#root, path);
  }
}

export function provideFiles(): Provider {
  return { provide: Files, useClass: TempFiles };
}

/** The test page's own blobs can't tell their bytes in any other way. */
function bytesOf(blob: Blob): Promise<Uint8Array> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(new Uint8Array(reader.result as ArrayBuffer));
    reader.onerror = () => reject(reader.error);
    reader.readAsArrayBuffer(blob);
  });
}
