import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { ELEMENTS, type ModuleKind, type RecordPictures } from '../../services/elements/kinds';
import { UnwantedMeters } from '../../services/meters/unwanted-meters.service';
import { bildertasks, bildertasksfor } from '../../services/pictures/queue';
import { ModuleUpload } from '../../services/transfer/modules/module-upload.service';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';
import type { FormKind } from './store-record';

interface Way {
  /** Keys of the question before one or several of them go up, and of what is said meanwhile. */
  readonly one: string;
  readonly many: string;
  readonly text: string;
  /** The kind of photos that go along when earlier uploads have left them behind. */
  readonly leftovers?: RecordPictures;
}

const WAYS = {
  stoerungen: {
    one: 'STO.LIST.message3',
    many: 'STO.LIST.message4',
    text: 'GENERAL.ALERTS.upload.faults',
  },
  mangel: {
    one: 'MANGEL.LIST.message2',
    many: 'MANGEL.LIST.message3',
    text: 'GENERAL.ALERTS.upload.defect',
  },
  ticket: {
    one: 'TICKET.LIST.message3',
    many: 'TICKET.LIST.message4',
    text: 'GENERAL.ALERTS.upload.tickets',
  },
  /** Only standard measures: the others go up with their evaluations. */
  massnahmen: {
    one: 'MN.LIST.message1',
    many: 'MN.LIST.message2',
    text: 'MN.LIST.message3',
    leftovers: 'stmnbilder',
  },
  energie: {
    one: 'ENERGIE.message14',
    many: 'ENERGIE.message15',
    text: 'ENERGIE.message16',
  },
  equipment: {
    one: 'EQUIPMENT.message10',
    many: 'EQUIPMENT.message11',
    text: 'EQUIPMENT.message12',
  },
} satisfies Record<ModuleKind, Way>;

/** Sends records of one kind with their photos, wherever they were made. */
@Injectable({ providedIn: 'root' })
export class KindUpload {
  readonly #db = inject(DbService);
  readonly #modules = inject(ModuleUpload);
  readonly #road = inject(UploadRoad);
  readonly #translate = inject(TranslateService);
  readonly #unwanted = inject(UnwantedMeters);

  /** Asks before. Completes when it is over, however it ended. */
  upload(kind: ModuleKind, ids: readonly number[]): Promise<void> {
    const { one, many } = WAYS[kind];
    const question = this.#translate.instant(ids.length === 1 ? one : many, { count: ids.length });
    return this.#go(kind, ids, question);
  }

  /** For the form of one record. Completes with nothing once it has left the device. */
  async send(kind: FormKind, id: number): Promise<{ online_id: number | null } | undefined> {
    await this.#go(kind, [id]);
    const table = ELEMENTS[kind].table as 'vrk_stoerung';
    const { rows } = await this.#db.query(
      qb.selectFrom(table).select('online_id').where('id', '=', id),
    );
    return rows.at(0);
  }

  async #go(kind: ModuleKind, ids: readonly number[], question?: string): Promise<void> {
    const { text, leftovers }: Way = WAYS[kind];
    const { bilder, lock } = ELEMENTS[kind];
    await this.#road.go({
      question,
      text,
      lock,
      sends: async () => ({ [kind]: ids }),
      load: async () => {
        const queued = bilder.map((each) => bildertasksfor(this.#db, each, 'lokalid', ids));
        if (leftovers) queued.push(bildertasks(this.#db, leftovers));
        return {
          pictures: [...new Set((await Promise.all(queued)).flat())],
          records: async ({ results }) => {
            const sent = await this.#modules.send(kind, ids, { results });
            return { count: sent.length, free: sent.map(({ neuID }) => neuID) };
          },
        };
      },
      // whoever has read them can't delete them otherwise
      ...(kind === 'energie' && { unwanted: (results) => this.#unwanted.of(ids, results) }),
    });
  }
}
