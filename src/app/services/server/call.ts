import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { type Params, ServerAddress } from './address';
import { ServerConnection } from './connection';
import { isRefused, type Request, Requests } from './request';

export { isRefused, isUnreached, ServerError } from './request';

export interface CallOptions extends Request {
  /** The connection was tested just now, for a call before this one. */
  tested?: boolean;
  /** Why the connection test failed isn't told, only that there is no connection; or no login. */
  noConnection?: boolean;
}

interface JsonCallOptions<Reply> extends CallOptions {
  /** Lists that the reply must hold: without one of them the call has failed. */
  lists?: readonly (keyof Reply & string)[];
  /** Lists that may be missing or null where they have no entries. */
  mayLack?: readonly (keyof Reply & string)[];
  /** The reply itself must be a list. */
  isList?: boolean;
  /**
   * What else than JSON counts as success: an empty answer or, where a status is all that is known
   * of the reply, anything but a web page. The call then gives `undefined`.
   */
  accepts?: 'empty' | 'anything';
  /** The server may say no to what is asked for, in the same words as to a login. */
  mayDecline?: true;
}

const NO_CONNECTION = 'GENERAL.ALERTS.noconnection';

/**
 * The sign-in page of a Wi-Fi comes with a good status too. The media type tells nothing: servers may
 * label any answer as a page.
 */
const WEB_PAGE = /^\s*<(!doctype\s+)?html\b/i;

/**
 * Calls to the account's server, each after a test of the connection:
 *
 *     const { ids } = await server.call<UploadReply>('daUpload', { typ }, { body, lists: ['ids'] });
 *
 * Every failure is a `ServerError` whose message can be shown as it is.
 */
@Injectable({ providedIn: 'root' })
export class Server {
  readonly #address = inject(ServerAddress);
  readonly #connection = inject(ServerConnection);
  readonly #requests = inject(Requests);
  readonly #translate = inject(TranslateService);

  async call<Reply>(
    func: string,
    params: Params = {},
    {
      lists = [],
      mayLack = [],
      isList,
      accepts,
      mayDecline,
      ...options
    }: JsonCallOptions<Reply> = {},
  ): Promise<Reply> {
    const address = await this.#tested(func, params, options);
    const reply = accepts
      ? this.#parse<Reply>(await this.#requests.text(address, options), accepts)
      : await this.#requests.json<Reply>(address, options);
    const { verified, message } = (reply ?? {}) as { verified?: string; message?: string };
    if (verified === 'no') {
      if (mayDecline && (await this.#knowsLogin()))
        throw this.#requests.failure('declined', message);
      throw this.#connection.refusal(message);
    }
    const wanted = [
      ...lists.map((list) => reply?.[list]),
      ...mayLack.map((list) => reply?.[list] ?? []),
      ...(isList ? [reply] : []),
    ];
    if (!wanted.every(Array.isArray)) {
      throw this.#requests.failure('incomplete', message);
    }
    return reply;
  }

  /** Pictures and documents. */
  async blob(func: string, params: Params = {}, options: CallOptions = {}): Promise<Blob> {
    return this.#requests.blob(await this.#tested(func, params, options), options);
  }

  async text(func: string, params: Params = {}, options: CallOptions = {}): Promise<string> {
    return this.#requests.text(await this.#tested(func, params, options), options);
  }

  async #tested(func: string, params: Params, options: CallOptions): Promise<string> {
    if (!options.tested) {
      try {
        await this.#connection.checkConn(options.signal);
      } catch (error) {
        if (!options.noConnection || isRefused(error)) throw error;
        throw this.#requests.failure('offline', this.#translate.instant(NO_CONNECTION));
      }
    }
    return this.#address.tarvoURL(func, params);
  }

  /** Without a connection nobody can say that it doesn't. */
  #knowsLogin(): Promise<boolean> {
    return this.#connection.checkConn().then(
      () => true,
      (error) => !isRefused(error),
    );
  }

  #parse<Reply>(text: string, accepts: 'empty' | 'anything'): Reply {
    try {
      return (text.trim() ? JSON.parse(text) : undefined) as Reply;
    } catch {
      if (accepts === 'anything' && !WEB_PAGE.test(text)) return undefined as Reply;
      throw this.#requests.failure('notJson');
    }
  }
}
