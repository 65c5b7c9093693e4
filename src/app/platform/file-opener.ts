import { inject, Injectable } from '@angular/core';
import { FileOpener as OpenerPlugin } from '@capacitor-community/file-opener';
import { Capacitor } from '@capacitor/core';
import { Files } from './files';
import { phoneAddress } from './files-phone';

/** What a browser may show in the app's own origin, because nothing in it can run as a script. */
const HARMLESS = new Set(['image/png', 'image/jpeg', 'image/gif', 'image/webp', 'application/pdf']);

/** A shown file must stay readable until the new window has it. */
const SHOWN_MS = 5 * 60_000;

/** Hands a file of the data folder to whatever shows files of its kind. */
@Injectable({ providedIn: 'root' })
export class FileOpener {
  readonly #files = inject(Files);

  /** Fails when there is no such file, or when the device has no app for it. */
  async open(path: string, type: string): Promise<void> {
    const contentType = type.split(';')[0].trim().toLowerCase();
    if (Capacitor.isNativePlatform())
      return OpenerPlugin.open({ filePath: await phoneAddress(path), contentType });

    const show = HARMLESS.has(contentType);
    const content = await this.#files.read(path);
    const url = URL.createObjectURL(
      new Blob([content], { type: show ? contentType : 'application/octet-stream' }),
    );
    // a blocked window must not swallow the file
    if (!show || !window.open(url, '_blank')) download(url, path);
    setTimeout(() => URL.revokeObjectURL(url), SHOWN_MS);
  }
}

function download(url: string, path: string): void {
  const link = document.createElement('a');
  link.href = url;
  link.download = path.slice(path.lastIndexOf('/') + 1);
  link.click();
}
