import { Component, computed, input, output } from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { printOutline, scanOutline } from 'ionicons/icons';

import { qrImage } from './qr';

addIcons({ printOutline, scanOutline });

/** The code of the record in a form, with the buttons that replace and print it. */
@Component({
  selector: 'code-row',
  imports: [IonButton, IonIcon, TranslatePipe],
  template: `
    @if (image(); as image) {
      <svg [attr.viewBox]="'0 0 ' + image.size + ' ' + image.size" aria-hidden="true">
        <path [attr.d]="image.path" />
      </svg>
    }
    <div class="text">
      <span class="label">{{ 'GENERAL.GENERAL.barcode' | translate }}</span>
      <span class="code">{{ code() }}</span>
      <div class="buttons">
        <ion-button
          fill="outline"
          [disabled]="disabled()"
          [attr.aria-label]="'GENERAL.SCANNER.scan' | translate"
          (click)="scan.emit()"
        >
          <ion-icon slot="icon-only" name="scan-outline" />
        </ion-button>
        @if (printable()) {
          <ion-button
            fill="outline"
            [attr.aria-label]="'GENERAL.PRINTER.print' | translate"
            (click)="print.emit()"
          >
            <ion-icon slot="icon-only" name="print-outline" />
          </ion-button>
        }
      </div>
    </div>
  `,
  styles: `
    :host {
      display: flex;
      gap: 16px;
    }
    svg {
      flex: none;
      width: 150px;
      height: 150px;
      border-radius: var(--radius);
      background: #fff;
      shape-rendering: crispEdges;
    }
    .text {
      display: flex;
      flex: 1;
      flex-direction: column;
      min-width: 0;
    }
    .label {
      color: var(--text-2);
      font-size: 0.9375rem;
    }
    .code {
      font-size: 1.0625rem;
      font-weight: 600;
      overflow-wrap: anywhere;
    }
    .buttons {
      display: flex;
      gap: 8px;
      margin-top: auto;
    }
    :host(.plain) .text {
      display: grid;
      grid-template-columns: 1fr auto;
      column-gap: 16px;
    }
    :host(.plain) .buttons {
      grid-area: 1 / 2 / span 2;
    }
    ion-button {
      --padding-start: 16px;
      --padding-end: 16px;
      margin: 0;
    }
  `,
  host: { '[class.plain]': '!image()' },
})
export class CodeRowComponent {
  readonly code = input<string | null>('');
  /** The code stays as it is. */
  readonly disabled = input(false);
  /** Shows it as a code for scanners too. */
  readonly drawn = input(true);
  /** The record is stored and a printer is chosen. */
  readonly printable = input(false);

  readonly scan = output();
  readonly print = output();

  protected readonly image = computed(() => this.drawn() && qrImage(this.code() ?? ''));
}
