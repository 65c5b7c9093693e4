import { inject, Injectable } from '@angular/core';
import { BehaviorSubject, type Subscription } from 'rxjs';

import { Device } from '../../platform/device';
import { Store } from '../../platform/store';

/** Is the app in the background? Only known while the user lets it work there. */
@Injectable({ providedIn: 'root' })
export class BackgroundService {
  readonly #device = inject(Device);
  readonly #store = inject(Store);

  readonly #inBackground = new BehaviorSubject(false);
  readonly appinBackgroundObservable = this.#inBackground.asObservable();
  #changes?: Subscription;

  constructor() {
    void this.enablingbg(this.getStatus());
  }

  get appinBackground(): boolean {
    return this.#inBackground.value;
  }

  /** On until somebody switches it off. */
  getStatus(): boolean {
    return Number.parseInt(this.#store.get('usebg') || '1') === 1;
  }

  enablingbg(status: boolean): Promise<void> {
    this.#changes?.unsubscribe();
    this.#changes = status
      ? this.#device.active.subscribe((active) => this.#inBackground.next(!active))
      : undefined;
    return this.#store.set('usebg', status ? '1' : '0');
  }
}
