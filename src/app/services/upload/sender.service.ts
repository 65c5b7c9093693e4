import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../db/db.service';
import { type PlaceKind, PLACES } from '../elements/kinds';
import { getSpez, type SpezValue } from '../elements/spez';
import { Server, ServerError } from '../server/call';
import { ServerConnection } from '../server/connection';
import { SharedService } from '../shared/shared.service';
import { log } from '../tools/log';
import { escapeText } from '../tools/text';
import { type PlaceRow, type Rows, withIds } from './choices';
import { NewIds } from './new-ids.service';
import type { Aftermath, IdPair } from './rekey';
import { lyingIn, unsentPlaces } from './unsent';

export interface Upload extends Aftermath {
  readonly kind: PlaceKind;
  readonly rows: Rows;
  /** The finished step isn't told to the progress overlay. */
  readonly tasksBerechnungIgnorieren?: boolean;
  /** Takes what the server doesn't have afterwards. Without it the upload fails with their names. */
  readonly left?: Left;
}

/** Kind and id of a record, with its name. */
export type Left = Map<string, string>;

/** The server left out some of the records. Those in `pairs` are done. */
export class NotConfirmedError extends Error {
  readonly pairs: readonly IdPair[];

  constructor(message: string, pairs: readonly IdPair[]) {
    super(message);
    this.pairs = pairs;
  }
}

/** What the request calls the kind, and what the progress overlay says. */
const kinds: Record<PlaceKind, { list: string; text: string }> = {
  objekte: { list: 'objektes', text: 'GENERAL.ALERTS.upload.objects' },
  gebaeude: { list: 'gebaeude', text: 'GENERAL.ALERTS.upload.buildings' },
  raeume: { list: 'raume', text: 'GENERAL.ALERTS.upload.rooms' },
  anlagen: { list: 'anlagen', text: 'GENERAL.ALERTS.upload.units' },
  teile: { list: 'bauteile', text: 'GENERAL.ALERTS.upload.components' },
};

const OFFLINE = 'Fehler bei Hochladen: Bitte überprüfen die Internet Verbindung!';
type Running = Upload & { left: Left };
type Reply = { ids: { [id in keyof IdPair]: number | string }[] };

/** As many as somebody reads in an alert. */
const NAMES = 10;
/** A given up request that the server still finishes leaves everything there twice. */
const patience = 300_000;

/**
 * Sends places to the server and gives them its ids. One upload runs at a time: a second tap finds
 * nothing new left to send.
 */
@Injectable({ providedIn: 'root' })
export class PlaceSender {
  readonly #connection = inject(ServerConnection);
  readonly #db = inject(DbService);
  readonly #newIds = inject(NewIds);
  readonly #server = inject(Server);
  readonly #shared = inject(SharedService);
  readonly #translate = inject(TranslateService);

  #last: Promise<unknown> = Promise.resolve();

  /** Fails with a text for the user. */
  send(upload: Upload): Promise<IdPair[]> {
    const run = async () => {
      await failsWith(OFFLINE, this.#connection.checkConn());
      const left = upload.left ?? new Map();
      const pairs = await this.#upload({ ...upload, left });
      if (!upload.left && left.size) throw this.notConfirmed(left, pairs);
      return pairs;
    };
    const done = this.#last.then(run, run);
    this.#last = done;
    return done;
  }

  notConfirmed(left: Left, pairs: readonly IdPair[] = []): NotConfirmedError {
    const some = [...left.values()].slice(0, NAMES).join(', ');
    const names = escapeText(left.size > NAMES ? `${some} …` : some);
    const text = this.#translate.instant('GENERAL.ALERTS.upload.notconfirmed', { names });
    return new NotConfirmedError(text, pairs);
  }

  async #upload(upload: Running): Promise<IdPair[]> {
    const { kind } = upload;
    const rows = await this.#read(upload);
    if (!rows.length && kind !== 'objekte') return [];

    this.#shared.textSubject.next(this.#translate.instant(kinds[kind].text));
    const ids = rows.map(({ id }) => id);
    const { spezliste: spez } = await failsWith(
      'Fehler bei getSpez!',
      getSpez(this.#db, kind, ids),
    );
    const pairs = await this.#post(kind, rows, spez);
    if (!upload.tasksBerechnungIgnorieren) this.#shared.setstep(this.#shared.step++);
    if (kind === 'objekte')
      this.#shared.textSubject.next(this.#translate.instant('GENERAL.ALERTS.localupdate'));

    const confirmed = new Set(pairs.map(({ altID }) => altID));
    this.#leave(
      upload,
      rows.filter(({ id }) => !confirmed.has(id)),
    );
    if (pairs.length)
      await failsWith(
        'Fehler bei dem Update von lokalen Tabelle!',
        this.#newIds.take({ kind, rows, spez }, pairs, upload),
      );
    return pairs;
  }

