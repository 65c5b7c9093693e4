import { Injectable, signal } from '@angular/core';

/** They lie over the bar that has the message: who answers them hasn't gone on yet. */
const ABOVE = 'ion-alert, ion-popover, .infopopover';
/** A tap that was on its way already takes no message away (ms). */
const LEAST = 1000;

/**
 * What has gone well, in the bottom bar of every page and dialog, whichever is open by then. It stays
 * until the user goes on: he may have put the device aside meanwhile.
 */
@Injectable({ providedIn: 'root' })
export class DoneMessage {
  readonly #text = signal('');
  readonly text = this.#text.asReadonly();
  #gone = new AbortController();

  /** Who works on something else sees it for `least` (ms) all the same. */
  show(text: string, least = LEAST): void {
    this.clear();
    this.#text.set(text);
    const { signal } = this.#gone;
    const until = Date.now() + least;
    const goOn = ({ target }: Event) => {
      if ((target as Element).closest?.(ABOVE)) return;
      setTimeout(() => signal.aborted || this.clear(), Math.max(0, until - Date.now()));
    };
    for (const type of ['click', 'keydown'])
      document.addEventListener(type, goOn, { capture: true, signal });
  }

  clear(): void {
    this.#gone.abort();
    this.#gone = new AbortController();
    this.#text.set('');
  }
}
