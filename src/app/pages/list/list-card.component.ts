import { Component, computed, inject, input, model, output } from '@angular/core';
import { IonButton, IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudUploadOutline } from 'ionicons/icons';

import { Store } from '../../platform/store';
import type { PictureGroup } from '../../services/pictures/kinds';
import { PictureBadgeComponent } from '../classes/picture-badge.component';
import { SelectAllComponent } from '../classes/select-all.component';
import { select } from '../classes/selection';
import { EntryListComponent } from './entry-list.component';
import { ListFrameComponent } from './list-frame.component';
import { type EntryRow, tickedIds } from './rows';

addIcons({ cloudUploadOutline });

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
    EntryListComponent,
    IonButton,
    IonIcon,
    IonToolbar,
    ListFrameComponent,
    PictureBadgeComponent,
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
    >
      @if (pictures(); as typ) {
        <picture-badge
          head
          [typ]="typ"
          [(bildertasks)]="bildertasks"
          (sent)="picturesSent.emit()"
        />
      }
      @if (rows().length) {
        <div class="list">
          @if (selectable) {
            <select-all [(rows)]="rows" />
          }
          <entry-list
            [rows]="rows()"
            [selectable]="selectable"
            [deleting]="true"
            (open)="open.emit($event)"
            (delete)="delete.emit($event)"
            (info)="info.emit($event)"
            (tick)="tick($event.row.id, $event.selected)"
          />
        </div>
      } @else if (loaded()) {
        <div class="empty">
          <h2>{{ empty() | translate }}</h2>
          <p>{{ hint() | translate }}</p>
        </div>
      }
      @if (uploads()) {
        <ion-toolbar main>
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
      <ng-container bar><ng-content select="[bar]" /></ng-container>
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

  readonly open = output<Row>();
  readonly delete = output<Row>();
  /** The button for more about a row. */
  readonly info = output<Row>();
  /** The ticked rows. */
  readonly upload = output();
  /** Pictures that an earlier upload had left behind have gone up. */
  readonly picturesSent = output();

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
