import { Component, inject } from '@angular/core';
import { IonButton, IonButtons, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { home } from 'ionicons/icons';

import { Back } from '../../services/back/back.service';

addIcons({ home });

/** The way from a module to the menu, at the start of the page's title bar. */
@Component({
  selector: 'home-button',
  imports: [IonButton, IonButtons, IonIcon, TranslatePipe],
  template: `
    <ion-buttons>
      <ion-button [attr.aria-label]="'HOME.TABS.tab1' | translate" (click)="gohome()">
        <ion-icon slot="icon-only" name="home" />
      </ion-button>
    </ion-buttons>
  `,
})
export class HomeButtonComponent {
  private readonly back = inject(Back);

  protected gohome(): Promise<void> {
    return this.back.leaveFor('home');
  }
}
