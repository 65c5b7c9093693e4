import { Component, inject, input, output } from '@angular/core';
import { IonIcon, IonItem, IonLabel, IonToggle } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { arrowUndo, cloudDownload, globe } from 'ionicons/icons';

import { environment } from '../../../../../environments/environment';
import { InAppBrowser } from '../../../../platform/in-app-browser';
import { Store } from '../../../../platform/store';
import { NO_VERSION, UserService } from '../../../../services/server/user';
import { ToolsService } from '../../../../services/state/tools.service';

addIcons({ arrowUndo, cloudDownload, globe });

/** What administrators use to look into a fault. */
@Component({
  selector: 'support-functions',
  imports: [IonIcon, IonItem, IonLabel, IonToggle, TranslatePipe],
  template: `
    <ion-item>
      <ion-toggle
        [checked]="store.get('debug') === '1'"
        (ionChange)="store.set('debug', $event.detail.checked ? '1' : '0')"
      >
        {{
          (store.get('debug') === '1'
            ? 'HOME.ACCOUNT.debugmodusison'
            : 'HOME.ACCOUNT.debugmodusisoff'
          ) | translate
        }}
      </ion-toggle>
    </ion-item>
    <ion-item button [detail]="false" [disabled]="inprocess()" (click)="downgrade()">
      <ion-icon slot="start" name="arrow-undo" />
      <ion-label>Downgrade Version</ion-label>
    </ion-item>
    @if (testPageUrl) {
      <ion-item button [detail]="false" [disabled]="inprocess()" (click)="anappbrowser()">
        <ion-icon slot="start" name="globe" />
        <ion-label>Test Browser</ion-label>
      </ion-item>
    }
    <ion-item
      button
      lines="none"
      [detail]="false"
      [disabled]="inprocess()"
      (click)="restore.emit()"
    >
      <ion-icon slot="start" name="cloud-download" />
      <ion-label>{{ 'HOME.ACCOUNT.restorebackup' | translate }}</ion-label>
    </ion-item>
  `,
  styleUrl: './rows.css',
})
export class SupportComponent {
  private readonly browser = inject(InAppBrowser);
  private readonly tools = inject(ToolsService);
  private readonly users = inject(UserService);
  protected readonly store = inject(Store);
  protected readonly testPageUrl = environment.testPageUrl;

  readonly inprocess = input(false);
  readonly restore = output();

  /** The app takes itself for an updated one, until the account is downloaded again. */
  protected async downgrade(): Promise<void> {
    await this.users.saveVersion(NO_VERSION);
    this.tools.version.set(NO_VERSION);
    this.tools.update.set('needed');
  }

  protected anappbrowser(): Promise<void> {
    const token = encodeURIComponent(this.store.get('token') ?? '');
    return this.browser.open(`${this.testPageUrl}/test/login/ticket/?xtoken=${token}`);
  }
}
