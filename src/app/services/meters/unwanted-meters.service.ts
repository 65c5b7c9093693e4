import { inject, Injectable } from '@angular/core';

import { DbService } from '../db/db.service';
import type { Row } from '../db/schema';
import { among, qb } from '../db/statements';
import { ElementDeletion } from '../elements/delete.service';
import { Server } from '../server/call';
import { Locks } from '../server/locks';
import { sentRecords } from '../transfer/download/sent-records';
import type { Unwanted } from '../transfer/upload/unwanted.service';
import type { UploadResults } from '../transfer/upload/upload-results';
import { newReadings } from './readings';

type Meter = Pick<Row<'vrk_energie'>, 'id' | 'online_id' | 'objekt_id' | 'verbrauch'>;

/** Meters that were deleted on the server: no upload takes their readings any more. */
@Injectable({ providedIn: 'root' })
export class UnwantedMeters {
  readonly #db = inject(DbService);
  readonly #deletion = inject(ElementDeletion);
  readonly #locks = inject(Locks);
  readonly #server = inject(Server);

  /** Fails where an answer is missing: nothing is deleted in ignorance. */
  async of(ids: readonly number[], results: UploadResults): Promise<Unwanted[]> {
    const meters = await this.#known(ids.filter((id) => results.leftOut('energie', id)));
    const there = meters.length ? await this.#there(meters) : new Set();
    return meters
      .filter(({ online_id }) => !there.has(online_id))
      .flatMap(({ id, verbrauch }) => {
        const readings = newReadings(verbrauch);
        // nobody could say what would be lost
        if (!readings) return [];
        return {
          records: [results.of({ kind: 'energie', id })!],
          readings: readings.length,
          remove: () => this.#deletion.deleteRecords('energie', [id]),
        };
      });
  }

  async #known(ids: readonly number[]): Promise<Meter[]> {
    const meters = qb
      .selectFrom('vrk_energie')
      .select(['id', 'online_id', 'objekt_id', 'verbrauch']);
    return (await this.#db.query(meters.where('id', 'in', among(ids)).where('online_id', '>', 0)))
      .rows;
  }

  /**
   * The server ids of those that it still has. It hands out none that a colleague works on, and the search
   * finds none that was moved: only all of it together tells.
   */
  async #there(meters: readonly Meter[]): Promise<ReadonlySet<unknown>> {
    const ids = meters.map(({ online_id }) => online_id!);
    const held = await this.#locks.takenOver('energie', ids);
    const { dataeq } = await sentRecords(this.#server, 'downloadEnergie', ids);
    const found = [...dataeq];
    for (const objekt_id of new Set(meters.map((meter) => meter.objekt_id))) {
      const all = { objekt_id, gebaeude_id: 0, bezeichnung: '', e_datensammler: '' };
      const options = { tested: true, lists: ['eq'] } as const;
      const { eq } = await this.#server.call<{ eq: typeof dataeq }>('loadEnergie', all, options);
      found.push(...eq);
    }
    return new Set([...held, ...found.map(({ id }) => Number(id))]);
  }
}
