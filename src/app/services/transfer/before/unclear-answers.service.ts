import { inject, Injectable } from '@angular/core';

import type { Entries } from '../../../platform/sqlite/records';
import { DbService } from '../../db/db.service';
import type { Statement } from '../../db/statements';
import { SENT, type SentKind } from '../../elements/kinds';
import { addNotes, type Note, noted, removeUnclear } from '../../elements/notes';
import { SOUGHT } from './known-again';

/** Records on the device, by kind. */
export type RecordIds = Partial<Record<SentKind, Iterable<number>>>;

/** A new record that went up without a clear answer. */
export interface UnclearRecord {
  readonly kind: SentKind;
  readonly id: number;
  /** As it is here now. */
  readonly row: Entries & { readonly id: number };
  /** Read it with `asSent`. */
  readonly sent: readonly Entries[];
}

type Sent = object & { readonly id: number };

/**
 * New records that were sent without a clear answer: a server error, a cut line, the end of the app.
 * The server may have stored them, and takes what is sent again for another record. So they pass
 * `UnclearUploads` before they go up once more.
 */
@Injectable({ providedIn: 'root' })
export class UnclearAnswers {
  readonly #db = inject(DbService);

  /** The ids of all such records of a kind. */
  async ids(kind: SentKind): Promise<ReadonlySet<number>> {
    return new Set((await this.#rows(kind)).map(({ id }) => id));
  }

  /** Rows of a list, each with whether it is such a record. */
  async told<Row extends { readonly id: number }>(
    kind: SentKind,
    rows: readonly Row[],
  ): Promise<(Row & { unclear: boolean })[]> {
    const ids = await this.ids(kind);
    return rows.map((row) => ({ ...row, unclear: ids.has(row.id) }));
  }

  /** Those among the records. */
  async among(records: RecordIds): Promise<UnclearRecord[]> {
    const found: UnclearRecord[] = [];
    for (const kind of Object.keys(records) as SentKind[]) {
      const chosen = new Set(records[kind]);
      const rows = chosen.size ? await this.#rows(kind) : [];
      for (const { versions, ...row } of rows)
        if (chosen.has(row.id))
          found.push({ kind, id: row.id, row, sent: JSON.parse(versions) as Entries[] });
    }
    return found;
  }

  /**
   * Call it before new records leave: should the app end, they are marked. Completes with those that
   * were not marked before, which `clear` takes back when the server has refused the request. Where it
   * fails nothing may leave: the answer couldn't be stored either.
   */
  async mark(kind: SentKind, rows: readonly Sent[]): Promise<number[]> {
    if (!rows.length) return [];
    const marked = await noted(this.#db, 'unclear', kind);
    const added = rows.map(({ id }) => id).filter((id) => !marked.has(id));
    await this.#db.querybatch([addNotes('unclear', kind, added), addVersions(kind, rows)]);
    return added;
  }

  /** The server has named them, or has surely not stored them. */
  async clear(kind: SentKind, ids: readonly number[]): Promise<void> {
    if (ids.length) await this.#db.query(removeUnclear(kind, ids));
  }

  /** One with a server id has got it just before the app ended. */
  async #rows(kind: SentKind) {
    const { table, key } = SENT[kind];
    const { rows } = await this.#db.query<Entries & { id: number; versions: string }>({
      sql: `SELECT record.*, ${key} AS id, versions FROM ${table} AS record JOIN
          (SELECT record_id, max(note = 'unclear') AS open,
            json_group_array(json(substr(note, 6))) FILTER (WHERE note LIKE 'sent %') AS versions
          FROM lokal_notes WHERE kind = ? GROUP BY record_id) ON record_id = ${key}
        WHERE open AND coalesce(online_id, 0) = 0 ORDER BY ${key}`,
      parameters: [kind],
    });
    return rows;
  }
}

/**
 * They may be corrected here before anybody looks for them on the server. `posted …` says the same, but on a
 * nearly full device only these short notes find room, without which new rooms would be there twice.
 */
function addVersions(kind: SentKind, rows: readonly Sent[]): Statement {
  const columns = SOUGHT[kind] ?? [];
  const sent = rows.map((row): [number, Note] => {
    const known = columns.map((name) => [name, (row as unknown as Entries)[name]]);
    return [row.id, `sent ${JSON.stringify(Object.fromEntries(known))}`];
  });
  return {
    sql: `INSERT INTO lokal_notes (kind, record_id, note)
      SELECT ?1, value ->> 0, value ->> 1 FROM json_each(?2)
      EXCEPT SELECT kind, record_id, note FROM lokal_notes WHERE kind = ?1`,
    parameters: [kind, JSON.stringify(columns.length ? sent : [])],
  };
}
