import { inject, Injectable } from '@angular/core';
import { BehaviorSubject, delay, filter, firstValueFrom, fromEvent, race } from 'rxjs';

import { Device } from '../../platform/device';
import { Store } from '../../platform/store';

/** So long (ms) after it was hidden, the app may still lack the network. */
const RETURN = 5000;
const PAUSE = 1000;

/** Is the app in the background, and may it go on there? */
@Injectable({ providedIn: 'root' })
export class BackgroundService {
  readonly #store = inject(Store);

  #hidden = false;
  /** When it was shown again last. */
  #shown = -Infinity;
  readonly #inBackground = new BehaviorSubject(false);
  /** Tells each time the app is hidden or shown, and each time the setting is made. */
  readonly appinBackgroundObservable = this.#inBackground.asObservable();

  constructor() {
    inject(Device).active.subscribe((active) => {
      this.#hidden = !active;
      if (active) this.#shown = Date.now();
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

  /**
   * Whether the app was hidden after that time (ms), which may have cut its lines. Completes when it is
   * shown again and has had a moment to find the network, or when `signal` ends the wait.
   */
  async wasHidden(since: number, signal: AbortSignal): Promise<boolean> {
    if (!this.#hidden && this.#shown + RETURN < since) return false;
    const shown = this.appinBackgroundObservable.pipe(filter(() => !this.#hidden));
    await firstValueFrom(race(shown.pipe(delay(PAUSE)), fromEvent(signal, 'abort')));
    return true;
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
