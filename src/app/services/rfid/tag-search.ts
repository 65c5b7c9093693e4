import { inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../db/db.service';
import { log } from '../log';
import { OverlaysService } from '../screen/overlays.service';
import { Server } from '../server/call';
import { failureText } from '../transfer/download/download-road.service';
import { stockIsHere } from '../transfer/download/stock-rows';
import { ReaderSound } from './reader-sound.service';
import { RfidService } from './rfid.service';
import { mergedTags, type Tagged, taggedHere } from './tagged';

/** They stand in an address, which must not grow without limit. */
const AT_ONCE = 100;
/** After a failure the server is left alone for so long. */
const PAUSE = 5000;

/**
 * Finds the equipment that carries the read tags, on the server or in the stock on the device. It
 * stands in the `providers` of the page that needs it, and lives as long:
 *
 *     protected readonly tags = inject(TagSearch);
 */
@Injectable()
export class TagSearch {
  readonly #db = inject(DbService);
  readonly #overlays = inject(OverlaysService);
  readonly #rfid = inject(RfidService);
  readonly #server = inject(Server);
  readonly #sound = inject(ReaderSound);
  readonly #translate = inject(TranslateService);

  /** Without a reader nothing of this is offered. */
  readonly userfid = this.#rfid.userfid();
  /** The user looks for equipment by its tags. */
  readonly searching = signal(false);
  /** Each read tag that has its answer, in the order in which they came. */
  readonly equipments = signal<readonly Tagged[]>([]);
  /** The tags can't be checked without a connection. */
  readonly requestonlinefail = signal(false);

  /** Those that have no answer yet stand in `#waiting` too. */
  #detectedRFIDS = new Set<string>();
  #waiting = new Set<string>();
  #asking = false;
  #pausedUntil = 0;

  constructor() {
    this.#rfid.usedBy((tags) => this.loadRFIDs(tags));
  }

  /** Begins a new search. */
  scanrfid(): void {
    this.#detectedRFIDS = new Set();
    this.#waiting = new Set();
    this.#pausedUntil = 0;
    this.requestonlinefail.set(false);
    this.#show([]);
    this.searching.set(true);
    void this.#rfid.startStream();
  }

  end(): void {
    this.searching.set(false);
    void this.#rfid.stopStream();
  }

  /**
   * For the form of an item, which offers the tags that are free: it opens in `work`. Completes with
   * what it hands back.
   */
  async during<T extends { readonly rfid: string | null }>(
    work: () => Promise<T | undefined>,
  ): Promise<T | undefined> {
    const streams = this.userfid && !this.searching();
    if (streams) void this.#rfid.startStream();
    try {
      const item = await work();
      if (item) await this.#assigned(item.rfid);
      return item;
    } finally {
      if (streams) void this.#rfid.stopStream();
    }
  }

  /** Takes what the reader has heard. */
  loadRFIDs(tags: readonly string[]): void {
    const fresh = tags.filter((tag) => !this.#detectedRFIDS.has(tag));
    for (const tag of fresh) {
      this.#detectedRFIDS.add(tag);
      this.#waiting.add(tag);
    }
    if (fresh.length && this.searching()) this.#sound.play();
    void this.#ask();
  }

  /** The form says what it shows, which needn't be stored. */
  async #assigned(rfid: string | null): Promise<void> {
    const [item] = rfid ? await taggedHere(this.#db, [rfid]) : [];
    if (item) this.#show(this.equipments().map((each) => (each.rfid === rfid ? item : each)));
  }

  /** One question at a time, until all tags have their answer. */
  async #ask(): Promise<void> {
    if (this.#asking || Date.now() < this.#pausedUntil) return;
    this.#asking = true;
    while (this.#waiting.size) {
      const waiting = this.#waiting;
      const tags = [...waiting].slice(0, AT_ONCE);
      const answered = await this.#find(tags, (asked, found) => {
        // the search may have begun anew meanwhile
        if (waiting !== this.#waiting) return;
        for (const tag of asked) waiting.delete(tag);
        this.#show(mergedTags(this.equipments(), asked, found));
      });
      if (!answered) break;
    }
    this.#asking = false;
  }

  /** What the device knows needs no connection. False after a failure. */
  async #find(
    tags: readonly string[],
    take: (asked: readonly string[], found: readonly Tagged[]) => void,
  ): Promise<boolean> {
    try {
      const here = await taggedHere(this.#db, tags);
      const known = new Set(here.map(({ rfid }) => rfid));
      take([...known], here);
      const others = tags.filter((tag) => !known.has(tag));
      if (!others.length) return true;
      const asks = !(await stockIsHere(this.#db, 'equipment'));
      take(others, asks ? await this.#getRFIDOnlineequipments(others) : []);
      this.requestonlinefail.set(false);
      return true;
    } catch (error) {
      log('loadRFIDs', error);
      this.#pausedUntil = Date.now() + PAUSE;
      // whoever walks on without a connection is told once
      if (!this.requestonlinefail()) {
        this.requestonlinefail.set(true);
        const failed = this.#translate.instant('GENERAL.GENERAL.downloaderror');
        void this.#overlays.presentAlert(failureText(failed, error));
      }
      return false;
    }
  }

  async #getRFIDOnlineequipments(tags: readonly string[]): Promise<Tagged[]> {
    const ids = tags.join();
    type Reply = { eq?: { readonly [key in keyof Tagged]: string | null }[] };
    const { eq } = await this.#server.call<Reply>('loadRFIDEq', { ids }, { mayLack: ['eq'] });
    return (eq ?? []).map(({ rfid, bezeichnung, barcode }) => ({
      rfid: rfid ?? '',
      bezeichnung: bezeichnung ?? '',
      barcode: barcode ?? '',
    }));
  }

  #show(entries: readonly Tagged[]): void {
    this.equipments.set(entries);
    this.#rfid.updatefreeRFIDS(entries.filter(({ free }) => free).map(({ rfid }) => rfid));
  }
}
