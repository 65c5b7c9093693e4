import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { type Call, Http, HttpError, type HttpFailure } from '../../platform/http';
import { Store } from '../../platform/store';

/**
 * Besides what can go wrong on the way:
 * - `refused`: the server doesn't accept the login, or nobody is signed in
 * - `incomplete`: the answer lacks what the call is for
 * - `declined`: the server knows the user, but won't do what was asked for
 */
type ServerFailure = HttpFailure | 'refused' | 'incomplete' | 'declined';

/** What went wrong with the server, in words for the user. */
export class ServerError extends Error {
  override readonly name = 'ServerError';
  readonly kind: ServerFailure;
  /** The HTTP status, where it is what went wrong. */
  readonly status: number;

  constructor(kind: ServerFailure, message: string, status: number) {
    super(message);
    this.kind = kind;
    this.status = status;
  }
}

/** The server doesn't accept the login: tell that, and not what failed by it. */
export function isRefused(error: unknown): error is ServerError {
  return error instanceof ServerError && error.kind === 'refused';
}

/** Nothing else is wrong than that the server can't be reached. */
export function isUnreached(error: unknown): boolean {
  return error instanceof ServerError && ['offline', 'stalled', 'aborted'].includes(error.kind);
}

/**
 * How long (ms) what goes up may stand still: a weak line takes minutes for what the system has long taken
 * over. A given up request that the server still finishes leaves records there twice.
 */
export const UPLOAD_PATIENCE = 300_000;

export interface Request extends Pick<Call, 'onSent' | 'patience' | 'signal'> {
  /** Sent as JSON, a form as it is. Without a body the request is a GET. */
  body?: unknown;
  /** Goes without the cloud token and without cookies. */
  anonymous?: boolean;
}

/** Sends requests and puts their failures into words. */
@Injectable({ providedIn: 'root' })
export class Requests {
  readonly #http = inject(Http);
  readonly #store = inject(Store);
  readonly #translate = inject(TranslateService);

  json<Reply>(address: string, request?: Request): Promise<Reply> {
    return this.#told(this.#http.json<Reply>(address, this.#call(request)));
  }

  text(address: string, request?: Request): Promise<string> {
    return this.#told(this.#http.text(address, this.#call(request)));
  }

  blob(address: string, request?: Request): Promise<Blob> {
    return this.#told(this.#http.blob(address, this.#call(request)));
  }

  /**
   * Makes every failure text, from what the server said or from the status. Never from the request:
   * its address holds the login token.
   */
  failure(kind: ServerFailure, serverMessage = '', status = 0): ServerError {
    const message = serverMessage || this.#translate.instant(TEXT[kind], { status });
    return new ServerError(kind, message, status);
  }

  #call({ body, anonymous, ...rest }: Request = {}): Call {
    const form = body instanceof FormData;
    return {
      ...rest,
      body: form || body === undefined ? body : JSON.stringify(body),
      withCredentials: !anonymous,
      headers: anonymous
        ? {}
        : {
            ...(form ? {} : { 'Content-Type': 'text/plain' }),
            Authorization: `Bearer ${this.#store.get('token2') ?? ''}`,
          },
    };
  }

  async #told<T>(reply: Promise<T>): Promise<T> {
    try {
      return await reply;
    } catch (error) {
      if (!(error instanceof HttpError)) throw error;
      const { origin } = location;
      if (error.shutOut)
        throw this.failure('offline', this.#translate.instant(SHUT_OUT, { origin }));
      throw this.failure(error.kind, error.serverMessage, error.status);
    }
  }
}

const SHUT_OUT = 'GENERAL.ALERTS.shutout';

const TEXT: Record<ServerFailure, string> = {
  offline: 'GENERAL.ALERTS.failconnection',
  stalled: 'GENERAL.ALERTS.failconnection',
  aborted: 'GENERAL.ALERTS.failconnection',
  refused: 'GENERAL.ALERTS.loginexpired',
  status: 'GENERAL.ALERTS.serverstatus',
  notJson: 'GENERAL.ALERTS.serverreply',
  incomplete: 'GENERAL.ALERTS.serverreply',
  declined: 'GENERAL.ALERTS.declined',
};
