import { ErrorHandler, inject, Injectable, Injector } from '@angular/core';
import { AlertController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';

import { OverlaysService } from './services/tools/overlays.service';

/** Tells the user of every error that no page has handled: it may be why nothing happens. */
@Injectable()
export class AppErrorHandler extends ErrorHandler {
  private readonly injector = inject(Injector);
  private showing = false;

  override handleError(error: unknown): void {
    super.handleError(error);
    // Browsers report some notices about their own work as errors without an error.
    if (error instanceof Error && error.cause instanceof ErrorEvent) return;
    if (this.showing) return;
    this.showing = true;
    this.show(error)
      .catch((failure: unknown) => console.error(failure))
      .finally(() => (this.showing = false));
  }

  private async show(error: unknown): Promise<void> {
    const translate = this.injector.get(TranslateService);
    const overlays = this.injector.get(OverlaysService);
    // Work that broke off leaves its overlays open, the wait and the progress one.
    overlays.stopwait();
    overlays.stopwait();
    const info = error instanceof Error ? error.message : String(error);
    const alert = await this.injector.get(AlertController).create({
      header: translate.instant('GENERAL.ALERTS.error'),
      message: translate.instant('HOME.START.unexpected', { info }),
      buttons: ['OK'],
    });
    await alert.present();
    await alert.onDidDismiss();
  }
}
