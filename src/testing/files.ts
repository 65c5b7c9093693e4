import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { copyFile, mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';

import { Injectable, type OnDestroy, type Provider } from '@angular/core';

import { type FileEntry, Files } from '../app/platform/files';
import { entryAt, pathIn } from '../app/platform/paths';

/** A device's data folder as a folder of this machine, gone with its test. */
@Injectable()
class TempFiles implements Files, OnDestroy {
  readonly #folder = `${mkdtempSync(`${tmpdir()}/tarvo-`)}/`;
  readonly #root = `file://${this.#folder}`;

  ngOnDestroy(): void {
    rmSync(this.#folder, { recursive: true });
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
    await writeFile(this.#at(path), new Uint8Array(await new Blob([content]).arrayBuffer()));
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
