import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Store } from '../../platform/store';
import { ServerAddress } from './address';
import { Requests, type ServerError } from './request';

interface Verdict {
  verified?: 'ok' | 'no';
  message?: string;
}

interface ConnectionReply extends Verdict {
  /** Server id of the signed-in user. */
  id: number;
}

export interface SignInReply extends ConnectionReply {
  /** The login token. */
  token: string;
  /** Code of the server installation; the cloud account is named after it. */
  sco: string;
}

/** Nobody should wait long in a cellar to learn that there is no connection. */
const patience = 20_000;

/** After a test without an answer the next step of the same work tries at once, and waits only so long (ms). */
const AGAIN = { within: 1000, patience: 5000 };

/** Entry with the login token that the server refused last. */
const REFUSED = 'refusedtoken';

/** Is the server there, and does it know this user? */
@Injectable({ providedIn: 'root' })
export class ServerConnection {
  readonly #address = inject(ServerAddress);
  readonly #requests = inject(Requests);
  readonly #store = inject(Store);
  readonly #translate = inject(TranslateService);

  /** When a test was last left without an answer. */
  #silent = -Infinity;

  /** Goes before every transfer; fails when nobody is signed in or the login isn't accepted. */
  async checkConn(signal?: AbortSignal): Promise<ConnectionReply> {
    const token = this.#store.get('token');
    if (!token) throw this.refusal();
    const address = this.#address.checkconnTarvo(token);
    const again = performance.now() - this.#silent < AGAIN.within;
    const options = { patience: again ? AGAIN.patience : patience, signal };
    const reply = await this.#requests
      .json<ConnectionReply>(address, options)
      .catch((error: ServerError) => {
        if (error.kind === 'stalled') this.#silent = performance.now();
        throw error;
      });
    if (reply.verified === 'no') throw this.refusal(reply.message);
    if (this.#store.get(REFUSED)) await this.#store.remove(REFUSED);
    return this.#accepted(reply);
  }

  /** The login has run out; says where to sign in again. */
  refusal(serverMessage?: string): ServerError {
    // a restart must not forget it
    void this.#store.set(REFUSED, this.#store.get('token') ?? '');
    const reason = serverMessage || this.#translate.instant('GENERAL.ALERTS.loginexpired');
    const way = this.#translate.instant('GENERAL.ALERTS.signinagain');
    return this.#requests.failure('refused', `${reason} ${way}`);
  }

  /** Nothing can be sent before the user has typed the password again. */
  needsSignIn(): boolean {
    const token = this.#store.get('token');
    return !token || token === this.#store.get(REFUSED);
  }

  /** Asks for a login token; `pass` is the MD5 digest of the password. Stores nothing. */
  async signIn(url: string, user: string, pass: string): Promise<SignInReply> {
    const address = this.#address.tarvoGetToken(url, user, pass);
    return this.#requests.json<SignInReply>(address, { anonymous: true, patience });
  }

  /** Renews the login token of the signed-in user. A refused password takes it away. */
  async getToken(url: string, user: string, pass: string): Promise<void> {
    const address = this.#address.tarvoGetToken(url, user, pass);
    const reply = await this.#requests.json<SignInReply>(address, { patience });
    await this.#store.set('serverurl', url);
    await this.#store.set('usr', user);
    if (reply.verified === 'no') {
      await this.#store.set('token', '');
      throw this.#requests.failure('refused', reply.message);
    }
    const { token, id } = this.#accepted(reply);
    await this.#store.set('userid', `${id}`);
    await this.#store.set('token', token);
  }

  #accepted<Reply extends Verdict>(reply: Reply): Reply {
    if (reply.verified !== 'ok') throw this.#requests.failure('incomplete', reply.message);
    return reply;
  }
}
