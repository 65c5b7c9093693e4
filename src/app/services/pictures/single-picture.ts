import { inject, Injectable } from '@angular/core';

import { Files } from '../../platform/files';
import { DbService } from '../db/db.service';
import { log } from '../log';
import { ServerError } from '../server/call';
import { FileUploader } from '../server/uploader';
import { SharedService } from '../state/shared.service';
import { dequeue, picturePath, type QueueRow } from './queue';

/**
 * - `sent`: the server has it, the device no longer
 * - `missing`: there was no file any more, so its queue row is gone too
 * - `kept`: the server or the device refused this one; it stays for the next run
 */
export interface PictureResult {
  readonly is: 'sent' | 'missing' | 'kept';
  /** What the server said about one that it refused. */
  readonly why?: string;
}

/** Sends one picture. */
@Injectable({ providedIn: 'root' })
export class SinglePicture {
  readonly #db = inject(DbService);
  readonly #files = inject(Files);
  readonly #shared = inject(SharedService);
  readonly #uploader = inject(FileUploader);

  /**
   * The login was checked. Fails when no other picture could be sent either, or when `signal` ended it.
   */
  async bildhochladen(row: QueueRow, signal: AbortSignal): Promise<PictureResult> {
    const percent = this.#shared.bilderProzent;
    percent.set(0);
    const result = await this.#send(row, signal, (sent) => percent.set(sent));
    if (result.is === 'kept') return result;
    percent.set(100);
    // the row first: a file without a row is never sent twice
    await this.#db.querybatch([dequeue([row])]);
    if (result.is === 'sent')
      await this.#files.removeFile(picturePath(row)).catch((error) => log('deldatei', error));
    return result;
  }

  async #send(
    row: QueueRow,
    signal: AbortSignal,
    onSent: (percent: number) => void,
  ): Promise<PictureResult> {
    const { tp, lokalid, onlineid, objekt_id, itemid } = row;
    const kette = [tp, lokalid, onlineid, objekt_id, itemid].join('_');
    const options = { signal, onSent, tested: true };
    try {
      await this.#uploader.send(picturePath(row), 'uploaddatei', { kette }, options);
      return { is: 'sent' };
    } catch (error) {
      log('bildhochladen', error);
      if (!(error instanceof ServerError))
        return { is: (await this.#isThere(row)) ? 'kept' : 'missing' };
      if (error.kind !== 'status') throw error;
      return { is: 'kept', why: error.message };
    }
  }

  /** Only a folder that can be read proves that a file is gone. */
  async #isThere(row: QueueRow): Promise<boolean> {
    const path = picturePath(row);
    const files = await this.#files.list(path.slice(0, path.lastIndexOf('/')));
    return files.some(({ name }) => path.endsWith(`/${name}`));
  }
}
