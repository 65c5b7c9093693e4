import { ErrorHandler, inject, Injectable, Injector } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { AccountProcess } from './pages/home/account/process/account-process.service';
import { escapeText } from './services/formats/text';
import { OverlaysService } from './services/screen/overlays.service';

/** Tells the user of every error that no page has handled: it may be why nothing happens. */
@Injectable()
export class AppErrorHandler extends ErrorHandler {
  readonly #injector = inject(Injector);
  #showing = false;

  override handleError(error: unknown): void {
    super.handleError(error);
    // Browsers report some notices about their own work as errors without an error.
    if (error instanceof Error && error.cause instanceof ErrorEvent) return;
    if (this.#showing) return;
    this.#showing = true;
    this.#show(error)
      .catch((failure: unknown) => console.error(failure))
      .finally(() => (this.#showing = false));
  }

  async #show(error: unknown): Promise<void> {
    const translate = this.#injector.get(TranslateService);
    const overlays = this.#injector.get(OverlaysService);
    // Work that broke off leaves its overlays open, the wait and the progress one. That of the account
    // ends by itself, and what is entered while the account is replaced would be lost.
    if (!this.#injector.get(AccountProcess).inprocess()) {
      overlays.stopwait();
      overlays.stopwait();
    }
    const text = translate.instant('HOME.START.unexpected', { info: escapeText(error) });
    await overlays.choose(text, translate.instant('GENERAL.ALERTS.error'), ['OK']);
  }
}
