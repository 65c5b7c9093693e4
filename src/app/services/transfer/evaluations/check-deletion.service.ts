import { inject, Injectable } from '@angular/core';

import { type Db, DbService } from '../../db/db.service';
import { deletions } from '../../elements/deletions';
import { ELEMENTS } from '../../elements/kinds';
import { type CheckRecord, CHECKS } from '../../evaluation/checks';
import { Pictures } from '../../pictures/pictures.service';
import { dequeue, ofEvaluations } from '../../pictures/queue';
import { log } from '../../tools/log';
import { zbbildertasks } from '../assessment-pictures';
import { assessedInstallations } from './assessment-elements';
import { deleteChecks, FINDINGS, findingsIn, idsOf } from './findings';

/**
 * Deletes evaluations on this device with all that was found in them, and all photos: what no list
 * shows any more would count as unsent for ever.
 */
@Injectable({ providedIn: 'root' })
export class CheckDeletion {
  readonly #db = inject(DbService);
  readonly #pictures = inject(Pictures);

  delQC(ids: readonly number[]): Promise<void> {
    return this.#delete('quickcheck', ids);
  }

  delQS(ids: readonly number[]): Promise<void> {
    return this.#delete('servicecheck', ids);
  }

  /** Photos of its installations stay. Nothing else would have them sent, so they are due then. */
  delZB(ids: readonly number[]): Promise<void> {
    return this.#delete('assessment', ids, async (tx) =>
      zbbildertasks(tx, [], await assessedInstallations(tx, ids)),
    );
  }

  async #delete(
    record: CheckRecord,
    ids: readonly number[],
    before?: (tx: Db) => Promise<unknown>,
  ): Promise<void> {
    const { found, photos } = await this.#db.transaction(async (tx) => {
      await before?.(tx);
      const found = await findingsIn(tx, record, ids);
      const photos = (await tx.query(ofEvaluations(CHECKS[record].fragenbilder, ids))).rows;
      await tx.querybatch([
        ...FINDINGS.flatMap((kind) => deletions(kind, idsOf(found, kind), ELEMENTS[kind].bilder)),
        dequeue(photos),
        ...deleteChecks(record, ids),
      ]);
      return { found, photos };
    });
    // the records are gone by now: a file that stays behind is no failure
    const told = (error: unknown) => log('CheckDeletion', error);
    for (const kind of FINDINGS)
      for (const bilder of ELEMENTS[kind].bilder)
        await this.#pictures.delBilder(bilder, idsOf(found, kind)).catch(told);
    await this.#pictures.delete(photos).catch(told);
  }
}
