import type { Account } from '../accounts.ts';
import type { Store } from '../store.ts';

/** One call of the app, after its login token was accepted. It runs in a transaction of its own. */
export interface CallRequest {
  readonly store: Store;
  readonly account: Account;
  readonly params: URLSearchParams;
  /** The JSON body; empty where none came. */
  readonly data: Readonly<Record<string, unknown>>;
  readonly file: ReceivedFile | undefined;
  /** Says in the log line what was done; never a token or password. */
  note(text: string): void;
}

export interface ReceivedFile {
  readonly name: string;
  readonly content: Uint8Array;
}

/** What a call answers goes out as JSON, a `RawReply` as it is. */
export interface Call {
  (request: CallRequest): unknown;
  statusOnly?: boolean;
}

/**
 * For calls whose reply the app doesn't read as JSON: here only an error status tells it that its
 * token was refused, and a photo or a lock would be taken for done.
 */
export const statusOnly = (call: Call): Call => Object.assign(call, { statusOnly: true });

export class RawReply {
  readonly content: string | Uint8Array;
  readonly type: string;
  constructor(content: string | Uint8Array, type: string) {
    this.content = content;
    this.type = type;
  }
}

/** The request can't be understood: status 400 and this message. */
export class BadRequest extends Error {}

/** An answer that says no, in words for the user. */
export const refusal = (message: string) => ({ verified: 'no', message });

export function idList(value: unknown): number[] {
  if (!Array.isArray(value)) throw new BadRequest('a list of ids is missing');
  return value.map(Number);
}

export function rowList(value: unknown): Record<string, unknown>[] {
  if (!Array.isArray(value)) throw new BadRequest('a list of rows is missing');
  return value as Record<string, unknown>[];
}
