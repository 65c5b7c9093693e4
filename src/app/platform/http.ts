import { Injectable } from '@angular/core';

import { isShutOut, watchLine } from './line';

export interface Call {
  headers?: Readonly<Record<string, string>>;
  /** Takes the server's cookies and sends them back. */
  withCredentials?: boolean;
  /** With a body the call is a POST, without one a GET. */
  body?: string | FormData;
  /** Whole percent of the body that has been sent. */
  onSent?: (percent: number) => void;
  signal?: AbortSignal;
  /** Milliseconds without any movement after which the call fails; a long wait ends when the line is dead. */
  patience?: number;
}

/**
 * - `offline`: no answer came
 * - `status`: the server answered with an error status
 * - `stalled`: nothing moved for too long
 * - `aborted`: the caller ended the call
 * - `notJson`: something else than the server answered, such as the login page of a Wi-Fi
 */
export type HttpFailure = 'offline' | 'status' | 'stalled' | 'aborted' | 'notJson';

/** Never holds the address, because that carries the login token. */
export class HttpError extends Error {
  override readonly name = 'HttpError';
  readonly kind: HttpFailure;
  readonly status: number;
  /** What the server said about it, if it said anything. */
  readonly serverMessage: string;
  /** The server is there, but no app of this origin may read what it answers. */
  shutOut = false;

  constructor(kind: HttpFailure, status = 0, serverMessage = '') {
    super(kind === 'status' ? `HTTP ${status}` : `HTTP: ${kind}`);
    this.kind = kind;
    this.status = status;
    this.serverMessage = serverMessage;
  }
}

/** Calls to a server. Each one ends: with the answer or with an `HttpError`. */
@Injectable({ providedIn: 'root' })
export class Http {
  /** The server may compute for a while before it answers; longer calls name their own patience. */
  static readonly PATIENCE = 60_000;

  /** Servers that have answered such calls since the app started: only the line can fail there. */
  readonly #open = new Set<string>();

  async json<T>(address: string, call: Call = {}): Promise<T> {
    const reply = await this.#send(address, call, 'json');
    if (reply === null) throw new HttpError('notJson');
    return reply as T;
  }

  async text(address: string, call: Call = {}): Promise<string> {
    return (await this.#send(address, call, 'text')) as string;
  }

  /** The bytes of the answer with their media type. */
  async blob(address: string, call: Call = {}): Promise<Blob> {
    return (await this.#send(address, call, 'blob')) as Blob;
  }

  async #send(address: string, call: Call, type: XMLHttpRequestResponseType): Promise<unknown> {
    const server = `${address.split('/', 3).join('/')} ${call.withCredentials}`;
    try {
      const reply = await this.#exchange(address, call, type);
      this.#open.add(server);
      return reply;
    } catch (error) {
      if (error instanceof HttpError && error.kind === 'offline' && !this.#open.has(server))
        error.shutOut = await isShutOut(address, call);
      throw error;
    }
  }

  /** XMLHttpRequest, because fetch does not tell whether a body that is being sent still moves. */
  #exchange(address: string, call: Call, type: XMLHttpRequestResponseType): Promise<unknown> {
    const { body, signal, onSent, patience = Http.PATIENCE } = call;
    return new Promise((resolve, reject) => {
      if (signal?.aborted) return reject(new HttpError('aborted'));
      const request = new XMLHttpRequest();
      let timer: ReturnType<typeof setTimeout> | undefined;
      const fail = (error: HttpError) => {
        end();
        reject(error);
        request.abort();
      };
      const abort = () => fail(new HttpError('aborted'));
      const stall = () => fail(new HttpError('stalled'));
      const line = patience > Http.PATIENCE ? watchLine(address, stall) : undefined;
      const moved = () => {
        clearTimeout(timer);
        timer = setTimeout(stall, patience);
        line?.moved();
      };
      const end = () => {
        clearTimeout(timer);
        line?.end();
        signal?.removeEventListener('abort', abort);
        request.onreadystatechange = request.onprogress = request.upload.onprogress = null;
      };

      signal?.addEventListener('abort', abort);
      request.onreadystatechange = request.onprogress = moved;
      request.onerror = () => fail(new HttpError('offline'));
      request.onload = () => {
        end();
        if (request.status >= 200 && request.status < 300) resolve(request.response);
        else reject(new HttpError('status', request.status, messageIn(request.response)));
      };
      try {
        request.open(body === undefined ? 'GET' : 'POST', address);
        request.responseType = type;
        request.withCredentials = call.withCredentials ?? false;
        for (const [name, value] of Object.entries(call.headers ?? {}))
          request.setRequestHeader(name, value);
        if (body !== undefined)
          request.upload.onprogress = ({ loaded, total }) => {
            moved();
            if (total > 0) onSent?.(Math.round((100 * loaded) / total));
          };
        // a long text would hold up the page until all of it is handed over
        request.send(typeof body === 'string' ? new Blob([body]) : body);
      } catch {
        // an address that can't be called; the browser's own error would quote it
        fail(new HttpError('offline'));
      }
    });
  }
}

/** One file as the server takes it: the field `file`, its bytes without a media type of their own. */
export function fileForm(content: Blob, name: string): FormData {
  const form = new FormData();
  form.append('file', new Blob([content]), name);
  return form;
}

/** The server explains an error in JSON, also to a call that asked for a text. */
function messageIn(reply: unknown): string {
  try {
    const { message } = typeof reply === 'string' ? JSON.parse(reply) : reply;
    return typeof message === 'string' ? message : '';
  } catch {
    return '';
  }
}
