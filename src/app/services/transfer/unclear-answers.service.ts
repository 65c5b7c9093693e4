import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../db/db.service';
import { addNotes, noted, removeNotes } from '../elements/notes';
import { listed, recordName, SENT, type SentKind } from './record-names';

/** Records on the device, by kind. */
export type RecordIds = Partial<Record<SentKind, Iterable<number>>>;

/**
 * New records that were sent without a clear answer: a server error, a cut line, the end of the app.
 * The server may have stored them, and takes what is sent again for another record. So whoever sends
 * them once more has to know.
 */
@Injectable({ providedIn: 'root' })
export class UnclearAnswers {
  readonly #db = inject(DbService);
  readonly #translate = inject(TranslateService);

  /** The ids of all such records of a kind. */
  async ids(kind: SentKind): Promise<ReadonlySet<number>> {
    return new Set((await this.#rows(kind)).map((row) => Number(row[SENT[kind].key])));
  }

  /** Rows of a list, each with whether it is such a record. */
  async told<Row extends { readonly id: number }>(
    kind: SentKind,
    rows: readonly Row[],
  ): Promise<(Row & { unclear: boolean })[]> {
    const ids = await this.ids(kind);
    return rows.map((row) => ({ ...row, unclear: ids.has(row.id) }));
  }

  /** The text to show before these records go up; empty when all answers were clear. */
  async warning(records: RecordIds): Promise<string> {
    const names: string[] = [];
    for (const kind of Object.keys(records) as SentKind[]) {
      const chosen = new Set(records[kind]);
      if (!chosen.size) continue;
      const rows = await this.#rows(kind);
      const open = rows.filter((row) => chosen.has(Number(row[SENT[kind].key])));
      names.push(...open.map((row) => recordName(this.#translate, kind, row)));
    }
    return names.length
      ? this.#translate.instant('GENERAL.ALERTS.upload.unclear', { names: listed(names) })
      : '';
  }

  /**
   * Call it before new records leave: should the app end, they are marked. Completes with those that
   * were not marked before, which `clear` takes back when the server has refused the request. Where it
   * fails nothing may leave: the answer couldn't be stored either.
   */
  async mark(kind: SentKind, ids: readonly number[]): Promise<number[]> {
    if (!ids.length) return [];
    const marked = await noted(this.#db, 'unclear', kind);
    const added = ids.filter((id) => !marked.has(id));
    if (added.length) await this.#db.query(addNotes('unclear', kind, added));
    return added;
  }

  /** The server has named them, or has surely not stored them. */
  async clear(kind: SentKind, ids: readonly number[]): Promise<void> {
    if (ids.length) await this.#db.query(removeNotes('unclear', kind, ids));
  }

  /** One with a server id has got it just before the app ended. */
  async #rows(kind: SentKind): Promise<Record<string, unknown>[]> {
    const { table, key } = SENT[kind];
    const { rows } = await this.#db.query<Record<string, unknown>>({
      sql: `SELECT * FROM ${table} WHERE coalesce(online_id, 0) = 0 AND ${key} IN
        (SELECT record_id FROM lokal_notes WHERE kind = ? AND note = 'unclear') ORDER BY ${key}`,
      parameters: [kind],
    });
    return rows;
  }
}
