import { computed, Directive, inject, signal } from '@angular/core';

import { Codes } from '../../components/code/codes.service';
import type { Db } from '../../services/db/db.service';
import { ELEMENTS } from '../../services/elements/kinds';
import { Server } from '../../services/server/call';
import { SharedService } from '../../services/state/shared.service';
import type { Delivery } from '../../services/transfer/download/delivery';
import { DownloadRoad } from '../../services/transfer/download/download-road.service';
import type { SearchField } from '../../services/transfer/download/download-search';
import {
  type StockFilter,
  stockIsHere,
  stockObjects,
  type StockRow,
  stockRows,
} from '../../services/transfer/download/stock-rows';
import { Stock, type StockKind } from '../../services/transfer/download/stock.service';
import type { Narrow } from './list-card.component';
import { RecordListPage } from './record-list-page';
import type { EntryRow } from './rows/rows';
import type { FoundRecord } from './search/found-records';
import { noObject, placeFields } from './search/place-fields';

/** Which record is wanted: one in the results of a search, that with a tag, or any with the code. */
export interface WantedRecord
  extends Pick<FoundRecord, 'barcode'>, Partial<Pick<FoundRecord, 'id' | 'bezeichnung2'>> {
  readonly rfid?: string;
}

/** A record to be opened. */
interface OpenedStock<R> {
  readonly record: R;
  /** Only the server has it. */
  readonly sent: boolean;
  /** It was found by its code or tag. */
  readonly scanned: boolean;
}

interface StockRecord {
  readonly id: number;
}

/** What a module says about the list of its stock, and about the way to single records. */
export interface ListedStock<R extends StockRecord = StockRecord> extends StockKind {
  readonly texts: StockKind['texts'] & {
    /** Nothing has the code; the server finds another record by it. */
    readonly unknown: string;
    readonly shared: string;
    /** The question before one is taken over. */
    readonly take: string;
  };
  /** What it is narrowed by at first, and the fields for that beside object and building. */
  readonly filter: StockFilter;
  readonly fields: readonly SearchField<StockFilter>[];
  row(record: StockRow): EntryRow;
  /** With the whole stock here it needs no connection to know that there is none. */
  readonly complete?: true;
  stored(db: Db, column: 'online_id' | 'barcode', value: number | string): Promise<R | undefined>;
  /** Nothing when the server has none, or another one than the wanted. */
  onServer(server: Server, wanted: WantedRecord): Promise<R | undefined>;
  fetch(server: Server, ids: readonly number[]): Promise<Delivery>;
}

/**
 * A page whose records are taken over one by one, or worked on offline with the whole stock on the
 * device. That is too long for one list: a filter narrows it, to what was changed here at first.
 */
@Directive()
export abstract class StockPage<R extends StockRecord> extends RecordListPage {
  protected readonly codes = inject(Codes);
  private readonly downloads = inject(DownloadRoad);
  private readonly objekte = inject(SharedService).objekte;
  private readonly server = inject(Server);
  private readonly stocks = inject(Stock);

  protected abstract override readonly kind: ListedStock<R>;
  /** Opens what `find` yields. */
  protected abstract open(wanted: WantedRecord): Promise<void>;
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
      stockIsHere(this.db, this.kind.element),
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

  /** The record on the device, or the server's. Without any it tells so. */
  protected async find(wanted: WantedRecord): Promise<OpenedStock<R> | undefined> {
    if (this.road.busy()) return undefined;
    const { kind } = this;
    const { id, barcode, rfid } = wanted;
    const scanned = !id;
    const stored = (online_id: number) => kind.stored(this.db, 'online_id', online_id);
    // another one can have the code of that with the tag
    const here = id
      ? await stored(id)
      : !rfid && (await kind.stored(this.db, 'barcode', barcode ?? ''));
    if (here) return { record: here, sent: false, scanned };
    const answer = await this.downloads.ask(async () => {
      const found = kind.onServer(this.server, wanted);
      const known = kind.complete && this.offline();
      return { found: await (known ? found.catch(() => undefined) : found) };
    });
    if (!answer) return undefined;
    const { found } = answer;
    if (!found) {
      await this.tell(id || rfid ? kind.texts.shared : kind.texts.unknown, 'info');
      return undefined;
    }
    // it may have got another code here
    const copy = await stored(found.id);
    return { record: copy ?? found, sent: !copy, scanned };
  }

  /** Takes the server's record over, locked, unless somebody else has it by now. Yields the copy. */
  protected async takeOver(record: R): Promise<R | undefined> {
    const { element, fetch, stored, texts } = this.kind;
    if (!(await this.ask(texts.take))) return undefined;
    const { lock, name } = ELEMENTS[element];
    const { id } = record;
    const chosen = [{ id, title: `${record[name as keyof R] ?? ''}` }];
    const taken = await this.downloads.take(lock, chosen, () => fetch(this.server, [id]));
    return taken ? stored(this.db, 'online_id', id) : undefined;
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
