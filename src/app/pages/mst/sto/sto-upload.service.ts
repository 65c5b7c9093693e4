import { inject, Injectable } from '@angular/core';

import { DbService } from '../../../services/db/db.service';
import { ELEMENTS } from '../../../services/elements/kinds';
import { bildertasksfor } from '../../../services/pictures/queue';
import { ModuleUpload } from '../../../services/transfer/module-upload.service';
import { UploadRoad } from '../../../services/transfer/upload-road.service';
import { storedFault } from './sto-data';

const { bilder } = ELEMENTS.stoerungen;

/** Sends faults with their photos, wherever they were found. */
@Injectable({ providedIn: 'root' })
export class StoUpload {
  readonly #db = inject(DbService);
  readonly #modules = inject(ModuleUpload);
  readonly #road = inject(UploadRoad);

  /** Completes when it is over, however it ended. Without a question it starts at once. */
  upload(ids: readonly number[], question?: string): Promise<void> {
    return this.#road.go({
      question,
      text: 'GENERAL.ALERTS.upload.faults',
      lock: 'sto',
      sends: async () => ({ stoerungen: ids }),
      load: async () => {
        const queued = bilder.map((kind) => bildertasksfor(this.#db, kind, 'lokalid', ids));
        return {
          pictures: (await Promise.all(queued)).flat(),
          records: async ({ left }) => {
            const sent = await this.#modules.stohochladen(ids, { bilder, left });
            return { count: sent.length, free: sent.map(({ neuID }) => neuID) };
          },
        };
      },
    });
  }

  /** For the form of one fault. Completes with what the device still has of it: nothing once it is sent. */
  async send(id: number) {
    await this.upload([id]);
    return storedFault(this.#db, id);
  }
}
