import { Component, computed, inject, input } from '@angular/core';
import { IonButton, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import type { Aktdata } from '../../services/activities/offered';
import { formattedByServer } from '../../services/formats/text';
import { DialogFrameComponent } from '../dialog/dialog-frame.component';
import { DialogRef } from '../dialog/dialog-ref';

/** Details of an activity, opened as a popover from the information button of its row. */
@Component({
  selector: 'app-popuphelper',
  imports: [DialogFrameComponent, IonButton, IonToolbar, TranslatePipe],
  template: `
    <dialog-frame
      [titel]="'GENERAL.GENERAL.information' | translate"
      [farbe]="farbe()"
      [arrow]="false"
    >
      <dl>
        @if (aktdata().beschreibung; as text) {
          <div>
            <dt>{{ 'GENERAL.GENERAL.description' | translate }}</dt>
            <dd class="text">{{ text }}</dd>
          </div>
        }
        @if (typ() === 'akt') {
          @if (hasPriority()) {
            <div class="row">
              <dt>{{ 'GENERAL.GENERAL.priority' | translate }}</dt>
              <dd>{{ aktdata().prioname }}</dd>
            </div>
          }
          <div class="row">
            <dt>{{ 'GENERAL.GENERAL.type' | translate }}</dt>
            <dd>{{ aktdata().typ2 }}</dd>
          </div>
        }
        <div>
          @if (typ() === 'akt') {
            <dt>{{ 'GENERAL.GENERAL.elements' | translate }}</dt>
          }
          <dd [innerHTML]="elements()"></dd>
        </div>
      </dl>
      <ion-toolbar footer>
        <ion-button expand="block" (click)="dialog.close()">OK</ion-button>
      </ion-toolbar>
    </dialog-frame>
  `,
  styles: `
    dl {
      display: grid;
      gap: 16px;
      margin: 0;
      padding: 16px;
      font-size: 1.0625rem;
    }

    .row {
      display: grid;
      grid-template-columns: minmax(6em, 1fr) 2fr;
      gap: 12px;
    }

    dt {
      font-weight: 700;
    }

    dd {
      margin: 0;
      overflow-wrap: anywhere;
      hyphens: auto;
    }

    .text {
      white-space: pre-line;
    }
  `,
})
export class PopuphelperPage {
  readonly dialog = inject<DialogRef<void>>(DialogRef);

  /** A one-time activity or a periodical one. */
  readonly typ = input<'akt' | 'rma'>();
  readonly aktdata = input<Aktdata>({});
  readonly farbe = input('pro');

  protected readonly elements = computed(() => formattedByServer(this.aktdata().elemente));
  protected readonly hasPriority = computed(() => ['0', ''].includes(String(this.aktdata().ih)));
}
