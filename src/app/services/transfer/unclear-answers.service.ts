import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Store } from '../../platform/store';
import { DbService } from '../db/db.service';
import { log } from '../tools/log';
import { listed, recordName, SENT, type SentKind } from './record-names';

const KEY = 'antwort_unklar';

/** Records on the device, by kind. */
export type RecordIds = Partial<Record<SentKind, Iterable<number>>>;

type Marks = Partial<Record<SentKind, readonly number[]>>;

/**
 * New records that were sent without a clear answer: a server error, a cut line, the end of the app.
 * The server may have stored them, and takes what is sent again for another record. So whoever sends
 * them once more has to know.
 */
@Injectable({ providedIn: 'root' })
export class UnclearAnswers {
  readonly #db = inject(DbService);
  readonly #store = inject(Store);
  readonly #translate = inject(TranslateService);

  /** The ids of all such records of a kind. */
  async ids(kind: SentKind): Promise<ReadonlySet<number>> {
    return new Set((await this.#open())[kind]);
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
    const open = await this.#open();
    const names: string[] = [];
    for (const kind of kindsIn(open)) {
      const chosen = new Set(records[kind]);
      const ids = open[kind]!.filter((id) => chosen.has(id));
      names.push(...(await this.#names(kind, ids)));
    }
    return names.length
      ? this.#translate.instant('GENERAL.ALERTS.upload.unclear', { names: listed(names) })
      : '';
  }

  /**
   * Call it before new records leave: should the app end, they are marked. Completes with those that
   * were not marked before, which `clear` takes back when the server has refused the request.
   */
  async mark(kind: SentKind, ids: readonly number[]): Promise<number[]> {
    if (!ids.length) return [];
    const marked = await this.ids(kind);
    const added = ids.filter((id) => !marked.has(id));
    await this.#set({ ...this.#marks(), [kind]: [...marked, ...added] });
    return added;
  }

  /** The server has named them, or has surely not stored them. */
  async clear(kind: SentKind, ids: readonly number[]): Promise<void> {
    const marks = this.#marks();
    const gone = new Set(ids);
    const rest = (marks[kind] ?? []).filter((id) => !gone.has(id));
    if (rest.length !== (marks[kind]?.length ?? 0)) await this.#set({ ...marks, [kind]: rest });
  }

  /** Forgets those that were deleted, or have got their server id just before the app ended. */
  async #open(): Promise<Marks> {
    for (const kind of kindsIn(this.#marks())) {
      const marked = this.#marks()[kind]!;
      const { table, key } = SENT[kind];
      const { rows } = await this.#db.query<{ id: number }>({
        sql: `SELECT ${key} AS id FROM ${table}
          WHERE coalesce(online_id, 0) = 0 AND ${key} IN (SELECT value FROM json_each(?))`,
        parameters: [JSON.stringify(marked)],
      });
      const there = new Set(rows.map(({ id }) => id));
      await this.clear(
        kind,
        marked.filter((id) => !there.has(id)),
      );
    }
    return this.#marks();
  }

  async #names(kind: SentKind, ids: readonly number[]): Promise<string[]> {
    const { table, key } = SENT[kind];
    const { rows } = await this.#db.query<Record<string, unknown>>({
      sql: `SELECT * FROM ${table} WHERE ${key} IN (SELECT value FROM json_each(?))`,
      parameters: [JSON.stringify(ids)],
    });
    return rows.map((row) => recordName(this.#translate, kind, row));
  }

  #marks(): Marks {
    return JSON.parse(this.#store.get(KEY) || '{}') as Marks;
  }

  /** Where nothing can be stored the marks last as long as the app, and the upload goes on. */
  async #set(marks: Marks): Promise<void> {
    const open = Object.fromEntries(Object.entries(marks).filter(([, ids]) => ids.length));
    await this.#store.set(KEY, JSON.stringify(open)).catch((error) => log(KEY, error));
  }
}

/** An update of the app may have taken a kind away. */
function kindsIn(marks: Marks): SentKind[] {
  return (Object.keys(marks) as SentKind[]).filter((kind) => kind in SENT);
}