  /**
   * A place goes up before what lies in it, or the server would store an id of this device. What
   * lies in a place that the server doesn't take has to wait.
   */
  async #read(upload: Running): Promise<PlaceRow[]> {
    const { kind, left } = upload;
    const read = async () => {
      const text = this.#translate.instant('GENERAL.ALERTS.upload.error');
      return (await failsWith(text, this.#db.query(upload.rows))).rows;
    };
    const rows = await read();
    const places = await unsentPlaces(this.#db, kind, rows);
    if (!places.size) return rows;

    for (const [place, ids] of places) {
      // what the server left out it may have stored: once more, and it has it twice
      const untried = [...ids].filter((id) => !left.has(`${place} ${id}`));
      if (!untried.length) continue;
      const own = { kind: place, rows: withIds(place, untried), tasksBerechnungIgnorieren: true };
      await this.#upload({ ...upload, ...own, deletespez: false });
    }
    const moved = await read();
    const waiting = lyingIn(await unsentPlaces(this.#db, kind, moved), kind, moved);
    this.#leave(upload, waiting);
    return moved.filter((row) => !waiting.has(row));
  }

  async #post(kind: PlaceKind, rows: PlaceRow[], spez?: SpezValue[]): Promise<IdPair[]> {
    const body = { [kinds[kind].list]: rows, spez };
    const options = { body, patience, tested: true, lists: ['ids'] as const };
    try {
      const { ids } = await this.#server.call<Reply>('daUpload', {}, options);
      return pairsOf(ids, rows);
    } catch (error) {
      log('Error daUpload', error);
      const answered = ['refused', 'notJson', 'incomplete'];
      if (error instanceof ServerError && answered.includes(error.kind)) throw error;
      throw new Error(OFFLINE, { cause: error });
    }
  }

  #leave({ kind, left }: Running, rows: Iterable<PlaceRow>): void {
    const { label, name } = PLACES[kind];
    for (const row of rows)
      left.set(
        `${kind} ${row.id}`,
        `${this.#translate.instant(label)} ${row[name as keyof PlaceRow]}`,
      );
  }
}

/** The ids come as numbers or texts. What names no record that was sent means nothing here. */
function pairsOf(ids: Reply['ids'], rows: readonly PlaceRow[]): IdPair[] {
  const sent = new Set(rows.map(({ id }) => id));
  const pairs: IdPair[] = [];
  for (const pair of ids) {
    const [altID, neuID] = [Number(pair.altID), Number(pair.neuID)];
    if (sent.delete(altID) && neuID > 0)
      pairs.push({ altID, neuID, neuGeschossID: Number(pair.neuGeschossID) || 0 });
  }
  return pairs;
}

async function failsWith<T>(text: string, step: Promise<T>): Promise<T> {
  try {
    return await step;
  } catch (error) {
    log(text, error);
    throw new Error(text, { cause: error });
  }
}
