import { inject, Injectable } from '@angular/core';

import { Store } from '../../platform/store';

/** May the app go on with its work while it is in the background? */
@Injectable({ providedIn: 'root' })
export class BackgroundService {
  readonly #store = inject(Store);

  /** On until somebody switches it off. */
  getStatus(): boolean {
    return Number.parseInt(this.#store.get('usebg') || '1') === 1;
  }

  enablingbg(status: boolean): Promise<void> {
    return this.#store.set('usebg', status ? '1' : '0');
  }
}
