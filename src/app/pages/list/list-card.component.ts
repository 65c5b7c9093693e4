import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  computed,
  inject,
  input,
  model,
  output,
  signal,
  viewChild,
  type WritableSignal,
} from '@angular/core';
import { IonButton, IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudUploadOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { Store } from '../../platform/store';
import type { PictureGroup } from '../../services/pictures/kinds';
import { isDemo } from '../../services/server/demo-user';
import type { SearchField } from '../../services/transfer/download/download-search';
import type { StockFilter } from '../../services/transfer/download/stock-rows';
import { ListFrameComponent } from './list-frame.component';
import { PictureBadgeComponent } from './picture-badge.component';
import { EntryListComponent } from './rows/entry-list.component';
import { type EntryRow, tickedIds } from './rows/rows';
import { SelectAllComponent } from './rows/select-all.component';
import { select } from './rows/selection';
import { SearchPaneComponent } from './search/search-pane.component';

addIcons({ cloudUploadOutline });

/** The fields that narrow a long list. */
export interface Narrow {
  readonly fields: readonly SearchField<StockFilter>[];
  readonly filter: WritableSignal<StockFilter>;
  /** What was chosen and typed when the rows were read: it can hide a new one. */
  readonly by: string;
}

/**
 * The first card of a module's page: its records on this device, which are ticked for their upload.
 *
 *     <list-card page="MstStoPage" titel="STO.malfunctions" … [(rows)]="elemente">
 *       <bar-button bar … />
 *     </list-card>
 */
@Component({
  selector: 'list-card',
  imports: [
    BarButtonComponent,
    EntryListComponent,
    IonButton,
    IonIcon,
    IonToolbar,
    ListFrameComponent,
    NgTemplateOutlet,
    PictureBadgeComponent,
    SearchPaneComponent,
    SelectAllComponent,
    TranslatePipe,
  ],
  templateUrl: './list-card.component.html',
  styleUrl: './list-card.component.css',
})
export class ListCardComponent<Row extends EntryRow> {
  /** Route of the module, and keys of its title. */
  readonly page = input.required<string>();
  readonly titel = input.required<string>();
  readonly farbe = input('bs');
  /** Keys of what it says without any rows, and of what to do then. */
  readonly empty = input.required<string>();
  readonly hint = input('REGISTER.empty');
  /** The kinds of pictures that are counted and sent from here. */
  readonly pictures = input<readonly PictureGroup[]>();
  readonly rows = model.required<readonly Row[]>();
  readonly loaded = input(true);
  readonly covered = input(false);
  /** Another page has opened this one. */
  readonly fromPage = input(false);
  /** The rows are some of many: the fields that say which. */
  readonly narrow = input<Narrow>();
  /** False where all of them at once would be too many to go up. */
  readonly ticksAll = input(true);

  readonly open = output<Row>();
  readonly delete = output<Row>();
  /** The button for more about a row. */
  readonly info = output<Row>();
  readonly act = output<Row>();
  /** The ticked rows. */
  readonly upload = output();
  /** Pictures that an earlier upload had left behind have gone up. */
  readonly picturesSent = output();
  /** The filter is to count from now on, or to be emptied. */
  readonly narrowed = output();
  readonly widened = output();

  /** A phone shows the fields in place of the rows. */
  protected readonly refining = signal(false);

  /** The demo user uploads nothing. */
  protected readonly selectable = !isDemo(inject(Store));
  protected readonly uploads = computed(
    () => this.selectable && this.rows().some(({ fixed }) => !fixed),
  );
  private readonly list = viewChild(EntryListComponent);
  /** How many records are ticked: one can have several rows. */
  protected readonly selected = computed(() => tickedIds(this.rows()).length);

  /** Other rows are read from the first one on. */
  protected refined(how: 'narrowed' | 'widened'): void {
    this.refining.set(false);
    this[how].emit();
    void this.list()?.toTop();
  }

  protected tick(id: number, selected: boolean): void {
    const rows = this.rows().filter((row) => row.id === id);
    select(this.rows, selected, rows);
  }
}
