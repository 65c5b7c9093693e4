/*
 * Shows the changed rows of a register, lets the user tick them and passes every wish on to the
 * page around it. Ticks live in the rows themselves: a tick in the list or in the select-all box
 * writes to the two-way bound rows, and the count on the upload button is computed from them. The
 * upload event therefore carries no ids; the page finds the ticked rows in its own binding.
 * Loading, deleting, searching and scanning are left to the page.
 */
import { Component, computed, inject, input, model, output } from '@angular/core';
import { IonButton, IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { addCircleOutline, cloudUploadOutline, scanOutline, search } from 'ionicons/icons';

import { Store } from '../../platform/store';
import { Codes } from '../../services/codes/codes.service';
import type { PictureGroup } from '../../services/pictures/kinds';
import { PictureBadgeComponent } from '../classes/picture-badge.component';
import { SelectAllComponent } from '../classes/select-all.component';
import { select } from '../classes/selection';
import { BarButtonComponent } from '../../components/helpers/bar/bar-button.component';
import { EntryListComponent } from './entry-list.component';
import { ListFrameComponent } from './list-frame.component';
import type { RegisterRow } from './rows';

// The template asks for these by name in kebab case, such as 'add-circle-outline' for
// addCircleOutline. An icon that is used there without being registered stays blank.
addIcons({ addCircleOutline, cloudUploadOutline, scanOutline, search });

/** The first card of a register: what was changed on this device and waits for its upload. */
@Component({
  selector: 'register-list',
  imports: [
    BarButtonComponent,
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
      [scroll]="false"
      [covered]="covered()"
    >
      <picture-badge head [typ]="pictures()" [(bildertasks)]="bildertasks" />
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
            (tick)="select(rows, $event.selected, [$event.row])"
          />
        </div>
      } @else if (loaded()) {
        <div class="empty">
          <h2>{{ empty() | translate }}</h2>
          <p>{{ 'REGISTER.empty' | translate }}</p>
        </div>
      }
      @if (selectable && rows().length) {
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
      <ng-container bar>
        <bar-button
          icon="add-circle-outline"
          [label]="'GENERAL.BUTTONS.add' | translate"
          (do)="add.emit()"
        />
        <bar-button
          icon="search"
          [label]="'GENERAL.BUTTONS.search' | translate"
          (do)="find.emit()"
        />
        <bar-button
          icon="scan-outline"
          [label]="'REGISTER.scan' | translate"
          [disabled]="codes.scanning()"
          (do)="scan.emit()"
        />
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
  `,
})
export class RegisterListComponent {
  /** Route of the module, and keys of its title and of what it says without any rows. */
  readonly page = input.required<string>();
  readonly titel = input.required<string>();
  /**
   * Translated as the heading of the empty state, which stands there only when there are no rows
   * and loaded is true.
   */
  readonly empty = input.required<string>();
  /** Its kinds of pictures. */
  readonly pictures = input.required<readonly PictureGroup[]>();
  /**
   * A model and not an input, because ticking writes to it. The page must bind it two-way, or it
   * won't see which rows are ticked when upload comes.
   */
  readonly rows = model.required<readonly RegisterRow[]>();
  readonly bildertasks = model(0);
  /**
   * A page that reads its rows later must pass false until then, or the list claims to be empty
   * while it is still being read.
   */
  readonly loaded = input(true);
  readonly covered = input(false);

  readonly add = output();
  readonly open = output<RegisterRow>();
  readonly delete = output<RegisterRow>();
  /** The ticked rows. */
  readonly upload = output();
  readonly find = output();
  readonly scan = output();

  /**
   * Its scanning state disables the scan button, so that no second scan is started from here
   * during one.
   */
  protected readonly codes = inject(Codes);
  /**
   * A template reaches only members of its class, so the imported function is held here. It is
   * given the rows model itself, not its value, together with the new state and the one row that
   * was tapped.
   */
  protected readonly select = select;
  /** The demo user uploads nothing. */
  protected readonly selectable = inject(Store).get('usr') !== 'demo';
  /**
   * Decides what the toolbar shows: with two of three rows ticked it is 2 and the upload button
   * names that count; with none it is 0 and a hint to tick something takes the button's place.
   */
  protected readonly selected = computed(
    () => this.rows().filter(({ selected }) => selected).length,
  );
}
