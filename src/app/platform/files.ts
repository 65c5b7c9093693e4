import { Injectable } from '@angular/core';
import { Capacitor } from '@capacitor/core';
import { BrowserFiles } from './files-browser';
import { PhoneFiles } from './files-phone';

export interface FileEntry {
  name: string;
  isFile: boolean;
  /** Absolute address; that of a folder ends in "/". */
  nativeURL: string;
}

/**
 * The app's private data folder. A path is written with "/" and counts from the data folder; an
 * absolute address inside of it means the same. No path leads out of the folder.
 */
@Injectable({
  providedIn: 'root',
  useFactory: () => (Capacitor.isNativePlatform() ? new PhoneFiles() : new BrowserFiles()),
})
export abstract class Files {
  /** Absolute address of the data folder, ending in "/". */
  abstract dataFolder(): Promise<string>;

  /** Fails when there is nothing at the path. */
  abstract entry(path: string): Promise<FileEntry>;

  /** Keeps an existing folder with its contents; fails without the parent folder. */
  abstract createFolder(path: string): Promise<FileEntry>;

  /** Ordered by name; a missing folder has no entries, one that can't be read fails. */
  abstract list(path: string): Promise<FileEntry[]>;

  abstract read(path: string): Promise<Blob>;

  /** Replaces an existing file; fails without its folder. */
  abstract write(path: string, content: string | Blob): Promise<void>;

  /** Replaces an existing file. `from` may also be the camera's address, which serves just once. */
  abstract copy(from: string, to: string): Promise<void>;

  /** Moves a folder with its contents; fails when the target exists. */
  abstract moveFolder(from: string, to: string): Promise<FileEntry>;

  /** Fails when there is no such file. */
  abstract removeFile(path: string): Promise<void>;

  /** Removes a folder with everything in it; fails when there is no such folder. */
  abstract removeFolder(path: string): Promise<void>;

  /** Address from which an element can show the file. Give it back with `release`. */
  abstract url(path: string): Promise<string>;

  abstract release(url: string): void;
}
