import { inject, linkedSignal, type Signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../services/db/db.service';
import { converttoTextDate, getDateTeil, getlocalDate } from '../../services/formats/dates';
import { escapeText } from '../../services/formats/text';
import { log } from '../../services/log';
import { saveReadings } from '../../services/meters/meters';
import { readingText } from '../../services/meters/reading-text';
import {
  isSameReading,
  newReading,
  type Reading,
  type ReadingEntry,
  readingsIn,
  recounted,
} from '../../services/meters/readings';
import { meterOnServer, ServerMeters } from '../../services/meters/server-meters.service';
import { OverlaysService } from '../../services/screen/overlays.service';
import { Server } from '../../services/server/call';
import { withoutOpenForms } from '../../services/unfinished/left-forms';
import type { OpenedMeter } from './en-data';

/**
 * The readings of the opened meter. New ones of a meter on the device are stored there; those of a meter
 * that only the server has are posted at once. It is made with the card that shows them.
 */
export class MeterReadings {
  readonly #db = inject(DbService);
  readonly #meters = inject(ServerMeters);
  readonly #overlays = inject(OverlaysService);
  readonly #server = inject(Server);
  readonly #translate = inject(TranslateService);
  readonly #opened: Signal<OpenedMeter>;

  /** Nothing when they can't be read. */
  readonly verbrauch = linkedSignal(() => readingsIn(this.#opened().meter.verbrauch));
  /** The server may have a reading whose answer got lost. */
  #unclear = false;

  constructor(opened: Signal<OpenedMeter>) {
    this.#opened = opened;
  }

  /** Completes with whether the entry is stored; why not is told here. */
  async add(entry: ReadingEntry): Promise<boolean> {
    if (this.#unclear) {
      if (!(await this.#sent(() => this.#readAnew()))) return false;
      if (this.has(entry)) return true;
    }
    const reading = this.#reading(entry);
    if ('refused' in reading) {
      const { refused, header, highest } = reading;
      const other = highest && escapeText(readingText(this.#translate, highest));
      const told = [
        this.#text(refused),
        ...(other ? [this.#translate.instant('ENERGIE.highest', { reading: other })] : []),
      ];
      await this.#overlays.presentAlert(
        told.join('<br><br>'),
        this.#text(`GENERAL.ALERTS.${header}`),
      );
      return false;
    }
    if (!(await this.#mayWait(reading))) return false;
    if (this.#opened().sent) return this.#post(reading);
    return this.#overlays.storing(() => this.#store([...this.verbrauch()!, reading], true));
  }

  /** The date rule would refuse what is there already. */
  has(entry: ReadingEntry): boolean {
    const day = getDateTeil(entry.ablesungdatum);
    const earlier = this.verbrauch()!.filter((each) => getDateTeil(each.ev_datum) < day);
    const again = this.#reading(entry, earlier);
    return !('refused' in again) && this.verbrauch()!.some((each) => isSameReading(each, again));
  }

  /** An app that was ended may have sent what was typed, and not have heard the answer. */
  resumed(): void {
    this.#unclear = !!this.#opened().sent;
  }

  async delete(id: Reading['id']): Promise<void> {
    // the server's have numbers of their own
    const rest = this.verbrauch()!.filter(
      (reading) => Number(reading.online_id) || String(reading.id) !== String(id),
    );
    const now = recounted(rest, this.#opened().meter.e_faktor);
    await this.#overlays.storing(() => this.#store(now));
  }

  /** Nobody's next reading is taken before the day of this one has passed. */
  async #mayWait({ ev_datum }: Reading): Promise<boolean> {
    if (getDateTeil(ev_datum) <= getDateTeil(getlocalDate())) return true;
    const date = converttoTextDate(ev_datum);
    const question = this.#translate.instant('ENERGIE.tocome', { date });
    return this.#overlays.confirm(question, undefined, this.#text('GENERAL.BUTTONS.save'));
  }

  #reading(entry: ReadingEntry, readings = this.verbrauch()!) {
    return newReading(readings, entry, this.#opened().meter.e_faktor);
  }

  async #store(readings: Reading[], isNew = false): Promise<void> {
    const { id } = this.#opened().meter;
    await this.#db.transaction(async (tx) => {
      if (!(await saveReadings(tx, id, JSON.stringify(readings), isNew)))
        throw new Error(this.#text('REGISTER.norecord'));
      if (isNew) await tx.query(withoutOpenForms);
    });
    this.verbrauch.set(readings);
  }

  async #post(reading: Reading): Promise<boolean> {
    this.#unclear = true;
    return this.#sent(async () => {
      const posted = await this.#meters.post(this.#opened().meter.id, reading);
      this.#unclear = false;
      this.verbrauch.update((readings) => [...readings!, posted]);
    });
  }

  async #readAnew(): Promise<void> {
    const { barcode, id } = this.#opened().meter;
    const found = await meterOnServer(this.#server, barcode, id);
    const readings = readingsIn(found?.verbrauch ?? null);
    if (!found || !readings) throw new Error(this.#text('ENERGIE.message3'));
    this.verbrauch.set(readings);
    this.#unclear = false;
  }

  /** Waits for the server. False when it didn't answer well, which it tells. */
  async #sent(call: () => Promise<void>): Promise<boolean> {
    this.#overlays.dowait();
    try {
      await call();
      return true;
    } catch (error) {
      log('Verbrauch', error);
      await this.#overlays.presentAlert(escapeText(error));
      return false;
    } finally {
      this.#overlays.stopwait();
    }
  }

  #text(key: string): string {
    return this.#translate.instant(key);
  }
}
