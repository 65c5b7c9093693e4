import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  computed,
  inject,
  input,
  model,
  output,
  signal,
  type WritableSignal,
} from '@angular/core';
import { IonButton, IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudUploadOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/helpers/bar/bar-button.component';
import { Store } from '../../platform/store';
import type { PictureGroup } from '../../services/pictures/kinds';
import type { SearchField } from '../../services/transfer/download-search';
import type { StockFilter } from '../../services/transfer/stock-rows';
import { PictureBadgeComponent } from '../classes/picture-badge.component';
import { SelectAllComponent } from '../classes/select-all.component';
import { select } from '../classes/selection';
import { EntryListComponent } from './entry-list.component';
import { ListFrameComponent } from './list-frame.component';
import { type EntryRow, tickedIds } from './rows';
import { SearchPaneComponent } from './search-pane.component';

addIcons({ cloudUploadOutline });

/** The fields that narrow a long list. */
export interface Narrow {
  readonly fields: readonly SearchField<StockFilter>[];
  readonly filter: WritableSignal<StockFilter>;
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
  template: `
    <list-frame
      [page]="page()"
      [titel]="titel() | translate"
      [farbe]="farbe()"
      [scroll]="false"
      [covered]="covered()"
      [fromPage]="fromPage()"
      [hasBack]="refining()"
      (back)="refining.set(false)"
    >
      @if (pictures(); as typ) {
        <picture-badge
          head
          [typ]="typ"
          [(bildertasks)]="bildertasks"
          (sent)="picturesSent.emit()"
        />
      }
      <ng-template #list>
        @if (rows().length) {
          <div class="list">
            @if (selectable && ticksAll()) {
              <select-all [(rows)]="rows" />
            }
            <entry-list
              [rows]="rows()"
              [selectable]="selectable"
              [deleting]="true"
              (open)="open.emit($event)"
              (delete)="delete.emit($event)"
              (info)="info.emit($event)"
              (act)="act.emit($event)"
              (tick)="tick($event.row.id, $event.selected)"
            />
          </div>
        } @else if (narrow()) {
          <div class="none">
            <h2>{{ empty() | translate }}</h2>
            <p>{{ hint() | translate }}</p>
          </div>
        } @else if (loaded()) {
          <div class="empty">
            <h2>{{ empty() | translate }}</h2>
            <p>{{ hint() | translate }}</p>
          </div>
        }
      </ng-template>
      @if (narrow(); as by) {
        <search-pane
          [fields]="by.fields"
          [filter]="by.filter"
          [found]="!!rows().length"
          [narrows]="true"
          [(refining)]="refining"
          (find)="refining.set(false); narrowed.emit()"
          (clear)="refining.set(false); widened.emit()"
        >
          <ng-container [ngTemplateOutlet]="list" />
        </search-pane>
      } @else {
        <ng-container [ngTemplateOutlet]="list" />
      }
      @if (uploads()) {
        <ion-toolbar main [class.refining]="refining()">
          @if (selected()) {
            <ion-button expand="block" (click)="upload.emit()">
              <ion-icon slot="start" name="cloud-upload-outline" />
              {{ 'REGISTER.upload' | translate: { count: selected() } }}
            </ion-button>
          } @else {
            <p>{{ 'REGISTER.ticktoupload' | translate }}</p>
          }
        </ion-toolbar>
      }
      <ng-container bar>
        <ng-content select="[bar]" />
        @if (narrow() && rows().length && !refining()) {
          <bar-button
            class="refines"
            icon="filter"
            [label]="'GENERAL.BUTTONS.filter' | translate"
            (do)="refining.set(true)"
          />
        }
      </ng-container>
    </list-frame>
  `,
  styles: `
    .list {
      display: flex;
      flex-direction: column;
      height: 100%;
    }
    entry-list {
      flex: 1;
    }
    p {
      margin: 0;
      text-align: center;
    }
    .none {
      padding: 16px;
      font-size: 1.0625rem;
      text-align: center;
      text-wrap: balance;
    }
    .none h2 {
      margin: 0 0 8px;
      font-size: 1.0625rem;
      font-weight: 600;
    }
    @media (min-width: 768px) {
      .refines {
        display: none;
      }
    }
    @media (max-width: 767px) {
      ion-toolbar.refining {
        display: none;
      }
    }
  `,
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
  readonly bildertasks = model(0);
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
  protected readonly selectable = inject(Store).get('usr') !== 'demo';
  protected readonly uploads = computed(
    () => this.selectable && this.rows().some(({ fixed }) => !fixed),
  );
  /** How many records are ticked: one can have several rows. */
  protected readonly selected = computed(() => tickedIds(this.rows()).length);

  protected tick(id: number, selected: boolean): void {
    const rows = this.rows().filter((row) => row.id === id);
    select(this.rows, selected, rows);
  }
}
