/*
 * Plays a short sound while a stored setting is on. The store is read once, when the service is
 * created, and any value but '1' counts as off; a toggle changes the signal before it is stored.
 */
import { inject, Injectable, signal } from '@angular/core';

import { Sounds } from '../../platform/sounds';
import { Store } from '../../platform/store';
import { log } from '../log';

/** The short sound for new tags, which the user can switch off. */
@Injectable({ providedIn: 'root' })
export class ReaderSound {
  readonly #store = inject(Store);
  readonly #sounds = inject(Sounds);
  readonly #on = signal(this.#store.get('usetonrfid') === '1');

  readonly useton = this.#on.asReadonly();

  async changeTon(): Promise<void> {
    this.#on.update((on) => !on);
    await this.#store.set('usetonrfid', this.#on() ? '1' : '0');
  }

  play(): void {
    if (this.#on()) this.#sounds.play('ton1').catch((error) => log('ton1', error));
  }
}
