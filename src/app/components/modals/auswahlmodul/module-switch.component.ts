import { Component, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton, IonButtons, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { swapHorizontal } from 'ionicons/icons';

import { DialogService } from '../../dialog/dialog.service';
import { AuswahlmodulPage } from './auswahlmodul.page';

addIcons({ swapHorizontal });

/** The button at the end of a module page's footer that leads to another module. */
@Component({
  selector: 'module-switch',
  imports: [IonButton, IonButtons, IonIcon, TranslatePipe],
  template: `
    <ion-buttons>
      <ion-button [attr.aria-label]="'GENERAL.GENERAL.modules' | translate" (click)="changeModul()">
        <ion-icon slot="icon-only" name="swap-horizontal" />
      </ion-button>
    </ion-buttons>
  `,
})
export class ModuleSwitchComponent {
  private readonly dialogs = inject(DialogService);
  private readonly router = inject(Router);

  /** Route of the page's own module. */
  readonly page = input.required<string>();
  /** What the page has to end before it is left, such as its event channels. */
  readonly leave = input<() => unknown>(() => undefined);

  protected async changeModul(): Promise<void> {
    const chosen = await this.dialogs.openDialog(AuswahlmodulPage, { page: this.page() });
    if (!chosen?.page) return;
    await this.leave()();
    await this.router.navigateByUrl(chosen.page, { replaceUrl: true });
  }
}
