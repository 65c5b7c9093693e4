import { inject, Injectable } from '@angular/core';

import { Files } from '../../platform/files';
import { fileForm } from '../../platform/http';
import type { Params } from './address';
import { type CallOptions, Server } from './call';
import { UPLOAD_PATIENCE } from './request';

/** Sends files of the device, one in each request. */
@Injectable({ providedIn: 'root' })
export class FileUploader {
  readonly #files = inject(Files);
  readonly #server = inject(Server);

  /** Ends well as soon as the server has accepted the file: its answer has no known form. */
  async send(
    path: string,
    func: string,
    params: Params = {},
    options: CallOptions = {},
  ): Promise<void> {
    const body = await this.#form(path);
    await this.#server.call(func, params, {
      patience: UPLOAD_PATIENCE,
      ...options,
      body,
      accepts: 'anything',
    });
  }

  /** Sends a backup. Only an answer of the server itself counts, or none at all. */
  async uploaddirect(path: string, func = 'uploadbackup'): Promise<unknown> {
    const body = await this.#form(path);
    return this.#server.call(
      func,
      {},
      { body, patience: UPLOAD_PATIENCE, anonymous: true, accepts: 'empty' },
    );
  }

  async #form(path: string): Promise<FormData> {
    const name = path.split(/[/\\]/).at(-1) ?? path;
    return fileForm(await this.#files.read(path), name);
  }
}
