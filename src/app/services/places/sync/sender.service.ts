import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../db/db.service';
import { type PlaceKind, PLACES } from '../../elements/kinds';
import { type PlaceRow, type Rows, withIds } from '../../elements/rows';
import { getSpez, inRequests } from '../../elements/spez';
import { ServerConnection } from '../../server/connection';
import { SharedService } from '../../state/shared.service';
import { heldByPlaces } from '../../transfer/upload/holders';
import type { IdPair } from '../../transfer/upload/id-pairs';
import {
  failsWith,
  isAnswer,
  OFFLINE,
  RecordPost,
} from '../../transfer/upload/record-post.service';
import { named, type UploadResults } from '../../transfer/upload/upload-results';
import { changedRows, chosen, type PlaceChoice } from './choices';
import { NewIds } from './new-ids.service';
import type { Aftermath } from './rekey';
import { heldBack, unsentPlaces } from './unsent';

/** How places go up, and what becomes of them then. Their photos are due unless it says otherwise. */
export interface UploadWay extends Partial<Aftermath> {
  /** Without it the upload fails with the names of what stays. */
  readonly results?: UploadResults;
  /** When the server has trouble with some of them, what can go without them goes. */
  readonly goesOn?: boolean;
}

type Upload = UploadWay &
  Aftermath & {
    readonly kind: PlaceKind;
    readonly rows: Rows;
    readonly results: UploadResults;
  };

/** What the progress overlay says. */
const PROGRESS: Record<PlaceKind, string> = {
  objekte: 'GENERAL.ALERTS.upload.objects',
  gebaeude: 'GENERAL.ALERTS.upload.buildings',
  raeume: 'GENERAL.ALERTS.upload.rooms',
  anlagen: 'GENERAL.ALERTS.upload.units',
  teile: 'GENERAL.ALERTS.upload.components',
};

/**
 * Sends places to the server and gives them its ids, each kind before those that lie in it. One upload runs
 * at a time: a second tap finds nothing new left to send.
 */
@Injectable({ providedIn: 'root' })
export class PlaceSender {
  readonly #connection = inject(ServerConnection);
  readonly #db = inject(DbService);
  readonly #newIds = inject(NewIds);
  readonly #post = inject(RecordPost);
  readonly #shared = inject(SharedService);
  readonly #translate = inject(TranslateService);

  /** Completes with the ids of what was sent, and fails with a text for the user. */
  send(kind: PlaceKind, choice: PlaceChoice, way: UploadWay = {}): Promise<IdPair[]> {
    return this.#post.inTurn(way.results, async (results) => {
      await failsWith(this.#translate.instant(OFFLINE), this.#connection.checkConn());
      return this.#upload({ tosend: true, ...way, results, kind, rows: chosen(kind, choice) });
    });
  }

  async #upload(upload: Upload): Promise<IdPair[]> {
    const { kind } = upload;
    const found = await this.#read(upload);
    const rows = await changedRows(this.#db, kind, found);
    const same = await this.#confirm(
      upload,
      found.filter((row) => !rows.includes(row)),
    );
    if (!rows.length) return same;
    return [...same, ...(await this.#send(upload, rows))];
  }

  /** The server has them: they count as sent, and it keeps what others have entered since. */
  async #confirm(upload: Upload, rows: readonly PlaceRow[]): Promise<IdPair[]> {
    const { kind, tosend, mark } = upload;
    const pairs = rows.map(({ id }) => ({ altID: id, neuID: id }));
    if (!rows.length || (!tosend && mark !== 0)) return pairs;
    const spez = await getSpez(
      this.#db,
      kind,
      rows.map(({ id }) => id),
    );
    await failsWith(
      this.#translate.instant('GENERAL.ALERTS.upload.notstored'),
      this.#newIds.take({ kind, rows, spez }, pairs, upload),
    );
    return pairs;
  }

  async #send(upload: Upload, rows: readonly PlaceRow[]): Promise<IdPair[]> {
    const { kind } = upload;
    const ids = rows.map(({ id }) => id);
    const parts = await inRequests(this.#db, kind, ids);
    if (parts.length > 1) return this.#oneByOne(upload, parts);

    this.#shared.textSubject.next(this.#translate.instant(PROGRESS[kind]));
    const spez = await failsWith(
      this.#translate.instant('GENERAL.ALERTS.upload.error'),
      getSpez(this.#db, kind, ids),
    );
    const body = { [PLACES[kind].uploadList]: rows, spez };
    const { results, goesOn } = upload;
    const sent = this.#post.post({ func: 'daUpload', body, kind, rows, results }, async (pairs) => {
      if (kind === 'objekte')
        this.#shared.textSubject.next(this.#translate.instant('GENERAL.ALERTS.localupdate'));
      const how = { ...upload, named: true };
      if (pairs.length) await this.#newIds.take({ kind, rows, spez }, pairs, how);
    });
    return sent.catch((error) => {
      if (!goesOn || !isAnswer(error)) throw error;
      results.failed(error);
      return [];
    });
  }

  /** They are read anew each time: rooms can name a floor that has just got its id. */
  async #oneByOne(upload: Upload, parts: readonly (readonly number[])[]): Promise<IdPair[]> {
    const pairs: IdPair[] = [];
    for (const ids of parts)
      pairs.push(...(await this.#upload({ ...upload, rows: withIds(upload.kind, ids) })));
    return pairs;
  }

  /**
   * A place goes up before what lies in it, or the server would store an id of this device. What
   * lies in a place that the server doesn't take has to wait.
   */
  async #read(upload: Upload): Promise<PlaceRow[]> {
    const { kind, results } = upload;
    const read = async () => {
      const text = this.#translate.instant('GENERAL.ALERTS.upload.error');
      return (await failsWith(text, this.#db.query(upload.rows))).rows;
    };
    const found = await read();
    const places = await unsentPlaces(this.#db, kind, found);
    if (!places.size && !found.some(({ id }) => results.stays(kind, id))) return found;

    for (const [place, ids] of places) {
      // what the server left out it may have stored: once more, and it has it twice
      const untried = [...ids].filter((id) => !results.stays(place, id));
      if (!untried.length) continue;
      await this.#upload({ ...upload, kind: place, rows: withIds(place, untried) });
    }
    const rows = await read();
    const waiting = heldBack(kind, rows, await unsentPlaces(this.#db, kind, rows), results);
    await this.#hold(upload, waiting);
    return rows.filter((row) => !waiting.has(row));
  }

  /** What was tried keeps its own result. */
  async #hold({ kind, results }: Upload, waiting: ReadonlySet<PlaceRow>): Promise<void> {
    const held = [...waiting].filter(({ id }) => !results.stays(kind, id));
    const ids = held.map(({ id }) => id);
    const { table } = PLACES[kind];
    const why = await heldByPlaces(this.#db, ids, { table, key: 'id' });
    for (const row of held)
      results.set(named(kind, row), why.get(row.id) ?? { is: 'held', why: 'placefirst' });
  }
}
