import { Component, inject, input } from '@angular/core';
import { IonButton, IonItem, IonLabel, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { DialogFrameComponent } from '../../dialog/dialog-frame.component';
import { DialogRef } from '../../dialog/dialog-ref';

interface Item {
  readonly id: number | string;
  readonly bezeichnung: string;
  /** Shown under the name. */
  readonly barcode: string;
}

/** A short list with one button. Closes with the id of the tapped item, empty for the button. */
@Component({
  selector: 'app-popoverliste',
  imports: [DialogFrameComponent, IonButton, IonItem, IonLabel, IonToolbar, TranslatePipe],
  template: `
    <dialog-frame [titel]="titel()" [farbe]="farbe()" [arrow]="false">
      @if (text()) {
        <p class="ion-padding-horizontal">
          {{ liste().length ? text() : ('EQUIPMENT.message1' | translate) }}
        </p>
      }
      @for (item of liste(); track item.id) {
        <ion-item
          button
          lines="full"
          [detail]="false"
          (click)="dialog.close({ selection: item.id })"
        >
          <ion-label class="ion-text-wrap">
            <h2>{{ item.bezeichnung }}</h2>
            @if (item.barcode) {
              <p>{{ item.barcode }}</p>
            }
          </ion-label>
        </ion-item>
      }
      <ion-toolbar footer>
        <ion-button expand="block" (click)="dialog.close({ selection: '' })">
          {{ buttontext() }}
        </ion-button>
      </ion-toolbar>
    </dialog-frame>
  `,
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
