import { inject, Injectable } from '@angular/core';

import { DbService } from '../db/db.service';
import { among, type BatchElement, qb } from '../db/statements';
import type { ElementKind, RecordPictures } from '../elements/kinds';
import { Pictures } from '../pictures/pictures.service';
import { dequeueRecords } from '../pictures/queue';
import { log } from '../tools/log';
import { deletions } from './module-records';

/**
 * Deletes records of the modules on this device, with their field values: all of it or, with a
 * failure, nothing. `bilder` tells whether their pictures go too; what still has to be sent must stay.
 */
@Injectable({ providedIn: 'root' })
export class RecordDeletion {
  readonly #db = inject(DbService);
  readonly #pictures = inject(Pictures);

  delStoerung(
    ids: readonly number[],
    bilder: boolean,
    kind: 'stobilder' | 'qcstobilder' | 'aktstobilder' = 'stobilder',
  ): Promise<void> {
    return this.#delete('stoerungen', ids, bilder && [kind]);
  }

  delTicket(ids: readonly number[], bilder: boolean): Promise<void> {
    return this.#delete('ticket', ids, bilder && ['ticketbilder']);
  }

  delMangel(ids: readonly number[], bilder: boolean): Promise<void> {
    return this.#delete('mangel', ids, bilder && ['mglbilder', 'zbmglbilder']);
  }

  delMn(ids: readonly number[], bilder: boolean): Promise<void> {
    return this.#delete('massnahmen', ids, bilder && ['mnbilder', 'qcmnbilder', 'zbmnbilder']);
  }

  delEquipment(ids: readonly number[], bilder: boolean): Promise<void> {
    return this.#delete('equipment', ids, bilder && ['eqbilder']);
  }

  /** Meters have no pictures. */
  delEnergie(ids: readonly number[]): Promise<void> {
    return this.#delete('energie', ids, false);
  }

  async delInventur(ids: readonly number[]): Promise<void> {
    await this.#db.querybatch([
      qb.deleteFrom('vrk_equipment_inventur').where('id', 'in', among(ids)),
      qb.deleteFrom('vrk_equipment_inventur_detail').where('inventur_id', 'in', among(ids)),
    ]);
  }

  async #delete(
    kind: ElementKind,
    ids: readonly number[],
    pictures: false | readonly RecordPictures[],
  ): Promise<void> {
    const bilder = pictures || [];
    const queued: BatchElement[] = bilder.map((each) => dequeueRecords(each, ids));
    await this.#db.querybatch([...deletions(kind, ids), ...queued]);
    // the records are gone by now: a file that stays behind is no failure
    for (const each of bilder)
      await this.#pictures.delBilder(each, ids).catch((error) => log(`delBilder ${each}`, error));
  }
}
