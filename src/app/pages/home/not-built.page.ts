import { Component, input } from '@angular/core';
import { IonContent, IonFooter, IonHeader, IonIcon, IonTitle, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { construct } from 'ionicons/icons';

import { ModuleSwitchComponent } from '../../components/modals/auswahlmodul/module-switch.component';
import { HomeButtonComponent } from '../classes/home-button.component';

addIcons({ construct });

/** Stands in for a part of the app that is still to come. */
@Component({
  selector: 'app-not-built',
  imports: [
    HomeButtonComponent,
    IonContent,
    IonFooter,
    IonHeader,
    IonIcon,
    IonTitle,
    IonToolbar,
    ModuleSwitchComponent,
    TranslatePipe,
  ],
  template: `
    <ion-header>
      <ion-toolbar>
        <home-button slot="start" />
        <ion-title role="heading" aria-level="1">{{ title() | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <div class="empty">
        <ion-icon name="construct" aria-hidden="true" />
        <h2>{{ 'HOME.START.notbuilt' | translate }}</h2>
      </div>
    </ion-content>
    @if (page()) {
      <ion-footer>
        <ion-toolbar><module-switch slot="end" [page]="page()" /></ion-toolbar>
      </ion-footer>
    }
  `,
})
export class NotBuiltPage {
  /** Key of the title. */
  readonly title = input('');
  /** Route of the module; a tab has none. */
  readonly page = input('');
}
