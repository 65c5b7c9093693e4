import { inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { FullStorage } from '../../../../services/db/full-storage';
import { log } from '../../../../services/log';
import { OverlaysService } from '../../../../services/screen/overlays.service';
import { isRefused } from '../../../../services/server/request';

/** Long work of the settings page. One runs at a time. */
@Injectable({ providedIn: 'root' })
export class AccountProcess {
  readonly #overlays = inject(OverlaysService);
  readonly #storage = inject(FullStorage);
  readonly #translate = inject(TranslateService);

  readonly #inprocess = signal(false);
  readonly inprocess = this.#inprocess.asReadonly();

  /**
   * Blocks the screen until the work has ended, and until the user has read why it failed. `failed`
   * goes before the reason. Completes with true when all went well; during other work it does nothing.
   */
  async run(work: () => Promise<unknown>, failed?: string): Promise<boolean> {
    if (this.#inprocess()) return false;
    this.#inprocess.set(true);
    this.#overlays.dowait();
    try {
      await (failed ? this.step(failed, work()) : work());
      return true;
    } catch (error) {
      log('AccountProcess', error);
      await this.#tell(error);
      return false;
    } finally {
      this.#overlays.stopwait();
      this.#inprocess.set(false);
    }
  }

  /** Puts the text before the message of a step that fails. */
  async step<T>(failed: string, work: Promise<T>): Promise<T> {
    try {
      return await work;
    } catch (error) {
      const text = this.#translate.instant(failed).replace(/!$/, '');
      throw new Error(`${text}: ${this.#reason(error)}`, { cause: error });
    }
  }

  async #tell(error: unknown): Promise<void> {
    const title = isRefused(error) ? 'GENERAL.ALERTS.attention' : 'GENERAL.ALERTS.error';
    await this.#overlays.choose(this.#reason(error), this.#translate.instant(title), ['OK']);
  }

  #reason(error: unknown): string {
    const told = this.#storage.explain(error);
    return told instanceof Error ? told.message : String(told);
  }
}
