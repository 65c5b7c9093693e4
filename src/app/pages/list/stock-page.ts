import { computed, Directive, inject, signal } from '@angular/core';

import { Codes } from '../../services/codes/codes.service';
import { SharedService } from '../../services/shared/shared.service';
import type { SearchField } from '../../services/transfer/download-search';
import {
  type StockFilter,
  stockObjects,
  type StockRow,
  stockRows,
} from '../../services/transfer/stock-rows';
import { Stock, type StockKind } from '../../services/transfer/stock.service';
import type { Narrow } from './list-card.component';
import { ListPage } from './list-page';
import { noObject, placeFields } from './place-fields';
import type { EntryRow } from './rows';

/** What a module says about the list of its stock. */
export interface ListedStock extends StockKind {
  /** What it is narrowed by at first, and the fields for that beside object and building. */
  readonly filter: StockFilter;
  readonly fields: readonly SearchField<StockFilter>[];
  row(record: StockRow): EntryRow;
}

/**
 * A page whose records are taken over one by one, or worked on offline with the whole stock on the
 * device. That is too long for one list: a filter narrows it, to what was changed here at first.
 */
@Directive()
export abstract class StockPage extends ListPage {
  protected readonly codes = inject(Codes);
  private readonly objekte = inject(SharedService).objekte;
  private readonly stocks = inject(Stock);

  protected abstract override readonly kind: ListedStock;
  /** Opens the record with the code, here or on the server. */
  protected abstract open(wanted: { readonly barcode: string }): Promise<void>;
  /** The whole stock is on the device. */
  protected readonly offline = signal(false);
  /** One tap must not send all of it. */
  protected readonly ticksAll = signal(true);
  protected readonly filter = signal<StockFilter>({ objekt_id: 0, gebaeude_id: 0, changed: 0 });
  /** The objects that the stock is in. */
  private readonly objects = signal<ReadonlySet<number>>(new Set());
  private readonly places = placeFields(
    this.filter,
    computed(() => {
      const objekte = this.objekte().filter(({ id }) => this.objects().has(id));
      return this.objects().has(0) ? [noObject(this.translate), ...objekte] : objekte;
    }),
    'GENERAL.GENERAL.all',
  );
  /** Meanwhile the fields can hold something else. */
  private readonly by = signal('');
  protected readonly narrow = computed<Narrow | undefined>(() =>
    this.offline() ? { fields: this.fields(), filter: this.filter, by: this.by() } : undefined,
  );

  /** Key of what it says without any rows: in the stock only the filter hides them. */
  protected readonly empty = computed(() => {
    if (!this.offline()) return this.kind.texts.empty;
    return this.by() ? 'REGISTER.nomatch' : 'REGISTER.nochange';
  });

  protected override async readElemente(): Promise<EntryRow[]> {
    const was = this.offline();
    const filter = was ? this.filter() : this.kind.filter;
    // a long list waits for one answer, not for two; without the stock a list is short
    const [offline, narrowed] = await Promise.all([
      this.stocks.isHere(this.kind),
      stockRows(this.db, this.kind, filter),
    ]);
    const records = offline ? narrowed : await stockRows(this.db, this.kind);
    const begins = offline && !was;
    if (begins) this.filter.set(filter);
    this.offline.set(offline);
    // nobody waits for the choices of a closed field
    if (begins) void stockObjects(this.db, this.kind.element).then((ids) => this.objects.set(ids));
    this.ticksAll.set(!offline || !!filter.changed);
    this.by.set(namesIn(this.fields(), filter));
    // what is older than the server's own must not take its place
    return records.map((record) => ({ ...this.kind.row(record), fixed: record.sent === 1 }));
  }

  private fields(): SearchField<StockFilter>[] {
    return [...this.places, ...this.kind.fields];
  }

  protected async scan(): Promise<void> {
    if (this.road.busy()) return;
    const barcode = await this.codes.scan();
    if (barcode) await this.open({ barcode });
  }

  protected async clearSearch(): Promise<void> {
    this.filter.set(this.kind.filter);
    await this.loadElemente();
  }

  protected async goOnline(): Promise<void> {
    if (await this.stocks.goOnline(this.kind)) await this.clearSearch();
  }
}

/** What was chosen and typed. A box for what was changed hides nothing new. */
function namesIn(fields: readonly SearchField<StockFilter>[], filter: StockFilter): string {
  return fields
    .filter(({ name, check }) => filter[name] && !check)
    .map(({ name, items }) => items?.().find(({ id }) => id === filter[name])?.name ?? filter[name])
    .join(', ');
}
