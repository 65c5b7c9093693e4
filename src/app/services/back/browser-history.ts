import { PathLocationStrategy } from '@angular/common';
import { Injectable } from '@angular/core';

interface EntryState {
  /** Number of the entry, 0 for the one from which the browser leaves the app. */
  step?: number;
}

/**
 * The browser's history as the app uses it: one entry for each step back that the app can take, above
 * the one from which the browser leaves it. Its back button goes one entry down, the app takes its
 * step, and both agree again. Pages have no entries of their own.
 *
 * An entry that is added after the back button without a touch in between is passed over the next
 * time, and the app is left. Until then it goes back up to entries that are there already.
 */
@Injectable({ providedIn: 'root' })
export class BrowserHistory extends PathLocationStrategy {
  /** The entry that is shown, and the highest one. */
  #at = (history.state as EntryState | null)?.step ?? 0;
  #last = this.#at;
  /** The entry that the app itself is on its way to. */
  #target?: number;
  /** There was a touch since the back button. */
  #mayAdd = true;
  #url = location.href;
  #steps?: () => number | undefined;

  override pushState(state: object, title: string, url: string, query: string): void {
    this.replaceState(state, title, url, query);
  }

  override replaceState(state: object, title: string, url: string, query: string): void {
    super.replaceState({ ...state, step: this.#at }, title, url, query);
    this.#url = location.href;
  }

  /** The router goes where the app sends it. */
  override onPopState(): void {}

  /**
   * Calls `back` for each press of the browser's back button. `steps` tells nothing while a page is on
   * its way.
   */
  follow(steps: () => number | undefined, back: () => void): void {
    this.#steps = steps;
    for (const touch of ['click', 'keydown'])
      addEventListener(touch, () => this.#touched(), { capture: true });
    addEventListener('popstate', ({ state }: PopStateEvent) => {
      const before = this.#at;
      const own = this.#target === (this.#at = (state as EntryState | null)?.step ?? 0);
      this.#target = undefined;
      if (location.href !== this.#url) history.replaceState({ step: this.#at }, '', this.#url);
      if (own) return this.adjust();
      this.#mayAdd = false;
      // there is no way forward: what was closed is gone
      if (this.#at >= before) return this.adjust();
      const spare = before - (steps() ?? before);
      this.#go(this.#at - spare);
      back();
      // once a card that closes is drawn away
      setTimeout(() => this.adjust());
    });
  }

  /** Brings the history in line with the steps that there are. */
  adjust(): void {
    const steps = this.#steps?.();
    if (steps === undefined || this.#target !== undefined) return;
    if (steps > this.#at && this.#mayAdd) {
      while (this.#at < steps) history.pushState({ step: ++this.#at }, '', this.#url);
      this.#last = this.#at;
    } else if (steps > this.#at || !steps) this.#go(Math.min(steps, this.#last));
    // The entry of what was closed by its own button is spare: the next that opens takes it.
  }

  #touched(): void {
    this.#mayAdd = true;
    // The browser drops the way up when the user tries to leave and then stays.
    if (this.#target !== undefined && this.#target > this.#at) this.#target = undefined;
    this.adjust();
  }

  #go(target: number): void {
    if (target < 0 || target === this.#at) return;
    this.#target = target;
    history.go(target - this.#at);
  }
}
