import { inject, Injectable, signal } from '@angular/core';

import { DbService } from '../db/db.service';
import type { BatchElement } from '../db/statements';
import { log } from '../log';
import { NOWHERE, type Place } from '../places/place';
import { ReaderSound } from '../rfid/reader-sound.service';
import { RfidService } from '../rfid/rfid.service';
import { taggedHere } from '../rfid/tagged';
import { OverlaysService } from '../screen/overlays.service';
import { ToolsService } from '../state/tools.service';
import { keepMarks, marksOf, withoutMarks } from './marks';
import {
  freeTags,
  heard,
  lookedUp,
  missingFirst,
  NO_RUN,
  type Run,
  runCounts,
  unknownTags,
} from './run';
import { type Inventory, itemsIn, saveCount } from './stored-run';

/** So many tags are looked up at a time. */
const AT_ONCE = 500;

/** The count of one place. It stands in the `providers` of the page, which the reader stays on for. */
@Injectable()
export class InventoryCount {
  readonly #db = inject(DbService);
  readonly #overlays = inject(OverlaysService);
  readonly #rfid = inject(RfidService);
  readonly #sound = inject(ReaderSound);
  readonly #tools = inject(ToolsService);

  /** Otherwise the user marks by hand what is there. */
  readonly userfid = this.#rfid.userfid();
  readonly run = signal<Run>(NO_RUN);
  readonly place = signal<Place>(NOWHERE);
  readonly in_scanning = signal(false);
  /** A count that was cut off, as it was found: nobody has gone on with it yet. */
  readonly found = signal<Run | undefined>(undefined);

  #inventory?: Inventory;
  #asking = false;
  /** An item is open in its form: what is read meanwhile doesn't count. */
  #eq_inBearbeitung = false;

  constructor() {
    this.#rfid.usedBy((tags) => this.loadRFIDs(tags));
  }

  /** Opens an inventory. Nothing is counted yet, unless the app was ended in the middle of it. */
  async open(inventory: Inventory): Promise<void> {
    const left = await marksOf(this.#db, inventory);
    this.#inventory = inventory;
    if (!left) return this.choose({ ...NOWHERE, objekt_id: inventory.objekt_id });
    const items = await itemsIn(this.#db, inventory, left.place);
    const marked = items.map((item) => ({
      ...item,
      vorhanden: left.marks.get(item.id) ?? item.vorhanden,
    }));
    this.place.set(left.place);
    this.run.set({ ...NO_RUN, items: missingFirst(marked), change: true });
    this.found.set(this.run());
    this.#rfid.updatefreeRFIDS([]);
  }

  /** Another place begins without any items; what was marked is gone. */
  choose(place: Place): void {
    this.place.set(place);
    this.show(NO_RUN);
  }

  /** What was marked is not wanted: it must not come back with the next look at the list. */
  async giveUp(): Promise<void> {
    await this.#write(withoutMarks([this.#inventory!.id]));
    this.show(NO_RUN);
  }

  /** Shows what should be in the place, and goes on with what was found there before, saved or not. */
  async startInventur(): Promise<void> {
    if (!this.run().change) {
      const items = await itemsIn(this.#db, this.#inventory!, this.place());
      this.show({ ...NO_RUN, items: missingFirst(items) });
    }
    this.in_scanning.set(true);
    if (this.userfid) void this.#rfid.startStream();
  }

  /** What was found stays, to be corrected and saved. */
  stop(): void {
    this.in_scanning.set(false);
    if (this.userfid) void this.#rfid.stopStream();
  }

  loadRFIDs(tags: readonly string[]): void {
    const before = this.run();
    if (this.#eq_inBearbeitung || !(this.in_scanning() || before.items.length)) return;
    const run = heard(before, tags);
    if (run !== before) this.show(run);
  }

  show(run: Run): void {
    const before = this.run();
    this.run.set(run);
    // who marks by hand needs no sound
    if (this.userfid && this.in_scanning() && runCounts(run).found > runCounts(before).found)
      this.#sound.play();
    this.#keep(run, before);
    this.#rfid.updatefreeRFIDS(freeTags(run));
    void this.cleanOutliers();
  }

  /** While it is open in `work`, no tags are taken. */
  async whileOpen<T>(work: () => Promise<T>): Promise<T> {
    this.#eq_inBearbeitung = true;
    try {
      return await work();
    } finally {
      this.#eq_inBearbeitung = false;
    }
  }

  saveinventur(): Promise<boolean> {
    const { items } = this.run();
    return this.#overlays.storing(async () => {
      await saveCount(this.#db, this.#inventory!, this.place(), items, this.#tools.userId());
      const run = this.run();
      if (run.items === items) this.run.set({ ...run, change: false });
      // the reader has gone on
      else this.#keep(run, { items });
    });
  }

  /** Writes what was marked since `before`. */
  #keep(run: Run, before: Pick<Run, 'items'>): void {
    const inventory = this.#inventory!;
    if (!run.change) return void this.#write(withoutMarks([inventory.id]));
    const known = new Set(before.items);
    const marked = run.items.filter((item) => !known.has(item));
    if (marked.length) void this.#write(...keepMarks(inventory, this.place(), marked));
  }

  /** What can't be written is still on the screen. */
  async #write(...changes: BatchElement[]): Promise<void> {
    await this.#db.querybatch(changes).catch((error) => log('lokal_marks', error));
  }

  /** Looks up whose the tags are that no item here has: one question at a time. */
  async cleanOutliers(): Promise<void> {
    if (this.#asking) return;
    this.#asking = true;
    try {
      for (;;) {
        const tags = unknownTags(this.run()).slice(0, AT_ONCE);
        if (!tags.length) break;
        const carried = await taggedHere(this.#db, tags);
        const run = lookedUp(
          this.run(),
          tags,
          carried.map(({ rfid }) => rfid),
        );
        this.run.set(run);
        this.#rfid.updatefreeRFIDS(freeTags(run));
      }
    } finally {
      this.#asking = false;
    }
  }
}
