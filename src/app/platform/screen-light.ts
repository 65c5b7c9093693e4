import { inject, Injectable } from '@angular/core';

import { BeaconRanging } from './beacon-ranging';
import { Device } from './device';

/** A phone that locks itself for want of a tap cuts off whatever is on its way. */
@Injectable({ providedIn: 'root' })
export class ScreenLight {
  readonly #onPhone = inject(Device).kind !== 'web';
  #wanted = false;
  #lock?: Promise<WakeLockSentinel | undefined>;

  constructor() {
    // a browser takes the lock back whenever the page is hidden
    globalThis.document?.addEventListener('visibilitychange', () => {
      if (this.#wanted && !document.hidden) this.#hold();
    });
  }

  /** Never fails: the user can still tap. */
  keepOn(on: boolean): void {
    this.#wanted = on;
    // a phone may remember it from a page that it has reloaded since
    if (this.#onPhone) BeaconRanging.keepScreenOn({ on }).catch(() => undefined);
    else if (on) this.#hold();
    else this.#letGo();
  }

  #hold(): void {
    if (this.#onPhone) return;
    this.#letGo();
    this.#lock = navigator.wakeLock?.request('screen').catch(() => undefined);
  }

  #letGo(): void {
    void this.#lock?.then((lock) => lock?.release()).catch(() => undefined);
    this.#lock = undefined;
  }
}
