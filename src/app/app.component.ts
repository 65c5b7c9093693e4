import { afterNextRender, Component, inject, signal, viewChild } from '@angular/core';
import { IonApp, IonButton, IonIcon, IonRouterOutlet, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { alertCircle, close, copy, lockClosed } from 'ionicons/icons';

import { CloudSignIn } from './platform/cloud-sign-in';
import { Device } from './platform/device';
import { Back } from './services/back/back.service';
import { BeaconsService } from './services/beacons/beacons.service';
import { DbService } from './services/db/db.service';
import { log } from './services/log';
import { FcmService } from './services/push/fcm.service';
import { AppStart } from './services/start/app-start.service';
import { ModuleStart } from './services/start/module-start.service';
import { Unfinished } from './services/unfinished/unfinished.service';

addIcons({ alertCircle, close, copy, lockClosed });

/** Holds the pages and says in their place why they can't work while the database is not open. */
@Component({
  selector: 'app-root',
  imports: [IonApp, IonButton, IonIcon, IonRouterOutlet, IonSpinner, TranslatePipe],
  templateUrl: './app.component.html',
  styleUrl: './app.component.css',
})
export class AppComponent {
  private readonly back = inject(Back);
  private readonly cloud = inject(CloudSignIn);
  private readonly device = inject(Device);
  private readonly push = inject(FcmService);
  private readonly appStart = inject(AppStart);
  private readonly moduleStart = inject(ModuleStart);
  private readonly unfinished = inject(Unfinished);
  protected readonly db = inject(DbService);

  private readonly pages = viewChild.required(IonRouterOutlet);
  protected readonly warned = signal(false);

  constructor() {
    // heard in every module, also where the system has reloaded the page in one
    inject(BeaconsService);
    afterNextRender(() => this.back.start(this.pages()));
    // In this order, because the second needs the tables that the first one makes.
    void this.appStart
      .start()
      .then(() => this.moduleStart.start())
      .then(() => this.unfinished.start());
    void this.initializeApp();
  }

  private async initializeApp(): Promise<void> {
    void this.device.hideStatusBar();
    void this.device.hideSplashScreen();
    this.cloud.user.subscribe((user) => log('cloud user', user !== null));
    // Refused, or no push service here: the app works without.
    await this.push.registerNotifications().then(
      () => this.push.addListeners(),
      () => undefined,
    );
  }

  protected reload(): void {
    location.reload();
  }
}
