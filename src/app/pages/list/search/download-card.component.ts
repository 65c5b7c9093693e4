import { Component, computed, inject, input, output, signal, viewChild } from '@angular/core';
import { IonButton, IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudDownloadOutline, search } from 'ionicons/icons';

import { BarButtonComponent } from '../../../components/bar/bar-button.component';
import { ChoiceButtonsComponent } from '../../../components/fields/choice-buttons.component';
import { LanguageService } from '../../../services/language/language.service';
import type { Params } from '../../../services/server/address';
import type { DownloadSearch, Found } from '../../../services/transfer/download/download-search';
import { ListFrameComponent } from '../list-frame.component';
import { EntryListComponent } from '../rows/entry-list.component';
import type { EntryRow } from '../rows/rows';
import { SelectAllComponent } from '../rows/select-all.component';
import { select } from '../rows/selection';
import { SearchPaneComponent } from './search-pane.component';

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
    ChoiceButtonsComponent,
    EntryListComponent,
    IonButton,
    IonIcon,
    IonToolbar,
    ListFrameComponent,
    SearchPaneComponent,
    SelectAllComponent,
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

  /** Another card lies over this one. */
  readonly covered = input(false);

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
  protected readonly rows = computed<readonly EntryRow[]>(() =>
    this.kind().ticksAll
      ? this.search().rows()
      : this.search()
          .lists()
          .flatMap(({ titel, rows }): EntryRow[] => [this.headings().get(titel)!, ...rows]),
  );

  private heading(titel: string): EntryRow {
    const title = this.translate.instant(titel);
    return { id: 0, online_id: 0, title, lines: [], selected: false, heading: 'liste' };
  }

  protected info(row: EntryRow): void {
    this.kind().info?.(row as Row);
  }

  protected act(row: EntryRow): void {
    this.kind().act?.(row as Row);
  }

  protected async find(): Promise<void> {
    const found = await this.search().find();
    // after a search in vain the fields stay, for another try
    if (found || !this.search().rows().length) this.refining.set(false);
    if (found) void this.list()?.toTop();
  }

  protected tick(row: EntryRow, selected: boolean): void {
    select(this.search().rows, selected, [row as Row]);
  }

  protected async download(): Promise<void> {
    if (await this.search().download()) this.stored.emit();
  }

  protected async downloadAll(): Promise<void> {
    if (await this.search().downloadAll()) this.stored.emit();
  }

  /** From the fields to the results, from there to the list. */
  protected back(): void {
    if (this.refining()) this.refining.set(false);
    else this.search().close();
  }
}
