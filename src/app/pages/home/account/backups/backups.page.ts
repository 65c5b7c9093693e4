import { Component, inject, type OnInit, signal } from '@angular/core';
import { IonButton, IonIcon, IonItem, IonItemDivider, IonLabel, IonList } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { downloadOutline } from 'ionicons/icons';

import { DialogFrameComponent } from '../../../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../../../components/dialog/dialog-ref';
import { Server } from '../../../../services/server/call';
import { AccountProcess } from '../process/account-process.service';

addIcons({ downloadOutline });

interface Backup {
  readonly name: string;
  readonly datum: string;
  /** Its name on the server. */
  readonly file: string;
}

const FAILED = 'GENERAL.ALERTS.downloaderror';

/** The backups on the server. Closes with the chosen one. */
@Component({
  selector: 'app-backups',
  imports: [
    DialogFrameComponent,
    IonButton,
    IonIcon,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  template: `
    <dialog-frame titel="Backups" (back)="dialog.close()">
      @if (elemente(); as backups) {
        <ion-list lines="full">
          @if (backups.length) {
            <ion-item-divider>{{ 'GENERAL.GENERAL.files' | translate }}</ion-item-divider>
          }
          @for (backup of backups; track backup.file) {
            <ion-item>
              <ion-label class="ion-text-wrap">{{ backup.name }} [{{ backup.datum }}]</ion-label>
              <ion-button
                slot="end"
                fill="clear"
                size="large"
                [attr.aria-label]="('HOME.ACCOUNT.restorebackup' | translate) + ' ' + backup.name"
                (click)="download(backup)"
              >
                <ion-icon slot="icon-only" name="download-outline" />
              </ion-button>
            </ion-item>
          } @empty {
            <p class="ion-padding">{{ 'HOME.ACCOUNT.nobackups' | translate }}</p>
          }
        </ion-list>
      }
    </dialog-frame>
  `,
})
export class BackupsPage implements OnInit {
  readonly dialog = inject<DialogRef<Blob>>(DialogRef);
  readonly #process = inject(AccountProcess);
  readonly #server = inject(Server);

  /** Nothing until the server has answered. */
  protected readonly elemente = signal<readonly Backup[] | undefined>(undefined);

  ngOnInit(): void {
    void this.#process.run(async () => {
      this.elemente.set(await this.#server.call<Backup[]>('loadBackups', {}, { isList: true }));
    }, FAILED);
  }

  protected async download({ file }: Backup): Promise<void> {
    await this.#process.run(async () => {
      this.dialog.close(await this.#server.blob('getBackup', { f: file }));
    }, FAILED);
  }
}
