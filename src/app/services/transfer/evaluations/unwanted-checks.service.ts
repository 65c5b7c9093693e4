import { inject, Injectable } from '@angular/core';

import { type Db, DbService } from '../../db/db.service';
import { columnsOf } from '../../db/schema';
import { ELEMENTS } from '../../elements/kinds';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import { sqlList } from '../../pictures/kinds';
import type { Loss, Unwanted } from '../upload/unwanted.service';
import type { UploadResults } from '../upload/upload-results';
import { CheckDeletion } from './check-deletion.service';
import { findingsIn, idsOf } from './findings';

/** Evaluations that the server's whole answer left out. */
@Injectable({ providedIn: 'root' })
export class UnwantedChecks {
  readonly #db = inject(DbService);
  readonly #deletion = inject(CheckDeletion);

  async of(
    record: CheckRecord,
    ids: readonly number[],
    results: UploadResults,
  ): Promise<Unwanted[]> {
    const leftOut = ids.filter((id) => results.leftOut(record, id));
    return Promise.all(
      leftOut.map(async (id) => ({
        records: [results.of({ kind: record, id })!],
        ...(await this.one(record, id)),
      })),
    );
  }

  /** What goes with a check. `before` is part of its deletion. */
  async one(record: CheckRecord, id: number, before?: (tx: Db) => Promise<unknown>) {
    return {
      ...(await this.#loss(record, id)),
      remove: () => this.#deletion.remove(record, [id], before),
    };
  }

  async #loss(record: CheckRecord, id: number): Promise<Loss> {
    const { below, fragenbilder } = CHECKS[record];
    const found = await findingsIn(this.#db, record, [id]);
    const measures = idsOf(found, 'massnahmen');
    const answers = below
      .filter(({ table }) => (columnsOf(table) as string[]).includes('jein'))
      .map(
        ({ table, check }) => `(SELECT count(*) FROM ${table} WHERE ${check} = ?1
          AND (punkte >= 0 OR jein <> '' OR bemerkung <> ''))`,
      );
    const photos = `SELECT count(*) FROM bilder_protokoll WHERE tosend = 0 AND (
      (tp IN (${sqlList(fragenbilder)}) AND objekt_id = ?1) OR
      (tp IN (${sqlList(ELEMENTS.massnahmen.bilder)})
        AND lokalid IN (SELECT value FROM json_each(?2))))`;
    const { rows } = await this.#db.query<{ answers: number; photos: number }>({
      sql: `SELECT ${answers.join(' + ')} AS answers, (${photos}) AS photos`,
      parameters: [id, JSON.stringify(measures)],
    });
    return { ...rows[0], measures: measures.length, found: found.length - measures.length };
  }
}
