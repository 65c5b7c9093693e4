import { Component, inject, input } from '@angular/core';
import { IonIcon, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { downloadOutline } from 'ionicons/icons';

import { type ServerFile, ServerFiles } from './server-files.service';

addIcons({ downloadOutline });

/** A file on the server, as a row that fetches and opens it. */
@Component({
  selector: 'server-file',
  imports: [IonIcon, IonSpinner, TranslatePipe],
  template: `
    <button type="button" [disabled]="files.loading()" (click)="files.open(file())">
      <span>{{ file().name }}</span>
      @if (files.loading() === file()) {
        <ion-spinner />
      } @else {
        <ion-icon
          name="download-outline"
          [attr.aria-label]="'GENERAL.BUTTONS.download' | translate"
        />
      }
    </button>
  `,
  styles: `
    :host {
      display: block;
      border-top: 1px solid var(--ion-border-color);
    }
    button {
      display: flex;
      align-items: center;
      justify-content: space-between;
      gap: 16px;
      width: 100%;
      min-height: 60px;
      padding: 8px 16px;
      background: none;
      color: inherit;
      font: inherit;
      text-align: start;
      overflow-wrap: anywhere;
    }
    ion-icon,
    ion-spinner {
      flex: none;
      width: 32px;
      height: 32px;
      color: var(--ion-color-primary);
    }
  `,
})
export class ServerFileComponent {
  protected readonly files = inject(ServerFiles);

  readonly file = input.required<ServerFile>();
}
