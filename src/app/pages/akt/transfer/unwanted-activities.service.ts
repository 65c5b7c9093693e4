import { inject, Injectable } from '@angular/core';

import { type Db, DbService } from '../../../services/db/db.service';
import { log } from '../../../services/log';
import { Pictures } from '../../../services/pictures/pictures.service';
import { dequeue, ofEvaluations } from '../../../services/pictures/queue';
import { UnwantedChecks } from '../../../services/transfer/evaluations/unwanted-checks.service';
import type { Loss, Unwanted } from '../../../services/transfer/upload/unwanted.service';
import type { NamedRecord, UploadResults } from '../../../services/transfer/upload/upload-results';
import type { AktItem, Tour } from '../akt-items';
import { recordOf } from './akt-load';
import { putActivitiesAway } from './put-away';

/** Activities that the server's whole answer left out, or their checks. */
@Injectable({ providedIn: 'root' })
export class UnwantedActivities {
  readonly #checks = inject(UnwantedChecks);
  readonly #db = inject(DbService);
  readonly #pictures = inject(Pictures);

  async of(
    items: readonly AktItem[],
    tours: readonly Tour[],
    results: UploadResults,
  ): Promise<Unwanted[]> {
    const found: Unwanted[] = [];
    // a service check has several parts
    for (const item of new Map(items.map((each) => [each.id, each])).values()) {
      const { id, name, akt_ref } = item;
      const record = recordOf(item);
      const check = record && results.of({ kind: record, id: akt_ref });
      if (!results.leftOut('akt', id) && !(record && results.leftOut(record, akt_ref))) continue;
      const activity: NamedRecord = { kind: 'akt', id, name };
      const away = (tx: Db) => putActivitiesAway(tx, [id], tours);
      found.push({
        records: check ? [activity, check] : [activity],
        ...(record
          ? await this.#checks.one(record, akt_ref, away)
          : { ...(await this.#loss(id)), remove: () => this.#remove(id, away) }),
      });
    }
    return found;
  }

  async #loss(id: number): Promise<Loss> {
    const { rows } = await this.#db.query<Omit<Loss, 'measures'>>({
      sql: `SELECT
        (SELECT count(*) FROM vrk_tx_questions JOIN vrk_tx USING (tx_id) WHERE akt_id = ?1
          AND (txq_bt = 1 OR txq_value <> '' OR txq_bemerkung <> '')) AS answers,
        (SELECT count(*) FROM bilder_protokoll
          WHERE tp = 'txbilder' AND tosend = 0 AND objekt_id = ?1) AS photos,
        (SELECT count(*) FROM vrk_stoerung WHERE akt_id = ?1) +
          (SELECT count(*) FROM vrk_mangel WHERE akt_id = ?1) AS found`,
      parameters: [id],
    });
    return { ...rows[0], measures: 0 };
  }

  async #remove(id: number, away: (tx: Db) => Promise<void>): Promise<void> {
    const photos = await this.#db.transaction(async (tx) => {
      // those that are due come from an earlier upload, and the server waits for them
      const waiting = ofEvaluations(['txbilder'], [id]).where('tosend', '=', 0);
      const { rows } = await tx.query(waiting);
      await tx.querybatch([dequeue(rows)]);
      await away(tx);
      return rows;
    });
    // the activity is gone by now: a file that stays behind is no failure
    await this.#pictures.delete(photos).catch((error) => log('UnwantedActivities', error));
  }
}
