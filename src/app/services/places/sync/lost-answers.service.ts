import { inject, Injectable } from '@angular/core';

import { DbService } from '../../db/db.service';
import { qb } from '../../db/statements';
import type { KindInObject } from '../../elements/deletions';
import { PLACES } from '../../elements/kinds';
import { noted } from '../../elements/notes';
import type { PlaceRow } from '../../elements/rows';
import { NEW, OBJECT_OF, OUT } from '../../elements/upload-state';
import { FIRST_LOCAL_ID } from '../../server/ids';
import type { Matches, There } from '../../transfer/before/known-again';
import type { UnclearRecord } from '../../transfer/before/unclear-answers.service';
import { ObjectInfo } from '../collection/object-info';
import { findPlaces } from './known-places';
import { NewIds } from './new-ids.service';

const KINDS = ['gebaeude', 'raeume', 'anlagen', 'teile'] as const;

/** An object, and whether it is out for data collection. */
interface Lying {
  readonly objekt: number;
  readonly collected: 0 | 1;
}

/** The server knows nothing in an object that is new to it too. */
const isOnServer = (objekt: number) => objekt > 0 && objekt < FIRST_LOCAL_ID;

/** Finds places whose upload had no clear answer in what the server has of their objects. */
@Injectable({ providedIn: 'root' })
export class LostAnswers {
  readonly #db = inject(DbService);
  readonly #info = inject(ObjectInfo);
  readonly #newIds = inject(NewIds);

  async find(records: readonly UnclearRecord[]): Promise<Matches> {
    const objects = new Map<UnclearRecord, readonly number[]>();
    for (const kind of KINDS) {
      const lying = await this.#lying(kind);
      for (const record of records.filter((each) => each.kind === kind)) {
        // it can have been moved since it went up
        const sentIn = record.sent.map(({ objekt_id }) => Number(objekt_id));
        const all = [lying.get(record.id)?.objekt ?? 0, ...sentIn].filter(isOnServer);
        if (all.length) objects.set(record, all);
      }
    }
    if (!objects.size) return new Map();
    const reply = await this.#info.places([...new Set([...objects.values()].flat())]);
    const known = await Promise.all(KINDS.map(async (kind) => [kind, await this.#known(kind)]));
    const sought = [...objects.keys()];
    const own = await this.#own();
    const alone = new Set(
      sought.filter((record) => objects.get(record)!.every((id) => own.has(id))),
    );
    return findPlaces(sought, reply, Object.fromEntries(known), alone);
  }

  /**
   * Gives places the ids that they have on the server: they go up as changes then. In an object that is
   * out nothing needs a mark for it.
   */
  async take(found: readonly (readonly [UnclearRecord, There])[]) {
    for (const kind of KINDS) {
      const lying = await this.#lying(kind);
      for (const collected of [0, 1]) {
        const own = found.filter(
          ([{ kind: each, id }]) => each === kind && lying.get(id)?.collected === collected,
        );
        if (!own.length) continue;
        const rows = own.map(([{ row }]) => row as unknown as PlaceRow);
        // a room stays on its floor: it may have been moved here since
        const pairs = own.map(([{ id }, { online_id }]) => ({ altID: id, neuID: online_id }));
        const how = { tosend: false, ...(!collected && { mark: 1 as const }) };
        await this.#newIds.take({ kind, rows }, pairs, how);
      }
    }
  }

  /** The objects of new places. */
  async #lying(kind: KindInObject): Promise<ReadonlyMap<number, Lying>> {
    const objekt = OBJECT_OF[kind];
    const { rows } = await this.#db.query<Lying & { id: number }>({
      sql: `SELECT id, ${objekt} AS objekt, ${objekt} IN ${OUT} AS collected
        FROM ${PLACES[kind].table} WHERE ${NEW}`,
      parameters: [],
    });
    return new Map(rows.map((row) => [row.id, row]));
  }

  /** Objects in which nobody else can have worked since they are out for data collection. */
  async #own(): Promise<ReadonlySet<number>> {
    const late = await noted(this.#db, 'notLocked', 'objekte');
    const { rows } = await this.#db.query<{ id: number }>({
      sql: OUT.slice(1, -1),
      parameters: [],
    });
    return new Set(rows.map(({ id }) => id).filter((id) => !late.has(id)));
  }

  async #known(kind: KindInObject): Promise<ReadonlySet<number>> {
    const places = qb.selectFrom(PLACES[kind].table as 'vrk_raumbuch').select('online_id');
    const { rows } = await this.#db.query(places.where('online_id', '>', 0));
    return new Set(rows.map(({ online_id }) => online_id));
  }
}
