import { inject, Injectable } from '@angular/core';

import { Store } from '../../platform/store';

/** The parameters of a call, in the order in which they are sent. */
export type Params = Readonly<Record<string, string | number>>;

const FRAME = '/login/index.php?K=PyyLvkltshmqjf826';

/** Builds every address of the server. They hold the login token: never show or log one. */
@Injectable({ providedIn: 'root' })
export class ServerAddress {
  readonly #store = inject(Store);

  tarvoURL(func: string, params: Params = {}): string {
    return this.#call(func, params, this.#store.get('token') ?? '');
  }

  checkconnTarvo(token: string): string {
    return this.#call('testConnection', {}, token);
  }

  /** The sign-in; `token` is the MD5 digest of the password. */
  tarvoGetToken(url: string, user: string, token: string): string {
    return `${url}${FRAME}${query({ action: 'anmeldung', callback: 'JSON_CALLBACK', user, token })}`;
  }

  #call(func: string, params: Params, token: string): string {
    const frame = `${this.#server()}${FRAME}${query({ action: 'call', func })}`;
    return `${frame}${query(params)}${query({ callback: 'JSON_CALLBACK', token })}`;
  }

  #server(): string {
    return this.#store.get('serverurl') ?? '';
  }
}

function query(params: Params): string {
  return Object.entries(params)
    .map(([name, value]) => `&${name}=${encodeURIComponent(value)}`)
    .join('');
}
