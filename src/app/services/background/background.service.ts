import { inject, Injectable } from '@angular/core';
import { BehaviorSubject } from 'rxjs';

import { Device } from '../../platform/device';
import { Store } from '../../platform/store';

/** Is the app in the background, and may it go on there? */
@Injectable({ providedIn: 'root' })
export class BackgroundService {
  readonly #store = inject(Store);

  #hidden = false;
  readonly #inBackground = new BehaviorSubject(false);
  /** Tells each time the app is hidden or shown, and each time the setting is made. */
  readonly appinBackgroundObservable = this.#inBackground.asObservable();

  constructor() {
    inject(Device).active.subscribe((active) => {
      this.#hidden = !active;
      this.#tell();
    });
    void this.enablingbg(this.getStatus());
  }

  /** Nobody sees the app, whether it may go on or not. */
  get hidden(): boolean {
    return this.#hidden;
  }

  /** It is hidden and goes on: never while the user doesn't let it. */
  get appinBackground(): boolean {
    return this.#inBackground.value;
  }

  /** On until somebody switches it off. */
  getStatus(): boolean {
    return Number.parseInt(this.#store.get('usebg') || '1') === 1;
  }

  enablingbg(status: boolean): Promise<void> {
    const stored = this.#store.set('usebg', status ? '1' : '0');
    this.#tell();
    return stored;
  }

  #tell(): void {
    this.#inBackground.next(this.#hidden && this.getStatus());
  }
}
