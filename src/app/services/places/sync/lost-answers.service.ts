import { inject, Injectable } from '@angular/core';

import { DbService } from '../../db/db.service';
import { qb } from '../../db/statements';
import type { KindInObject } from '../../elements/deletions';
import { PLACES } from '../../elements/kinds';
import { ObjectInfo } from '../../server/object-info';
import type { Entry, PlacesReply } from '../../server/object-info-rows';
import { log } from '../../tools/log';
import { type PlaceRow, withIds } from '../../elements/rows';
import { NewIds } from './new-ids.service';
import { RecordPost } from '../../transfer/record-post.service';
import type { IdPair } from '../../transfer/id-pairs';
import { UnclearAnswers } from '../../transfer/unclear-answers.service';

/**
 * How a place is known again, each kind after those that it lies in. Rooms find their floors by the
 * second look only.
 */
const LOOKS: readonly [KindInObject, keyof PlacesReply, ...string[]][] = [
  ['gebaeude', 'geb', 'objekt_id', 'bezeichnung'],
  ['raeume', 'raum', 'objekt_id', 'geschoss', 'bezeichnung'],
  ['raeume', 'raum', 'objekt_id', 'geschoss', 'bezeichnung'],
  ['anlagen', 'anlagen', 'objekt_id', 'raum_id', 'name'],
  ['teile', 'teile', 'anlage_id', 'bezeichnung'],
];

/**
 * Makes up for answers that never came: in an object that is out for data collection, what the server
 * has and this device doesn't know can only be what it sent itself. It goes up as a change then.
 */
@Injectable({ providedIn: 'root' })
export class LostAnswers {
  readonly #db = inject(DbService);
  readonly #info = inject(ObjectInfo);
  readonly #newIds = inject(NewIds);
  readonly #post = inject(RecordPost);
  readonly #unclear = inject(UnclearAnswers);

  /** Never fails: what isn't found stays unclear, and the user is asked. */
  async find(objekte: readonly number[]): Promise<void> {
    await this.#post
      .alone(async () => {
        const kinds = new Set(LOOKS.map(([kind]) => kind));
        const open = await Promise.all(Array.from(kinds, (kind) => this.#unclear.ids(kind)));
        if (!objekte.length || !open.some(({ size }) => size)) return;
        const reply = await this.#info.places(objekte);
        for (const [kind, list, ...columns] of LOOKS)
          await this.#look(kind, reply[list] ?? [], columns);
      })
      .catch((error) => log('LostAnswers', error));
  }

  async #look(
    kind: KindInObject,
    entries: readonly Entry[],
    columns: readonly string[],
  ): Promise<void> {
    const open = await this.#unclear.ids(kind);
    if (!open.size) return;
    const { rows } = await this.#db.query(withIds(kind, [...open]));
    const known = await this.#known(kind);
    const key = (row: object) =>
      JSON.stringify(columns.map((name) => String((row as Entry)[name] ?? '')));
    const unknown = new Map<string, Entry[]>();
    for (const entry of entries.filter(({ id }) => !known.has(Number(id))))
      unknown.set(key(entry), [...(unknown.get(key(entry)) ?? []), entry]);
    const found: PlaceRow[] = [];
    const pairs: IdPair[] = [];
    for (const row of rows) {
      // which of two that look the same doesn't matter: all of the record goes up again
      const entry = unknown.get(key(row))?.shift();
      if (!entry) continue;
      found.push(row);
      const neuGeschossID = Number(entry['geschoss']) || 0;
      pairs.push({ altID: row.id, neuID: Number(entry['id']), neuGeschossID });
    }
    if (!pairs.length) return;
    await this.#newIds.take({ kind, rows: found }, pairs, { tosend: false, deletespez: false });
    await this.#unclear.clear(
      kind,
      found.map(({ id }) => id),
    );
  }

  async #known(kind: KindInObject): Promise<ReadonlySet<number>> {
    const table = PLACES[kind].table as 'vrk_raumbuch';
    const { rows } = await this.#db.query(
      qb.selectFrom(table).select('online_id').where('online_id', '>', 0),
    );
    return new Set(rows.map(({ online_id }) => online_id));
  }
}
