import { inject, Injectable } from '@angular/core';
import { Preferences } from '@capacitor/preferences';
import { Vault } from './vault';

/** Entries that let somebody act as the user: never stored in the clear. */
const SECRET = new Set(['token', 'token2', 'refusedtoken']);

/** Where Preferences keeps its entries in a browser. */
const BROWSER_PREFIX = 'CapacitorStorage.';

/**
 * Texts that survive a restart. Answers at once from memory; what is written goes through to the
 * device. `load()` must have ended before the app starts.
 */
@Injectable({ providedIn: 'root' })
export class Store {
  readonly #vault = inject(Vault);
  readonly #entries = new Map<string, string>();
  #writing: Promise<unknown> = Promise.resolve();
  #watching = false;
  /** The user lets this page store nothing: the entries end with it. */
  #forbidden = false;

  async load(): Promise<void> {
    const { keys } = await Preferences.keys().catch((error: Error) => {
      // the app starts all the same: its database says what is wrong
      this.#forbidden = error.name === 'SecurityError';
      return { keys: [] };
    });
    await Promise.all([...new Set([...keys, ...SECRET])].map((key) => this.#read(key)));
    this.#followOtherTabs();
  }

  get(key: string): string | null {
    return this.#entries.get(key) ?? null;
  }

  /** Await it before a step that must find the entry after a restart. */
  set(key: string, value: string): Promise<void> {
    this.#entries.set(key, value);
    return this.#write(() =>
      SECRET.has(key) ? this.#vault.set(key, value) : Preferences.set({ key, value }),
    );
  }

  remove(key: string): Promise<void> {
    this.#entries.delete(key);
    return this.#write(() =>
      SECRET.has(key) ? this.#vault.remove(key) : Preferences.remove({ key }),
    );
  }

  /** One after the other: of two writes to one entry the later one stays. */
  #write(step: () => Promise<void>): Promise<void> {
    if (this.#forbidden) return Promise.resolve();
    const done = this.#writing.then(step);
    this.#writing = done.catch(() => undefined);
    return done;
  }

  async #read(key: string): Promise<void> {
    const value = SECRET.has(key)
      ? await this.#vault.get(key)
      : (await Preferences.get({ key })).value;
    if (value === null) this.#entries.delete(key);
    else this.#entries.set(key, value);
  }

  /** A tab that waits for another one to close must find what the other one stored. */
  #followOtherTabs(): void {
    if (this.#watching) return;
    this.#watching = true;
    globalThis.addEventListener?.('storage', ({ key }) => {
      if (key === null) void this.load();
      else if (key.startsWith(BROWSER_PREFIX)) void this.#read(key.slice(BROWSER_PREFIX.length));
    });
  }
}
