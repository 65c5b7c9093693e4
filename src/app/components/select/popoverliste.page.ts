import { Component, inject, input } from '@angular/core';
import { IonButton, IonItem, IonLabel, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { DialogFrameComponent } from '../dialog/dialog-frame.component';
import { DialogRef } from '../dialog/dialog-ref';
import { VirtualForDirective } from '../virtual-list/virtual-for.directive';
import { VirtualListComponent } from '../virtual-list/virtual-list.component';

interface Item {
  readonly id: number | string;
  readonly bezeichnung: string;
  /** Shown under the name. */
  readonly barcode: string;
}

/** A short list with one button. Closes with the id of the tapped item, empty for the button. */
@Component({
  selector: 'app-popoverliste',
  imports: [
    DialogFrameComponent,
    IonButton,
    IonItem,
    IonLabel,
    IonToolbar,
    TranslatePipe,
    VirtualForDirective,
    VirtualListComponent,
  ],
  template: `
    <dialog-frame [titel]="titel()" [farbe]="farbe()" [arrow]="false">
      @if (text()) {
        <p class="ion-padding-horizontal">
          {{ liste().length ? text() : ('EQUIPMENT.message1' | translate) }}
        </p>
      }
      <virtual-list>
        <ion-item
          *virtualFor="let item of liste()"
          button
          lines="full"
          [detail]="false"
          (click)="dialog.close({ selection: item.id })"
        >
          <ion-label class="ion-text-wrap">
            <h2>{{ item.bezeichnung || (item.barcode ? '' : '–') }}</h2>
            @if (item.barcode) {
              <p>{{ item.barcode }}</p>
            }
          </ion-label>
        </ion-item>
      </virtual-list>
      <ion-toolbar footer>
        <ion-button expand="block" (click)="dialog.close({ selection: '' })">
          {{ buttontext() }}
        </ion-button>
      </ion-toolbar>
    </dialog-frame>
  `,
  // a reader in a corridor hears the tags of a whole floor
  styles: 'virtual-list { max-height: calc(100dvh - 250px) }',
})
export class PopoverlistePage {
  readonly dialog = inject<DialogRef<{ selection: number | string }>>(DialogRef);

  readonly liste = input<readonly Item[]>([]);
  readonly farbe = input('pro');
  readonly titel = input('');
  readonly buttontext = input('');
  /** Instruction above the items. */
  readonly text = input('');
}
