import { inject, Injectable } from '@angular/core';

import { Files } from '../../../../platform/files';
import { Store } from '../../../../platform/store';
import { DbService } from '../../../../services/db/db.service';
import { tablesOfReset } from '../../../../services/db/schema';
import { qb } from '../../../../services/db/statements';
import { ModuleService } from '../../../../services/modules/module.service';
import { Pictures } from '../../../../services/pictures/pictures.service';
import { rememberObject } from '../../../../services/places/collection/last-choice';
import { ConfigurationService } from '../../../../services/state/configuration.service';
import { SharedService } from '../../../../services/state/shared.service';
import { ToolsService } from '../../../../services/state/tools.service';
import { removeAccountFiles } from '../download/kept-work';

/** Takes an account off the device: its tables, its files and what the app keeps in memory. */
@Injectable({ providedIn: 'root' })
export class DeviceData {
  readonly #configuration = inject(ConfigurationService);
  readonly #db = inject(DbService);
  readonly #files = inject(Files);
  readonly #modules = inject(ModuleService);
  readonly #pictures = inject(Pictures);
  readonly #shared = inject(SharedService);
  readonly #store = inject(Store);
  readonly #tools = inject(ToolsService);

  /** Leaves the event log alone, and the files. */
  async wipe(): Promise<void> {
    await this.#db.transaction(async (tx) => {
      await this.#db.resetDBtotal(tx);
      await this.#db.createDB(tx);
    });
    await this.#db.purge();
    await this.#forget();
  }

  /**
   * For the next account, which must find no photo; with `all` records of the modules go too. Nobody is
   * signed in from then on: should the app end here, the last user must not go on without his data.
   */
  async makeRoom(all: boolean): Promise<void> {
    const ofUser = ['bilder_protokoll', 'lokal_notes', 'lokal_unfinished', 'lokal_users'] as const;
    const tables = new Set([...tablesOfReset(all ? 2 : 1), ...ofUser]);
    await this.#db.querybatch([...tables].map((table) => qb.deleteFrom(table)));
    await this.#db.purge();
    await this.#forget();
    await this.removeFiles();
  }

  async removeFiles(): Promise<void> {
    await removeAccountFiles(this.#files);
    const there = await this.#files.entry('Tarvo').catch(() => undefined);
    if (there) await this.#files.removeFolder('Tarvo');
    await this.#pictures.getsetPfad();
  }

  async #forget(): Promise<void> {
    this.#tools.userId.set(0);
    this.#tools.update.set('');
    this.#tools.config.set([]);
    this.#tools.users.set([]);
    this.#configuration.clearRechte();
    this.#shared.objekte.set([]);
    this.#modules.module.set([]);
    // the next account may have an object and a building with the same numbers
    await rememberObject(this.#store, this.#tools, 0);
  }
}
