import { computed, inject, Injectable, signal } from '@angular/core';

import { DbService } from '../db/db.service';
import { Server } from '../server/call';
import { localActivities, type LocalActivity } from './local-activities';
import { mergedOffers, type Offers, offersOf, type OffersReply, withoutActivities } from './offers';

/** What there is to do at the locations in range. */
@Injectable({ providedIn: 'root' })
export class NearbyActivities {
  readonly #db = inject(DbService);
  readonly #server = inject(Server);

  /** What the server told of each location, in the order of its answers. */
  readonly #offers = signal<ReadonlyMap<number, Offers>>(new Map());
  readonly #lokal = signal<readonly LocalActivity[]>([]);
  readonly #merged = computed(() =>
    mergedOffers(this.#offers().values(), new Set(this.#lokal().map(({ id }) => id))),
  );
  readonly MeldungListe = computed(() => this.#merged().akt);
  readonly MeldungListeRMA = computed(() => this.#merged().rma);
  readonly total = computed(() => this.MeldungListe().length + this.MeldungListeRMA().length);

  /** All open ones on the device, wherever they take place. */
  readonly MeldungListeLokal = computed(() => this.#lokal().filter(({ open }) => open));

  /** Locations that the user has unfolded. */
  readonly opened = signal<ReadonlySet<number>>(new Set());

  /** Asks the server. Completes with whether it told anything new; `left` ends it. */
  async ask(location: number, left: AbortSignal): Promise<boolean> {
    const reply = await this.#server.call<OffersReply>(
      'checkAKTstandort',
      { sortid: location },
      { signal: left },
    );
    // the location may have gone out of range just now
    left.throwIfAborted();
    const before = this.total();
    this.#offers.update((offers) => new Map(offers).set(location, offersOf(location, reply)));
    return this.total() > before;
  }

  /** Those that have gone up are nothing to do any more, though the server told of them before. */
  async sent(ids: readonly number[]): Promise<void> {
    await this.checkLokal();
    const here = this.#lokal().map(({ id }) => id);
    const gone = new Set(ids.filter((id) => !here.includes(id)));
    this.#offers.update(
      (offers) => new Map(Array.from(offers, ([at, each]) => [at, withoutActivities(each, gone)])),
    );
  }

  leave(locations: readonly number[]): void {
    this.#offers.update(
      (offers) => new Map([...offers].filter(([location]) => !locations.includes(location))),
    );
  }

  clear(): void {
    this.#offers.set(new Map());
    this.opened.set(new Set());
    this.#lokal.set([]);
  }

  async checkLokal(): Promise<void> {
    this.#lokal.set(await localActivities(this.#db));
  }
}
