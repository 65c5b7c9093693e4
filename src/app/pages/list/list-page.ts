import { Directive, inject, type OnInit, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../services/db/db.service';
import { ElementDeletion } from '../../services/elements/delete.service';
import type { SentKind } from '../../services/elements/kinds';
import { OverlaysService } from '../../services/screen/overlays.service';
import { UnclearAnswers } from '../../services/transfer/before/unclear-answers.service';
import { onUploadEnded } from '../../services/transfer/upload/upload-ended';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';
import { leftForms } from '../../services/unfinished/left-forms';
import { type EntryRow, kept, tickedIds } from './rows/rows';
import { select } from './rows/selection';

/**
 * What a module's page does with the records that it lists: reading, deleting and sending them. Each
 * module says how, and shows them in a `list-card`.
 */
@Directive()
export abstract class ListPage<Row extends EntryRow = EntryRow> implements OnInit {
  protected readonly db = inject(DbService);
  protected readonly deletion = inject(ElementDeletion);
  protected readonly overlays = inject(OverlaysService);
  protected readonly road = inject(UploadRoad);
  protected readonly translate = inject(TranslateService);
  private readonly unclear = inject(UnclearAnswers);

  protected abstract readonly kind: { readonly element: SentKind };
  /** Key of the question before one is deleted. */
  protected abstract readonly deleteQuestion: string;
  protected abstract readElemente(): Promise<Row[]>;
  protected abstract deleteRecord(row: Row): Promise<void>;
  /** Asks before, and completes when it is over, however it ended. */
  protected abstract send(ids: readonly number[]): Promise<void>;

  protected readonly elemente = signal<readonly Row[]>([]);
  /** Only then an empty list says that there is nothing. */
  protected readonly loaded = signal(false);

  constructor() {
    // the page may have been left and opened again meanwhile
    onUploadEnded(() => this.keepTicked(() => this.loadElemente()));
  }

  ngOnInit(): void {
    void this.loadElemente();
  }

  /** After every change of a record; ticks are gone then. */
  protected async loadElemente(): Promise<void> {
    const rows = await this.unclear.told(this.kind.element, await this.readElemente());
    this.elemente.set(kept(this.elemente(), rows));
    this.loaded.set(true);
  }

  /** The ticked records, with all that belongs to them. */
  protected async hochladen(): Promise<void> {
    // what stays goes up with one more tap
    await this.keepTicked(async (ids) => {
      await this.send(ids);
      await this.loadElemente();
    });
  }

  private async keepTicked(work: (ids: readonly number[]) => Promise<void>): Promise<void> {
    const ids = tickedIds(this.elemente());
    await work(ids);
    const stayed = this.elemente().filter(({ id }) => ids.includes(id));
    select(this.elemente, true, stayed);
  }

  protected async delElement(row: Row): Promise<void> {
    if (this.road.busy()) return;
    const lost = `${await this.lostWith(row)} ${await this.typedFor(row)}`;
    if (!(await this.ask(this.deleteQuestion, lost))) return;
    await this.deleteRecord(row);
    await this.loadElemente();
  }

  /** What else would go with the record, for the question. */
  protected lostWith(_row: Row): Promise<string> | string {
    return '';
  }

  /** What an app that was ended has left goes too. */
  private async typedFor({ id }: Row): Promise<string> {
    const { element } = this.kind;
    const left = await leftForms(this.db);
    const typed = left.some(({ kind, record_id }) => kind === element && record_id === id);
    return typed ? this.translate.instant('UNFINISHED.lost') : '';
  }

  protected tell(key: string, header: 'attention' | 'info' = 'attention'): Promise<void> {
    const text = (each: string) => this.translate.instant(each);
    return this.overlays.presentAlert(text(key), text(`GENERAL.ALERTS.${header}`));
  }

  protected ask(question: string, more = ''): Promise<boolean> {
    return this.overlays.confirm(`${this.translate.instant(question)} ${more}`.trim());
  }
}
