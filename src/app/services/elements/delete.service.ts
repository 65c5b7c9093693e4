import { inject, Injectable } from '@angular/core';

import { DbService } from '../db/db.service';
import { among, type BatchElement, qb } from '../db/statements';
import { withoutMarks } from '../inventories/marks';
import { deleteResults } from '../inventories/results';
import { log } from '../log';
import { Pictures } from '../pictures/pictures.service';
import { dequeue } from '../pictures/queue';
import { deletions } from './deletions';
import { photosOfAnswers, type Places, withAllBelow } from './entries-lost';
import { ELEMENTS, type ModuleKind, PLACE_KINDS, PLACES, type RecordPictures } from './kinds';
import { withoutForms } from '../unfinished/left-forms';
import { withoutNotes } from './notes';

/**
 * Deletes records on this device with their field values and pictures: all of it or, with a failure,
 * nothing.
 */
@Injectable({ providedIn: 'root' })
export class ElementDeletion {
  readonly #db = inject(DbService);
  readonly #pictures = inject(Pictures);

  /** With everything below them. After objects were deleted, `getObjekteArray` has to follow. */
  async deletePlaces(chosen: Partial<Places>): Promise<void> {
    const { found, photos } = await this.#db.transaction(async (tx) => {
      const all = await withAllBelow(tx, chosen);
      const answered = await photosOfAnswers(tx, all);
      await tx.querybatch([
        ...PLACE_KINDS.flatMap((kind) => deletions(kind, all[kind], PLACES[kind].bilder)),
        ...PLACE_KINDS.map((kind) => withoutForms(kind, all[kind])),
        ...unlink(all),
        // the server would take the device's id of the place for another one's
        dequeue(answered),
      ]);
      return { found: all, photos: answered };
    });
    for (const kind of PLACE_KINDS) await this.#delFiles(PLACES[kind].bilder, found[kind]);
    await this.#pictures.delete(photos).catch((error) => log('delete', error));
  }

  /** What inventories have counted of items that were made here goes too. */
  async deleteRecords(kind: ModuleKind, ids: readonly number[]): Promise<void> {
    const { bilder } = ELEMENTS[kind];
    await this.#db.querybatch([
      ...deletions(kind, ids, bilder),
      withoutForms(kind, ids),
      ...(kind === 'equipment' ? deleteResults(ids) : []),
    ]);
    await this.#delFiles(bilder, ids);
  }

  async deleteInventories(ids: readonly number[]): Promise<void> {
    await this.#db.querybatch([
      qb.deleteFrom('vrk_equipment_inventur').where('id', 'in', among(ids)),
      qb.deleteFrom('vrk_equipment_inventur_detail').where('inventur_id', 'in', among(ids)),
      withoutMarks(ids),
      withoutNotes('inventur', ids),
    ]);
  }

  /** The records are gone by now: a file that stays behind is no failure. */
  async #delFiles(bilder: readonly RecordPictures[], ids: readonly number[]): Promise<void> {
    for (const each of bilder)
      await this.#pictures.delBilder(each, ids).catch((error) => log(`delBilder ${each}`, error));
  }
}

/** Installations and components outlive the building or room that they stand in. */
function unlink({ gebaeude, raeume }: Places): BatchElement[] {
  return [
    qb.updateTable('vrk_anlagen').set({ geb_id: 0 }).where('geb_id', 'in', among(gebaeude)),
    qb.updateTable('vrk_anlagen').set({ raum_id: 0 }).where('raum_id', 'in', among(raeume)),
    qb.updateTable('vrk_anlagen_teile').set({ raum_id: 0 }).where('raum_id', 'in', among(raeume)),
  ];
}
