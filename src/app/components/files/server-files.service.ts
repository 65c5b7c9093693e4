import { inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { FileOpener } from '../../platform/file-opener';
import { Files } from '../../platform/files';
import { safeName } from '../../platform/paths';
import { escapeText } from '../../services/formats/text';
import { log } from '../../services/log';
import { OverlaysService } from '../../services/screen/overlays.service';
import type { Params } from '../../services/server/address';
import { Server, ServerError } from '../../services/server/call';

/** A file on the server, and the call that fetches it. */
export interface ServerFile {
  readonly func: string;
  readonly params: Params;
  readonly name: string;
}

/** Fetches files of the server and shows them with what the device has for their kind. */
@Injectable({ providedIn: 'root' })
export class ServerFiles {
  readonly #files = inject(Files);
  readonly #opener = inject(FileOpener);
  readonly #overlays = inject(OverlaysService);
  readonly #server = inject(Server);
  readonly #translate = inject(TranslateService);

  /** The one on its way. */
  readonly loading = signal<ServerFile | undefined>(undefined);

  /** Tells a failure. */
  async open(file: ServerFile): Promise<void> {
    this.loading.set(file);
    try {
      const content = await this.#server.blob(file.func, file.params);
      await this.#files.createFolder('Tarvo');
      const path = `Tarvo/${safeName(file.name)}`;
      await this.#files.write(path, content);
      await this.#opener.open(path, content.type);
    } catch (error) {
      log(file.func, error);
      const text = this.#translate.instant('MODALS.tips.notopened');
      await this.#overlays.presentAlert(error instanceof ServerError ? escapeText(error) : text);
    } finally {
      this.loading.set(undefined);
    }
  }
}
