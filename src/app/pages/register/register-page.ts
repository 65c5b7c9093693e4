import { computed, Directive, inject, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';

import { Codes } from '../../components/code/codes.service';
import { entriesLost } from '../../services/elements/entries-lost';
import { LabelPrinter } from '../../services/labels/label-printer.service';
import type { Place } from '../../services/places/place';
import {
  RecordRefresh,
  type Refreshed,
  type WaitingForm,
} from '../../services/places/register/record-refresh.service';
import { RecordUpload } from '../../services/places/register/record-upload.service';
import { drawn } from '../../services/screen/drawn';
import { onViewEntered } from '../../services/screen/view-entered';
import { ListPage } from '../list/list-page';
import type { EntryRow } from '../list/rows/rows';
import type { FormRecord, RecordKind } from '../record/record-kind';
import { newRecord, type OpenedRecord, openRecord } from './record-data';
import type { RecordFormComponent } from './record-form.component';
import type { RegisterLists } from './record-view';
import type { Found } from './register-search.component';

type Says = { readonly [state in Refreshed]?: string };

/** What the server says too late: what is entered by then can still be saved. */
const KEPT: Says = { inUse: 'REGISTER.heldlate', gone: 'REGISTER.gonelate' };

/**
 * What the page of a register does between its cards: the list, the search over it, the form over
 * both. Each register says what its records are and how they are read.
 */
@Directive()
export abstract class RegisterPage extends ListPage {
  protected readonly codes = inject(Codes);
  private readonly refresh = inject(RecordRefresh);
  private readonly upload = inject(RecordUpload);

  protected abstract override readonly kind: RecordKind;
  protected abstract readLists(): Promise<RegisterLists>;

  protected readonly lists = signal<RegisterLists | undefined>(undefined);
  /** The search is open, and what it found. */
  protected readonly searching = signal(false);
  protected readonly results = signal<Found | undefined>(undefined);
  /** The record in the form. */
  protected readonly opened = signal<OpenedRecord | undefined>(undefined);
  protected readonly form = viewChild<RecordFormComponent>('form');
  /** What the server says about it: keys of why it can't be changed, and of what else there is to say. */
  protected readonly closed = signal('');
  protected readonly notice = signal('');
  /** Another card lies over the list. Without its lists a form can't open. */
  protected readonly covered = computed(
    () => !!this.lists() && (this.searching() || !!this.opened()),
  );

  constructor() {
    super();
    const { stored } = inject(LabelPrinter);
    stored.pipe(takeUntilDestroyed()).subscribe(() => this.loadElemente());
    // What happened on the pages above may have given records new ids, or replaced all data.
    onViewEntered(() => this.lists() && this.load());
  }

  override ngOnInit(): void {
    void this.load();
  }

  private async load(): Promise<void> {
    await this.loadElemente();
    this.lists.set(await this.readLists());
  }

  /** Reads the list below the form, which says first that it has saved. */
  protected async formChanged(): Promise<void> {
    await drawn();
    await this.loadElemente();
  }

  protected override lostWith({ id }: EntryRow): Promise<string> {
    return entriesLost(this.db, this.translate, { [this.kind.element]: [id] });
  }

  protected deleteRecord({ id }: EntryRow): Promise<void> {
    return this.deletion.deletePlaces({ [this.kind.element]: [id] });
  }

  protected send(ids: readonly number[]): Promise<void> {
    return this.upload.upload(this.kind.element as 'anlagen' | 'raeume', ids);
  }

  protected search(): void {
    this.results.set(undefined);
    this.searching.set(true);
  }

  protected backtoListe(): void {
    this.searching.set(false);
    this.opened.set(undefined);
  }

  protected addElement(place?: Place, given?: Partial<FormRecord>): void {
    if (this.road.busy()) return;
    this.say('free');
    this.opened.set(newRecord(this.kind, place, given));
  }

  /**
   * Opens a stored record, as the server has it now unless the device holds work on it. Completes
   * with nothing when there is none to open.
   */
  protected async getElement(id: number, scanned = false): Promise<Refreshed | undefined> {
    if (this.road.busy()) return undefined;
    const element = this.kind.element as 'anlagen' | 'raeume';
    const { state, late } = await this.refresh.refresh(element, id);
    const opens = state !== 'gone' && state !== 'archived';
    const found = opens ? await openRecord(this.db, this.kind, id) : undefined;
    const opened = found && { ...found, scanned };
    this.say(state);
    this.opened.set(opened);
    this.searching.set(false);
    if (opened && late) void drawn().then(() => late(this.waiting(opened)));
    return found && state;
  }

  private say(state: Refreshed): void {
    const closed: Says = {
      inUse: this.kind.texts.inUse,
      gone: 'REGISTER.gone',
      archived: 'REGISTER.archived',
    };
    this.closed.set(closed[state] ?? '');
    this.notice.set(state === 'offline' ? 'REGISTER.stale' : '');
  }

  /** The form is there before the server has answered. */
  private waiting(opened: OpenedRecord): WaitingForm {
    const isOpen = () => this.opened() === opened;
    return {
      isOpen,
      untouched: () => isOpen() && !!this.form()?.untouched(),
      renew: async (state) => {
        this.say(state);
        const found = await openRecord(this.db, this.kind, opened.record.id);
        if (found) await this.form()?.renew(found);
        await this.formChanged();
      },
      keep: (state) => {
        if (isOpen()) this.notice.set(KEPT[state] ?? 'REGISTER.stale');
      },
    };
  }
}
