import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../db/db.service';
import { StorageFullError } from '../../db/full-storage';
import { PLACES, type SentKind } from '../../elements/kinds';
import { addNotes } from '../../elements/notes';
import { log } from '../../log';
import { canBeCompared } from '../../records/entered-values';
import { noteSent, noteSentInPlace } from '../../records/server-notes';
import { isRefused, Server, ServerError } from '../../server/call';
import { UPLOAD_PATIENCE } from '../../server/request';
import { UnclearAnswers } from '../before/unclear-answers.service';
import type { IdPair } from './id-pairs';
import { LeftOut } from './left-out.service';
import { named, uploadMessage, UploadResults } from './upload-results';

interface Sent {
  readonly id: number;
  readonly online_id: number | null;
}

/** Records of one kind and the request that they go up in. */
interface Cargo {
  readonly func: string;
  readonly body: object;
  readonly kind: SentKind;
  /** What the reply calls them, where it names other things too. */
  readonly typ?: string;
  readonly rows: readonly Sent[];
  readonly results: UploadResults;
}

export const OFFLINE = 'GENERAL.ALERTS.upload.offline';

/** As the reply has it: the ids come as numbers or texts. */
type Named = { readonly [id in keyof IdPair]: number | string } & { readonly typ?: string };
type Reply = { ids: Named[] };

/** Sends records. Only those that the reply names are stored. */
@Injectable({ providedIn: 'root' })
export class RecordPost {
  readonly #db = inject(DbService);
  readonly #leftOut = inject(LeftOut);
  readonly #server = inject(Server);
  readonly #translate = inject(TranslateService);
  readonly #unclear = inject(UnclearAnswers);

  #last: Promise<unknown> = Promise.resolve();
  /** Until then (ms) the server may be at work on what was given up here, or by a gateway before it. */
  #late = 0;

  /** What the server doesn't have yet may still come to it. */
  mayBeLate(): boolean {
    return Date.now() < this.#late;
  }

  /**
   * One upload after the other: what goes up twice is there twice. Without `given` the upload fails
   * with a text for the user when something stays.
   */
  inTurn(
    given: UploadResults | undefined,
    upload: (results: UploadResults) => Promise<IdPair[]>,
  ): Promise<IdPair[]> {
    return this.alone(async () => {
      const results = given ?? new UploadResults();
      const pairs = await upload(results);
      if (!given && !results.complete) throw new Error(uploadMessage(this.#translate, results));
      return pairs;
    });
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
    const { kind, rows, results } = cargo;
    const records = new Map(rows.map((row) => [row.id, named(kind, row)]));
    // they stay until the reply names them, also when none comes
    for (const record of records.values()) results.set(record, { is: 'unclear' });
    // on a full storage the user may be asked once too often, but his records leave
    await this.#noteSent(kind, rows).catch((error) => log('noteSent', error));
    const marked = await this.#unclear.mark(
      kind,
      rows.filter(({ online_id }) => !online_id),
    );
    const reply = await this.#send(cargo).catch(async (error) => {
      if (isRefused(error)) {
        const why = (error as Error).message;
        for (const record of records.values()) results.set(record, { is: 'refused', why });
        await this.#unclear.clear(kind, marked);
      }
      throw error;
    });
    const { pairs } = reply;
    const failed = this.#translate.instant('GENERAL.ALERTS.upload.notstored');
    await failsWith(failed, take(pairs, reply.named));
    for (const { altID, neuID } of pairs)
      results.set(records.get(altID)!, { is: 'sent', online_id: neuID });
    await this.#unclear.clear(
      kind,
      pairs.map(({ altID }) => altID),
    );
    const left = rows.filter(({ id }) => results.stays(kind, id));
    await this.#leftOut.settle(
      left.map(({ id, online_id }) => ({ record: records.get(id)!, online_id })),
      results,
    );
    const gone = left.filter(({ id, online_id }) => online_id && results.leftOut(kind, id));
    await this.#noteGone(kind, gone).catch((error) => log('noteGone', error));
    return pairs;
  }

  /** The server may have deleted them: then they are nowhere but here. Places are asked about by that note. */
  async #noteGone(kind: SentKind, rows: readonly Sent[]): Promise<void> {
    if (!canBeCompared(kind) || kind in PLACES) return;
    const ids = rows.map(({ id }) => id);
    await this.#db.query(addNotes('notLocked', kind, ids));
  }

  /** At the next try they must not look like somebody else's. */
  async #noteSent(kind: SentKind, rows: readonly Sent[]): Promise<void> {
    if (!canBeCompared(kind)) return;
    try {
      await noteSent(this.#db, kind, rows);
    } catch (error) {
      // where only what differs from the notes goes up, an old one could hold back what is changed again
      const ids = rows.map(({ id }) => id);
      await noteSentInPlace(this.#db, kind, ids);
      throw error;
    }
  }

  async #send({ func, body, typ, rows }: Cargo): Promise<{ pairs: IdPair[]; named: Named[] }> {
    // without records there is nothing to confirm
    const lists = rows.length ? (['ids'] as const) : [];
    try {
      const reply = await this.#server.call<Reply>(
        func,
        {},
        { body, patience: UPLOAD_PATIENCE, tested: true, lists },
      );
      const named = reply.ids ?? [];
      return {
        pairs: pairsOf(typ ? named.filter((pair) => pair.typ === typ) : named, rows),
        named,
      };
    } catch (error) {
      log(`Error ${func}`, error);
      if (isGivenUp(error)) this.#late = Date.now() + UPLOAD_PATIENCE;
      if (isRefused(error) || isAnswer(error)) throw error;
      throw new Error(this.#translate.instant(OFFLINE), { cause: error });
    }
  }
}

/** Nobody has waited for the server any longer. */
const isGivenUp = (error: unknown) =>
  error instanceof ServerError && (error.kind === 'stalled' || error.status === 504);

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
