import { computed, inject, type Signal, signal, type WritableSignal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { AutocompleteKind } from '../../lists/autocomplete';
import type { Choice } from '../../lists/search';
import { OverlaysService } from '../../screen/overlays.service';
import type { Params } from '../../server/address';
import { ServerConnection } from '../../server/connection';
import type { LockKind } from '../../server/locks';
import type { Delivery } from './delivery';
import { DownloadRoad } from './download-road.service';
import { Stock, type StockKind } from './stock.service';
import type { Take, Wanted } from './taking';

/** What a module brings for its downloads, `stoDownload` for example. All texts are keys. */
export interface DownloadKind<Row extends Found = Found, Filter extends Params = Params> {
  readonly titel: string;
  /** What to say when nothing was found. */
  readonly empty: string;
  /** The headings of the lists that the results are shown in. */
  readonly lists: readonly string[];
  /** One box ticks all results, which are a single list then. */
  readonly ticksAll?: true;
  /** What is searched for. It lasts as long as the page. */
  readonly filter: WritableSignal<Filter>;
  /** In the order in which they are shown. */
  readonly fields: readonly SearchField<Filter>[];
  /** It opens with its fields. */
  readonly asksFirst?: true;
  /** Key of what to say while the filter isn't enough to search by. */
  lacks?(filter: Filter): string | undefined;
  /** It lacks a choice: until that is made it says so in place of its button. */
  readonly choosesFirst?: true;
  find(filter: Filter): Promise<readonly Row[]>;
  /** What its records are locked as. Without it `fetch` takes them itself. */
  readonly lock?: LockKind;
  /** Fetches what was ticked: the server ids of each list, and the rows themselves. */
  fetch(ids: readonly (readonly number[])[], chosen: readonly Row[], take: Take): Promise<Delivery>;
  /** Shows more about a record than its row does. */
  info?(row: Row): unknown;
  /** What the button of a row does, where rows have one of their own. */
  act?(row: Row): unknown;
  /** All of its records can be taken over at once, to work offline. */
  readonly stock?: StockKind;
}

/** A record of the server in the results. */
export interface Found extends Wanted {
  /** Which of the lists it stands in. */
  readonly list: number;
  selected: boolean;
}

/** Buttons, a choice, a text, a check box or, without any of these, a number. */
export interface SearchField<Filter> {
  readonly name: keyof Filter & string;
  /** Is offered once that field has a choice, and loses its own with it. */
  readonly of?: keyof Filter & string;
  readonly label: string;
  /** Heads the dialog with the choices, or stands in the field while it is empty. */
  readonly hint: string;
  /** A few choices, each a button with the key of its name. */
  readonly buttons?: readonly { readonly value: number; readonly label: string }[];
  readonly items?: Signal<readonly Choice[]>;
  /** What 0 is called among the choices. */
  readonly none?: string;
  /** A text; with a kind it offers what the device has of that. */
  readonly text?: true | AutocompleteKind;
  /** A box to check, which is 1 then. */
  readonly check?: true;
  /** What the number counts, and its limit. */
  readonly unit?: string;
  readonly max?: number;
}

/** What was ticked before stays in the list, ticked: nothing is taken over unseen. */
function withTicked<Row extends Found>(ticked: readonly Row[], found: readonly Row[]): Row[] {
  // the dates of a tour share its id
  const keyOf = ({ list, id, parts }: Row) => JSON.stringify([list, id, parts]);
  const missing = new Map(ticked.map((row) => [keyOf(row), row]));
  for (const row of found) if (missing.delete(keyOf(row))) row.selected = true;
  return [...missing.values(), ...found];
}

/**
 * A page's search for what it can download. It is made with the page:
 *
 *     readonly search = new DownloadSearch(stoDownload());
 *
 * `find` opens it as soon as the server has answered, without rows while there is something to choose
 * first. Then the page shows `kind.fields`, which change `kind.filter`, and the `lists`; rows are ticked
 * with `select(search.rows, …)`. A download closes it:
 *
 *     if (await this.search.download()) await this.loadElemente();
 */
export class DownloadSearch<Row extends Found, Filter extends Params> {
  readonly #connection = inject(ServerConnection);
  readonly #overlays = inject(OverlaysService);
  readonly #road = inject(DownloadRoad);
  readonly #stock = inject(Stock);
  readonly #translate = inject(TranslateService);

  readonly kind: DownloadKind<Row, Filter>;
  readonly opened = signal(false);
  /** The server has answered a search: without rows there is nothing. */
  readonly answered = signal(false);
  readonly rows = signal<readonly Row[]>([]);
  /** No record is on the device, so that both ways of working are open; the chosen one. */
  readonly choosable = signal(false);
  readonly offline = signal(false);
  /** Key of what to choose before it can search. */
  readonly waits = computed(() =>
    this.kind.choosesFirst ? this.kind.lacks?.(this.kind.filter()) : undefined,
  );
  /** Those with rows. */
  readonly lists = computed(() =>
    this.kind.lists
      .map((titel, i) => ({ titel, rows: this.rows().filter(({ list }) => list === i) }))
      .filter(({ rows }) => rows.length),
  );
  /** How many rows are ticked. */
  readonly selected = computed(() => this.rows().filter(({ selected }) => selected).length);

  constructor(kind: DownloadKind<Row, Filter>) {
    this.kind = kind;
  }

  /**
   * After a failure the earlier results stay: an empty list would say that there is nothing. Completes
   * with whether there is something new to see.
   */
  async find(): Promise<boolean> {
    const filter = this.kind.filter();
    const lacking = this.kind.lacks?.(filter);
    await this.#countRecords();
    const asks = lacking || this.kind.asksFirst || this.choosable();
    if (!this.opened() && asks) {
      await this.#openFields();
      return false;
    }
    if (lacking) {
      await this.#overlays.presentAlert(this.#translate.instant(lacking));
      return false;
    }
    const found = await this.#road.ask(() => this.kind.find(filter));
    if (!found) return false;
    const ticked = this.rows().filter(({ selected }) => selected);
    this.rows.set(withTicked(ticked, found));
    this.answered.set(true);
    this.opened.set(true);
    if (ticked.length && !found.length)
      await this.#overlays.presentAlert(this.#translate.instant(this.kind.empty));
    return found.length > 0;
  }

  async #countRecords(): Promise<void> {
    const { stock } = this.kind;
    this.choosable.set(!!stock && (await this.#stock.isEmpty(stock)));
  }

  /** Nobody fills them in vain: without a connection it stays closed. */
  async #openFields(): Promise<void> {
    if (await this.#road.ask(() => this.#connection.checkConn())) this.opened.set(true);
  }

  /** Takes the ticked records. Completes with whether any of them is on the device now. */
  async download(): Promise<boolean> {
    const chosen = this.rows().filter(({ selected }) => selected);
    const { lock, lists } = this.kind;
    const fetch = (rows: readonly Row[], take: Take) => {
      const ids = lists.map((_, i) => rows.filter(({ list }) => list === i).map(({ id }) => id));
      return this.kind.fetch(ids, rows, take);
    };
    const stored = await (lock
      ? this.#road.take(lock, chosen, fetch)
      : this.#road.go((take) => fetch(chosen, take), chosen.length));
    if (stored) this.close();
    return stored;
  }

  /** Takes all of its records. Completes with whether they are on the device now. */
  async downloadAll(): Promise<boolean> {
    const stored = await this.#stock.download(this.kind.stock!);
    if (stored) this.close();
    return stored;
  }

  close(): void {
    this.opened.set(false);
    this.answered.set(false);
    this.offline.set(false);
    this.rows.set([]);
  }
}
