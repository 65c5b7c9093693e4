import { Component, inject, linkedSignal, input } from '@angular/core';
import { IonButton, IonIcon, IonItem, IonList } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { trash } from 'ionicons/icons';

import { DialogFrameComponent } from '../../../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../../../components/dialog/dialog-ref';
import type { Account } from '../../../../services/server/user';

addIcons({ trash });

/** What is left of the list (0), or the account to sign in with again (1). */
type HistoryResult = { action: 0; user: readonly Account[] } | { action: 1; user: Account };

/** The accounts that were signed in on this device. */
@Component({
  selector: 'app-cuser',
  imports: [DialogFrameComponent, IonButton, IonIcon, IonItem, IonList, TranslatePipe],
  template: `
    <dialog-frame
      [titel]="'HOME.CUSER.title' | translate"
      (back)="dialog.close({ action: 0, user: list() })"
    >
      <ion-list lines="full">
        @for (account of list(); track $index) {
          <ion-item>
            <button class="account" (click)="dialog.close({ action: 1, user: account })">
              <b>{{ account.url }}</b>
              <span>{{ account.user }}</span>
            </button>
            <ion-button
              slot="end"
              fill="outline"
              [attr.aria-label]="('GENERAL.BUTTONS.delete' | translate) + ': ' + account.user"
              (click)="deleteaccount(account)"
            >
              <ion-icon slot="icon-only" name="trash" />
            </ion-button>
          </ion-item>
        }
      </ion-list>
    </dialog-frame>
  `,
  styles: `
    .account {
      flex: 1;
      display: grid;
      gap: 4px;
      align-content: center;
      min-height: 72px;
      padding: 8px 0;
      background: none;
      color: inherit;
      font: inherit;
      text-align: start;
      overflow-wrap: anywhere;
    }
  `,
})
export class CuserPageModal {
  readonly dialog = inject<DialogRef<HistoryResult>>(DialogRef);

  readonly accounts = input<readonly Account[]>([]);
  protected readonly list = linkedSignal(() => this.accounts());

  protected deleteaccount({ url, user }: Account): void {
    this.list.update((list) => list.filter((each) => each.url !== url || each.user !== user));
    // What was seen to go stays away, however the dialog is left.
    this.dialog.result = { action: 0, user: this.list() };
  }
}
