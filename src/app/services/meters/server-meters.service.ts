import { inject, Injectable } from '@angular/core';

import type { Entries } from '../../platform/sqlite/records';
import { Server } from '../server/call';
import { Requests } from '../server/request';
import type { Meter } from './meters';
import { postedReading, type Reading } from './readings';

/** A meter that only the server has, and what it sent of it. */
export interface SentMeter {
  readonly meter: Meter;
  readonly reply: Entries;
  readonly spez: readonly Entries[];
}

type Reply = Entries & { readonly spez?: readonly Entries[] | null };

/** The server may send them as texts. */
const NUMBERS = [
  'id',
  'objekt_id',
  'geb_id',
  'raum_id',
  'anlage_id',
  'adress_id',
  'tech_id',
  'tech_id2',
  'e_usererstellt',
] as const;

/** Meters that are read while nobody has taken them over. */
@Injectable({ providedIn: 'root' })
export class ServerMeters {
  readonly #requests = inject(Requests);
  readonly #server = inject(Server);

  /** The meter with this code; nothing when that is another one than the wanted. */
  async find(barcode: string | null, id?: number): Promise<SentMeter | undefined> {
    // the server would find one of those without a code
    if (!barcode) return undefined;
    const { eq } = await this.#server.call<{ eq?: Reply | false | null }>(
      'loadEnergie',
      { barcode },
      { tested: true },
    );
    if (!eq || (id && Number(eq['id']) !== id)) return undefined;
    const { spez, ...reply } = eq;
    const numbers = Object.fromEntries(NUMBERS.map((name) => [name, Number(reply[name]) || 0]));
    const meter = { ...reply, ...numbers, online_id: numbers['id'] } as unknown as Meter;
    return { meter, reply, spez: spez ?? [] };
  }

  /** Completes with the reading as the server knows it. Without an id in the reply it doesn't. */
  async post(e_id: number, reading: Reading): Promise<Reading> {
    const verbrauch = postedReading(reading);
    const body = { e_id, verbrauch };
    const { id } = await this.#server.call<{ id?: number | string }>(
      'uploadVerbrauchEnergie',
      {},
      { body, tested: true },
    );
    if (!Number(id)) throw this.#requests.failure('incomplete');
    return { ...verbrauch, online_id: id! };
  }
}
