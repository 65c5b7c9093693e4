import { Injectable } from '@angular/core';
import { KeychainAccess, SecureStorage } from '@aparajita/capacitor-secure-storage';
import { Capacitor } from '@capacitor/core';
import { Preferences } from '@capacitor/preferences';
import { answer, transact } from './browser-db';

/** Length of the random start value that AES-GCM wants for each text. */
const IV = 12;

/**
 * Where login tokens lie. On a phone that is the keychain or keystore. A browser has neither: there
 * they are stored sealed with a key that no script can read out, so a copy of the stored texts is
 * worth nothing. Where a browser offers no such key they end with the page.
 */
@Injectable({ providedIn: 'root' })
export class Vault {
  readonly #onPhone = Capacitor.isNativePlatform();
  #sealKey?: Promise<CryptoKey | undefined>;

  /** What can't be read any more counts as absent: the user signs in again. */
  async get(key: string): Promise<string | null> {
    try {
      if (this.#onPhone) return (await SecureStorage.get(key, false)) as string | null;
      const { value } = await Preferences.get({ key });
      return value === null ? null : await this.#unseal(value);
    } catch {
      return null;
    }
  }

  async set(key: string, value: string): Promise<void> {
    if (this.#onPhone) {
      // readable too when the device wakes the app while it is locked
      const access = KeychainAccess.afterFirstUnlockThisDeviceOnly;
      return SecureStorage.set(key, value, false, false, access);
    }
    const sealed = await this.#seal(value);
    if (sealed === undefined) return Preferences.remove({ key });
    return Preferences.set({ key, value: sealed });
  }

  async remove(key: string): Promise<void> {
    if (this.#onPhone) await SecureStorage.remove(key);
    else await Preferences.remove({ key });
  }

  async #seal(text: string): Promise<string | undefined> {
    const key = await (this.#sealKey ??= browserKey());
    if (!key) return undefined;
    const iv = crypto.getRandomValues(new Uint8Array(IV));
    const data = new TextEncoder().encode(text);
    const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, data);
    return btoa(String.fromCharCode(...iv, ...new Uint8Array(sealed)));
  }

  async #unseal(sealed: string): Promise<string | null> {
    const key = await (this.#sealKey ??= browserKey());
    if (!key) return null;
    const bytes = Uint8Array.from(atob(sealed), (letter) => letter.charCodeAt(0));
    const iv = bytes.subarray(0, IV);
    const data = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, bytes.subarray(IV));
    return new TextDecoder().decode(data);
  }
}

async function browserKey(): Promise<CryptoKey | undefined> {
  try {
    const fresh = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
      'encrypt',
      'decrypt',
    ]);
    return await transact('readwrite', async (tx) => {
      const keys = tx.objectStore('keys');
      const kept = await answer<CryptoKey | undefined>(keys.get('vault'));
      if (!kept) await answer(keys.add(fresh, 'vault'));
      return kept ?? fresh;
    });
  } catch {
    return undefined;
  }
}
