import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Store } from '../../platform/store';
import { DbService } from '../db/db.service';
import { type PlaceKind, PLACES } from '../elements/kinds';
import { getSpez, type SpezValue } from '../elements/spez';
import { Server, ServerError } from '../server/call';
import { ServerConnection } from '../server/connection';
import { ObjectCache } from '../server/objects';
import { SharedService } from '../shared/shared.service';
import { log } from '../tools/log';
import { escapeText } from '../tools/text';
import { ToolsService } from '../tools/tools.service';
import { type PlaceRow, type Rows, withIds } from './choices';
import { editedSince } from './edited';
import { PictureFolders } from './picture-folders';
import { type Aftermath, type IdPair, rekey, serverId } from './rekey';
import { lyingIn, unsentPlaces } from './unsent';

export interface Upload extends Aftermath {
  readonly kind: PlaceKind;
  readonly rows: Rows;
  /** The finished step isn't told to the progress overlay. */
  readonly tasksBerechnungIgnorieren?: boolean;
  /** Takes the names of what the server doesn't have afterwards; without it the upload fails then. */
  readonly left?: Set<string>;
}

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
type Running = Upload & { left: Set<string> };
type Reply = { ids: { [id in keyof IdPair]: number | string }[] };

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
  readonly #folders = inject(PictureFolders);
  readonly #objects = inject(ObjectCache);
  readonly #server = inject(Server);
  readonly #shared = inject(SharedService);
  readonly #store = inject(Store);
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);

  #last: Promise<unknown> = Promise.resolve();

  /** Fails with a text for the user. */
  send(upload: Upload): Promise<IdPair[]> {
    const run = async () => {
      await failsWith(OFFLINE, this.#connection.checkConn());
      const left = upload.left ?? new Set();
      const pairs = await this.#upload({ ...upload, left });
      if (!upload.left && left.size) throw this.notConfirmed(left, pairs);
      return pairs;
    };
    const done = this.#last.then(run, run);
    this.#last = done;
    return done;
  }

  notConfirmed(left: ReadonlySet<string>, pairs: readonly IdPair[] = []): NotConfirmedError {
    const names = escapeText([...left].join(', '));
    const text = this.#translate.instant('GENERAL.ALERTS.upload.notconfirmed', { names });
    return new NotConfirmedError(text, pairs);
  }

  async #upload(upload: Running): Promise<IdPair[]> {
    const { kind, deletespez, tosend, left } = upload;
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
    for (const row of rows) if (!confirmed.has(row.id)) left.add(this.#name(kind, row));
    if (!pairs.length) return pairs;
    await failsWith(
      'Fehler bei dem Update von lokalen Tabelle!',
      this.#db.transaction(async (tx) => {
        const edited = deletespez ? await editedSince(tx, kind, rows, spez) : new Set<number>();
        // without any fields defined nothing was sent of them, and nothing may go
        await tx.querybatch(
          rekey(kind, pairs, { ...upload, deletespez: deletespez && !!spez }, edited),
        );
      }),
    );
    await this.#remember(kind, pairs);
    if (!tosend)
      await this.#folders.checkBilderStruktur(
        kind,
        pairs.map(({ neuID }) => neuID),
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
      const own = { kind: place, rows: withIds(place, [...ids]), tasksBerechnungIgnorieren: true };
      await this.#upload({ ...upload, ...own, deletespez: false });
    }
    const moved = await read();
    const waiting = lyingIn(await unsentPlaces(this.#db, kind, moved), kind, moved);
    for (const row of waiting) left.add(this.#name(kind, row));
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
      throw new Error(OFFLINE);
    }
  }

  /** What is remembered for the next input must not name an id that is gone. */
  async #remember(kind: PlaceKind, pairs: readonly IdPair[]): Promise<void> {
    for (const key of PLACES[kind].remembered) {
      const id = serverId(pairs, Number(this.#store.get(key)));
      if (id) await this.#store.set(key, String(id));
    }
    if (kind !== 'objekte') return;
    this.#tools.DefaultObjektId.update((id) => serverId(pairs, id) ?? id);
    await this.#objects.getObjekteArray();
  }

  #name(kind: PlaceKind, row: PlaceRow): string {
    const { label, name } = PLACES[kind];
    return `${this.#translate.instant(label)} ${row[name as keyof PlaceRow]}`;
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
    throw new Error(text);
  }
}
