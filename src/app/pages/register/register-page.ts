import { computed, Directive, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslateService } from '@ngx-translate/core';

import type { Place } from '../../components/helpers/picker/place';
import { Codes } from '../../services/codes/codes.service';
import { DbService } from '../../services/db/db.service';
import { ElementDeletion } from '../../services/elements/delete.service';
import { LabelPrinter } from '../../services/labels/label-printer.service';
import { OverlaysService } from '../../services/tools/overlays.service';
import { RecordRefresh, type Refreshed } from '../../services/transfer/record-refresh.service';
import { RecordUpload } from '../../services/transfer/record-upload.service';
import { UploadRoad } from '../../services/transfer/upload-road.service';
import { UnclearAnswers } from '../../services/upload/unclear-answers.service';
import { ListenClass } from '../classes/listen-class';
import { select } from '../classes/selection';
import { onViewEntered } from '../classes/view-entered';
import { newRecord, type Opened, openRecord } from './record-data';
import type { FormRecord, RecordKind } from './record-kind';
import type { RegisterLists } from './record-view';
import type { RegisterRow } from '../list/rows';

/**
 * What the page of a register does between its cards: the list, the search over it, the form over
 * both. Each register says what its records are and how they are read, and calls `start` when it is
 * made.
 */
@Directive()
export abstract class RegisterPage extends ListenClass {
  protected readonly codes = inject(Codes);
  protected readonly db = inject(DbService);
  protected readonly deletion = inject(ElementDeletion);
  protected readonly overlays = inject(OverlaysService);
  protected readonly translate = inject(TranslateService);
  private readonly refresh = inject(RecordRefresh);
  private readonly road = inject(UploadRoad);
  private readonly unclear = inject(UnclearAnswers);
  private readonly upload = inject(RecordUpload);

  protected abstract readonly kind: RecordKind;
  /** Key of the question before one is deleted. */
  protected abstract readonly deleteQuestion: string;
  /** The records that were changed on this device. */
  protected abstract readElemente(): Promise<RegisterRow[]>;
  protected abstract readLists(): Promise<RegisterLists>;
  protected abstract deleteRecord(id: number): Promise<void>;

  protected readonly elemente = signal<readonly RegisterRow[]>([]);
  protected readonly lists = signal<RegisterLists | undefined>(undefined);
  /** The search is open, and what it found. */
  protected readonly searching = signal(false);
  protected readonly results = signal<readonly RegisterRow[] | undefined>(undefined);
  /** The record in the form. */
  protected readonly opened = signal<Opened | undefined>(undefined);
  /** Somebody else works on it. */
  protected readonly inUse = signal(false);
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

  protected async start(): Promise<void> {
    this.loadObservables();
    await this.load();
  }

  private async load(): Promise<void> {
    await this.loadElemente();
    this.lists.set(await this.readLists());
  }

  /** After every change of a record; ticks are gone then. */
  protected async loadElemente(): Promise<void> {
    const rows = await this.readElemente();
    this.elemente.set(await this.unclear.told(this.kind.element, rows));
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
    this.inUse.set(false);
    this.opened.set(newRecord(this.kind, place, given));
  }

  /**
   * Opens a stored record, as the server has it now unless the device holds work on it. Completes
   * with nothing when there is none to open.
   */
  protected async getElement(id: number, scanned = false): Promise<Refreshed | undefined> {
    if (this.road.busy()) return undefined;
    const state = await this.refresh.refresh(this.kind.element, id);
    const found = state === 'gone' ? undefined : await openRecord(this.db, this.kind, id);
    this.inUse.set(state === 'inUse');
    this.opened.set(found && { ...found, scanned });
    this.searching.set(false);
    return found && state;
  }

  /** The ticked records, with all that belongs to them. */
  protected async hochladen(): Promise<void> {
    const chosen = this.elemente().filter(({ selected }) => selected);
    const ids = chosen.map(({ id }) => id);
    await this.upload.upload(this.kind.element as 'anlagen' | 'raeume', ids);
    await this.loadElemente();
    // what stayed goes up with one more tap
    const stayed = this.elemente().filter(({ id }) => ids.includes(id));
    select(this.elemente, true, stayed);
  }

  protected async delElement({ id }: RegisterRow): Promise<void> {
    if (this.road.busy()) return;
    if (!(await this.ask(this.deleteQuestion, 'GENERAL.BUTTONS.delete'))) return;
    await this.deleteRecord(id);
    await this.loadElemente();
  }

  protected tell(key: string, header: 'attention' | 'info' = 'attention'): Promise<void> {
    const text = (each: string) => this.translate.instant(each);
    return this.overlays.presentAlert(text(key), text(`GENERAL.ALERTS.${header}`));
  }

  protected ask(question: string, yes: string): Promise<boolean> {
    const text = (each: string) => this.translate.instant(each);
    return this.overlays.confirm(text(question), text('GENERAL.ALERTS.confirm'), text(yes));
  }
}
