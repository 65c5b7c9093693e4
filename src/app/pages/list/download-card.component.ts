import { Component, computed, inject, input, output, signal, viewChild } from '@angular/core';
import { IonButton, IonIcon, IonInput, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudDownloadOutline, search } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/helpers/bar/bar-button.component';
import { NumberFieldDirective } from '../../components/helpers/feld/number-field.directive';
import { ChoiceFieldComponent } from '../../components/helpers/picker/choice-field.component';
import { SuggestFieldComponent } from '../../components/helpers/picker/suggest-field.component';
import { LanguageService } from '../../services/language/language.service';
import type { Params } from '../../services/server/address';
import type { DownloadSearch, Found, SearchField } from '../../services/transfer/download-search';
import { select } from '../classes/selection';
import { EntryListComponent } from './entry-list.component';
import { ListFrameComponent } from './list-frame.component';
import type { EntryRow } from './rows';

addIcons({ cloudDownloadOutline, search });

/**
 * The card that finds records on the server and takes some over. It lies over the list of its page:
 *
 *     @if (search.opened()) {
 *       <download-card page="MstStoPage" [search]="search" (stored)="loadElemente()" />
 *     }
 */
@Component({
  selector: 'download-card',
  imports: [
    BarButtonComponent,
    ChoiceFieldComponent,
    EntryListComponent,
    IonButton,
    IonIcon,
    IonInput,
    IonToolbar,
    ListFrameComponent,
    NumberFieldDirective,
    SuggestFieldComponent,
    TranslatePipe,
  ],
  templateUrl: './download-card.component.html',
  styleUrl: './download-card.component.css',
})
export class DownloadCardComponent<Row extends Found & EntryRow, Filter extends Params> {
  private readonly language = inject(LanguageService);
  private readonly translate = inject(TranslateService);

  /** Route of the module. */
  readonly page = input.required<string>();
  readonly farbe = input('bs');
  readonly search = input.required<DownloadSearch<Row, Filter>>();

  /** Something of what was ticked is on the device now, and the search is closed. */
  readonly stored = output();

  protected readonly kind = computed(() => this.search().kind);
  /** A phone shows the fields in place of the results. */
  protected readonly refining = signal(false);

  private readonly list = viewChild(EntryListComponent);

  private readonly headings = computed(() => {
    this.language.selected();
    return new Map(this.kind().lists.map((titel) => [titel, this.heading(titel)]));
  });
  protected readonly rows = computed(() =>
    this.search()
      .lists()
      .flatMap(({ titel, rows }): EntryRow[] => [this.headings().get(titel)!, ...rows]),
  );

  private heading(titel: string): EntryRow {
    const title = this.translate.instant(titel);
    return { id: 0, online_id: 0, title, lines: [], selected: false, heading: 'liste' };
  }

  protected change(field: SearchField<Filter>, value: unknown): void {
    // what is no number can't be searched for either
    this.enter(field, Number(value) || 0);
  }

  protected enter({ name }: SearchField<Filter>, value: string | number): void {
    this.kind().filter.update((filter) => ({ ...filter, [name]: value }));
  }

  protected info(row: EntryRow): void {
    this.kind().info?.(row as Row);
  }

  protected async find(): Promise<void> {
    for (const field of this.kind().fields)
      if (field.max)
        this.change(field, Math.min(field.max, Number(this.kind().filter()[field.name])));
    const before = this.search().rows();
    await this.search().find();
    if (this.search().rows() === before) return;
    this.refining.set(false);
    this.list()?.toTop();
  }

  protected tick(row: EntryRow, selected: boolean): void {
    select(this.search().rows, selected, [row as Row]);
  }

  protected async download(): Promise<void> {
    if (await this.search().download()) this.stored.emit();
  }

  /** From the fields to the results, from there to the list. */
  protected back(): void {
    if (this.refining()) this.refining.set(false);
    else this.search().close();
  }
}
