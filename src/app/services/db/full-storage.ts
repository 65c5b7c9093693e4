import { inject, Injectable, Injector } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

/** What SQLite, browsers and both kinds of phones say of it; some give their error a name alone. */
const FULL = /disk is full|quota|(no|enough|out of) space|failed to write blobs/i;

/** Its message says what to do. */
export class StorageFullError extends Error {}

/** Puts it into words for the user when something can't be stored because the storage is full. */
@Injectable({ providedIn: 'root' })
export class FullStorage {
  // The texts are asked for only then: much that stores needs none.
  readonly #injector = inject(Injector);

  /** The step itself; its failure says what to do. */
  async told<T>(step: Promise<T>): Promise<T> {
    try {
      return await step;
    } catch (error) {
      throw this.explain(error);
    }
  }

  /** Any other error stays as it is. */
  explain(error: unknown): unknown {
    if (!FULL.test(String(error))) return error;
    const text = this.#injector.get(TranslateService).instant('GENERAL.ALERTS.storagefull');
    return new StorageFullError(text, { cause: error });
  }
}
