import { inject, Injectable } from '@angular/core';

import { type Db, DbService } from '../../db/db.service';
import type { CheckRecord } from '../../evaluation/checks/checks';
import { Pictures } from '../../pictures/pictures.service';
import { assessedInstallations } from './assessment-elements';
import { zbbildertasks } from './assessment-pictures';
import { removeChecks } from './check-removal';

/** Deletes evaluations on this device with all that was found in them, and all photos. */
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
    return this.#delete('zustandsbewertung', ids, async (tx) =>
      zbbildertasks(tx, [], await assessedInstallations(tx, ids)),
    );
  }

  /**
   * For what the server doesn't take. Faults and defects stay: they go up from their own lists. `before`
   * is part of the deletion.
   */
  remove(
    record: CheckRecord,
    ids: readonly number[],
    before?: (tx: Db) => Promise<unknown>,
  ): Promise<void> {
    return this.#delete(record, ids, before, ['massnahmen']);
  }

  async #delete(
    record: CheckRecord,
    ids: readonly number[],
    before?: (tx: Db) => Promise<unknown>,
    findings?: Parameters<typeof removeChecks>[3],
  ): Promise<void> {
    const removeFiles = await this.#db.transaction(async (tx) => {
      await before?.(tx);
      return removeChecks(tx, record, ids, findings);
    });
    await removeFiles(this.#pictures);
  }
}
