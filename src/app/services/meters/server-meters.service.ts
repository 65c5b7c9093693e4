import { inject, Injectable } from '@angular/core';

import type { Coded } from '../codes/stored-codes';
import type { Db } from '../db/db.service';
import { log } from '../log';
import { Server } from '../server/call';
import { askForCode, recordByCode, serverRecord } from '../server/record-by-code';
import { Requests } from '../server/request';
import { sentRecords } from '../transfer/download/sent-records';
import { stockIsHere } from '../transfer/download/stock-rows';
import { type Meter, storedMeter } from './meters';
import { postedReading, type Reading } from './readings';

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

/**
 * The meter with this id, or any with the code. What a colleague has taken out is found by its code
 * alone, unless another meter has the same.
 */
export async function meterOnServer(
  server: Server,
  barcode: string | null,
  id?: number,
): Promise<Meter | undefined> {
  const { dataeq } = id ? await sentRecords(server, 'downloadEnergie', [id]) : { dataeq: [] };
  const sent = dataeq.find((meter) => Number(meter['id']) === id);
  if (sent) return serverRecord<Meter>(sent, NUMBERS);
  return recordByCode<Meter>(server, 'loadEnergie', NUMBERS, barcode, id);
}

/** A label can be put on without the answer (ms). */
const SOON = 5_000;

/**
 * The meter that has this code on the server and isn't here. None where no answer comes: labels are put on in
 * cellars too.
 */
export async function codedOnServer(db: Db, server: Server, barcode: string): Promise<Coded[]> {
  if (await stockIsHere(db, 'energie')) return [];
  const found = await askForCode(server, 'loadEnergie', barcode, SOON).catch((error) =>
    log('codedOnServer', error),
  );
  const id = Number(found?.['id']);
  // one that is here too has got another label meanwhile
  if (!found || (await storedMeter(db, 'online_id', id))) return [];
  return [{ ...found, id, path: String(found['bezeichnung2'] ?? '') }];
}

/** Meters that are read while nobody has taken them over. */
@Injectable({ providedIn: 'root' })
export class ServerMeters {
  readonly #requests = inject(Requests);
  readonly #server = inject(Server);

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
