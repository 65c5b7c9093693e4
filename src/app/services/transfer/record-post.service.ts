import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { isRefused, Server, ServerError } from '../server/call';
import { StorageFullError } from '../tools/full-storage';
import { log } from '../tools/log';
import { listed, recordName, type SentKind } from './record-names';
import type { IdPair } from './id-pairs';
import { UnclearAnswers } from './unclear-answers.service';

/** What the server doesn't have afterwards: kind and id of a record, with its name. */
export type Left = Map<string, string>;

/** Takes what goes wrong with some records while the others go up. */
export interface Report {
  readonly left: Left;
  readonly failed: (error: unknown) => void;
}

interface Sent {
  readonly id: number;
  readonly online_id: number | null;
}

/** Records of one kind and the request that they go up in. */
export interface Cargo {
  readonly func: string;
  readonly body: object;
  readonly kind: SentKind;
  /** What the reply calls them, where it names other things too. */
  readonly typ?: string;
  readonly rows: readonly Sent[];
  readonly left: Left;
}

/** The server left out some of the records. Those in `pairs` are done. */
export class NotConfirmedError extends Error {
  readonly pairs: readonly IdPair[];

  constructor(message: string, pairs: readonly IdPair[]) {
    super(message);
    this.pairs = pairs;
  }
}

export const OFFLINE = 'Fehler bei Hochladen: Bitte überprüfen die Internet Verbindung!';

/** As the reply has it: the ids come as numbers or texts. */
type Named = { readonly [id in keyof IdPair]: number | string } & { readonly typ?: string };
type Reply = { ids: Named[] };

/** A given up request that the server still finishes leaves everything there twice. */
const patience = 300_000;

/** Sends records. Only those that the reply names are stored. */
@Injectable({ providedIn: 'root' })
export class RecordPost {
  readonly #server = inject(Server);
  readonly #translate = inject(TranslateService);
  readonly #unclear = inject(UnclearAnswers);

  #last: Promise<unknown> = Promise.resolve();

  /**
   * One upload after the other: what goes up twice is there twice. `given` takes what the server
   * doesn't have afterwards; without it the upload fails with the names.
   */
  inTurn(given: Left | undefined, upload: (left: Left) => Promise<IdPair[]>): Promise<IdPair[]> {
    const run = async () => {
      const left: Left = given ?? new Map();
      const pairs = await upload(left);
      if (!given && left.size) throw this.notConfirmed(left, pairs);
      return pairs;
    };
    return this.alone(run);
  }

  /** No records go up meanwhile. */
  alone<T>(work: () => Promise<T>): Promise<T> {
    const done = this.#last.then(work, work);
    this.#last = done;
    return done;
  }

  /**
   * Completes with the ids that the records have on the server, once `take` has brought them to the
   * device; `named` is all that the reply names. The connection was tested before; fails with a text
   * for the user.
   */
  async post(
    cargo: Cargo,
    take: (pairs: IdPair[], named: readonly Named[]) => Promise<void>,
  ): Promise<IdPair[]> {
    const { kind, rows, left } = cargo;
    // they stay until the reply names them, also when none comes
    this.leave(left, kind, rows);
    const created = rows.filter(({ online_id }) => !online_id).map(({ id }) => id);
    const marked = await this.#unclear.mark(kind, created);
    const { pairs, named } = await this.#send(cargo).catch(async (error) => {
      if (isRefused(error)) await this.#unclear.clear(kind, marked);
      throw error;
    });
    await failsWith('Fehler bei dem Update von lokalen Tabelle!', take(pairs, named));
    const ids = pairs.map(({ altID }) => altID);
    for (const id of ids) left.delete(`${kind} ${id}`);
    await this.#unclear.clear(kind, ids);
    return pairs;
  }

  async #send({ func, body, typ, rows }: Cargo): Promise<{ pairs: IdPair[]; named: Named[] }> {
    // without records there is nothing to confirm
    const lists = rows.length ? (['ids'] as const) : [];
    try {
      const reply = await this.#server.call<Reply>(
        func,
        {},
        { body, patience, tested: true, lists },
      );
      const named = reply.ids ?? [];
      return {
        pairs: pairsOf(typ ? named.filter((pair) => pair.typ === typ) : named, rows),
        named,
      };
    } catch (error) {
      log(`Error ${func}`, error);
      if (isRefused(error) || isAnswer(error)) throw error;
      throw new Error(OFFLINE, { cause: error });
    }
  }

  /** Notes records that stay on the device. `why` is the key of a text that says so of the `name`. */
  leave(left: Left, kind: SentKind, rows: Iterable<Sent>, why?: string): void {
    for (const row of rows) {
      const name = recordName(this.#translate, kind, row);
      left.set(`${kind} ${row.id}`, why ? this.#translate.instant(why, { name }) : name);
    }
  }

  notConfirmed(left: Left, pairs: readonly IdPair[] = []): NotConfirmedError {
    const names = listed(left.values());
    const text = this.#translate.instant('GENERAL.ALERTS.upload.notconfirmed', { names });
    return new NotConfirmedError(text, pairs);
  }
}

/** The server is there, but has trouble with this request: others may still go well. */
export function isAnswer(error: unknown): boolean {
  const kinds = ['status', 'notJson', 'incomplete'];
  return error instanceof ServerError && kinds.includes(error.kind);
}

/** What names no record that was sent means nothing here. */
function pairsOf(ids: readonly Named[], rows: readonly Sent[]): IdPair[] {
  const sent = new Set(rows.map(({ id }) => id));
  const pairs: IdPair[] = [];
  for (const pair of ids) {
    const [altID, neuID] = [Number(pair.altID), Number(pair.neuID)];
    if (sent.delete(altID) && neuID > 0)
      pairs.push({ altID, neuID, neuGeschossID: Number(pair.neuGeschossID) || 0 });
  }
  return pairs;
}

/**
 * Gives the failure of a step the text that the user knows it by. What he can mend himself is told as
 * it is.
 */
export async function failsWith<T>(text: string, step: Promise<T>): Promise<T> {
  try {
    return await step;
  } catch (error) {
    log(text, error);
    if (isRefused(error) || error instanceof StorageFullError) throw error;
    throw new Error(text, { cause: error });
  }
}
