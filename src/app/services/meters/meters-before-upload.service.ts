import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { Entries } from '../../platform/sqlite/records';
import { type Db, DbService } from '../db/db.service';
import type { Row } from '../db/schema';
import { among, qb } from '../db/statements';
import { changedHere } from '../records/server-notes';
import { Server } from '../server/call';
import { type SentRecords, sentRecords } from '../transfer/download/sent-records';
import { LeftOut } from '../transfer/upload/left-out.service';
import type { UploadResults } from '../transfer/upload/upload-results';
import { meterDelivery } from './meter-delivery';
import { meterName, saveReadings } from './meters';
import { readingText } from './reading-text';
import {
  type Contradiction,
  contradictions,
  leaving,
  type Reading,
  readingsIn,
  recounted,
  withNew,
} from './readings';

type StoredMeter = Pick<
  Row<'vrk_energie'>,
  'id' | 'online_id' | 'e_faktor' | 'verbrauch' | 'e_bezeichnung' | 'e_datensammler'
>;

/** Meters take the place of what the server has, with all readings in them. */
@Injectable({ providedIn: 'root' })
export class MetersBeforeUpload {
  readonly #db = inject(DbService);
  readonly #leftOut = inject(LeftOut);
  readonly #server = inject(Server);
  readonly #translate = inject(TranslateService);

  /**
   * The readings of others come to the meters, and those from here whose upload got no answer. Of a
   * meter that was only read, all else becomes as the server has it by now. Completes with those that may
   * go up; of the others the results say why they stay.
   */
  async settle(ids: readonly number[], results: UploadResults): Promise<readonly number[]> {
    const known = (await this.#meters(this.#db, ids)).flatMap(({ online_id }) => online_id || []);
    const reply = known.length
      ? await sentRecords(this.#server, 'downloadEnergie', known)
      : { dataeq: [] };
    const stay = await this.#db.transaction((tx) => this.#bring(tx, ids, reply));
    const unknown = [];
    for (const [meter, contradiction] of stay) {
      const record = { kind: 'energie', id: meter.id, name: meterName(meter) } as const;
      if (!contradiction) {
        unknown.push({ record, online_id: meter.online_id });
        continue;
      }
      const name = `${record.name} (${this.#against(contradiction)})`;
      const why = this.#translate.instant('ENERGIE.refused');
      results.set({ ...record, name }, { is: 'refused', why });
    }
    await this.#leftOut.settle(unknown, results);
    const staying = new Set([...stay.keys()].map(({ id }) => id));
    return ids.filter((id) => !staying.has(id));
  }

  /** "hier 1.482,00 am 05.01.2027, dort 1.490,00 am 06.01.2027" */
  #against([own, other]: Contradiction): string {
    const entry = (where: string, reading: Reading) =>
      `${this.#translate.instant(`ENERGIE.${where}`)} ${readingText(this.#translate, reading)}`;
    return [entry('here', own), entry(Number(other.online_id) ? 'there' : 'here', other)].join(
      ', ',
    );
  }

  async #meters(db: Db, ids: readonly number[]): Promise<StoredMeter[]> {
    const meters = qb
      .selectFrom('vrk_energie')
      .select(['id', 'online_id', 'e_faktor', 'verbrauch', 'e_bezeichnung', 'e_datensammler'])
      .where('id', 'in', among(ids));
    return (await db.query(meters)).rows;
  }

  /** Yields those that stay, with what contradicts there; nothing where the server hasn't told enough. */
  async #bring(
    tx: Db,
    ids: readonly number[],
    { dataeq, spezeq }: SentRecords,
  ): Promise<ReadonlyMap<StoredMeter, Contradiction | undefined>> {
    const meters = await this.#meters(tx, ids);
    const changed = await changedHere(tx, 'energie', ids);
    const read = new Set(meters.flatMap((each) => (changed.has(each.id) ? [] : each.online_id)));
    const unchanged = dataeq.filter((meter) => read.has(Number(meter['id'])));
    await meterDelivery({ dataeq: unchanged, spezeq }, 'energie').store(tx, new Set());
    const sent = new Map(dataeq.map((meter) => [Number(meter['id']), meter]));
    const stay = new Map<StoredMeter, Contradiction | undefined>();
    for (const meter of meters) {
      const { id, online_id, e_faktor, verbrauch } = meter;
      const entries = sent.get(online_id!);
      const there = online_id ? readingsOf(entries) : [];
      const here = readingsIn(verbrauch);
      if (!there) {
        // nobody can tell what would be lost
        if (here) stay.set(meter, undefined);
        await saveReadings(tx, id, verbrauch ?? '', false);
        continue;
      }
      const faktor = entries && read.has(online_id!) ? `${entries['e_faktor']}` : e_faktor;
      const now = recounted(withNew(there, here ?? []), faktor);
      const [contradiction] = contradictions(now);
      if (contradiction) stay.set(meter, contradiction);
      const readings = contradiction ? now : leaving(now);
      await saveReadings(tx, id, JSON.stringify(readings), false);
    }
    return stay;
  }
}

/** Nothing when the server doesn't hand them out, or nobody can read them. */
function readingsOf(meter: Entries | undefined): Reading[] | undefined {
  const verbrauch = meter?.['verbrauch'];
  return verbrauch === undefined ? undefined : readingsIn(verbrauch as string | null);
}
