import { Component, inject } from '@angular/core';
import { IonBadge, IonIcon, IonLabel, IonTabBar, IonTabButton, IonTabs } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { home, notifications, options } from 'ionicons/icons';

import { BarMessageComponent } from '../../components/bar/bar-message.component';
import { BeaconsService } from '../../services/beacons/beacons.service';
import { DoneMessage } from '../../services/screen/done-message.service';
import { ToolsService } from '../../services/state/tools.service';

addIcons({ home, notifications, options });

/** The tabs have addresses only because a keyboard doesn't reach them without. */
@Component({
  selector: 'app-tabs',
  imports: [
    BarMessageComponent,
    IonBadge,
    IonIcon,
    IonLabel,
    IonTabBar,
    IonTabButton,
    IonTabs,
    TranslatePipe,
  ],
  template: `
    <ion-tabs>
      <bar-message slot="bottom" [text]="done.text()" />
      <ion-tab-bar slot="bottom">
        <ion-tab-button tab="home" href="/tabs/home">
          <ion-icon name="home" />
          <ion-label>{{ 'HOME.TABS.tab1' | translate }}</ion-label>
        </ion-tab-button>
        @if (beacons.BeaconsArray().length && tools.update() !== 'needed') {
          <ion-tab-button tab="notifications" href="/tabs/notifications">
            <ion-icon name="notifications" />
            <ion-label>{{ 'HOME.TABS.tab2' | translate }}</ion-label>
            @if (beacons.totalakts()) {
              <ion-badge>{{ beacons.totalakts() }}</ion-badge>
            }
          </ion-tab-button>
        }
        <ion-tab-button tab="account" href="/tabs/account">
          <ion-icon name="options" />
          <ion-label>{{ 'HOME.TABS.tab3' | translate }}</ion-label>
          @if (tools.anzahlupdate()) {
            <ion-badge>{{ tools.anzahlupdate() }}</ion-badge>
          }
        </ion-tab-button>
      </ion-tab-bar>
    </ion-tabs>
  `,
})
export class TabsPage {
  protected readonly beacons = inject(BeaconsService);
  protected readonly done = inject(DoneMessage);
  protected readonly tools = inject(ToolsService);
}
