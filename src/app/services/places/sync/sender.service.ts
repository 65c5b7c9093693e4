import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../db/db.service';
import type { PlaceKind } from '../../elements/kinds';
import { getSpez } from '../../elements/spez';
import { ServerConnection } from '../../server/connection';
import { SharedService } from '../../shared/shared.service';
import { type PlaceRow, type Rows, withIds } from '../../elements/rows';
import { NewIds } from './new-ids.service';
import {
  failsWith,
  isAnswer,
  OFFLINE,
  RecordPost,
  type Report,
} from '../../transfer/record-post.service';
import type { Aftermath } from './rekey';
import type { IdPair } from '../../transfer/id-pairs';
import { heldBack, unsentPlaces } from './unsent';

export interface Upload extends Aftermath, Partial<Report> {
  readonly kind: PlaceKind;
  readonly rows: Rows;
  /** The finished step isn't told to the progress overlay. */
  readonly tasksBerechnungIgnorieren?: boolean;
}

/** What the request calls the kind, and what the progress overlay says. */
const kinds: Record<PlaceKind, { list: string; text: string }> = {
  objekte: { list: 'objektes', text: 'GENERAL.ALERTS.upload.objects' },
  gebaeude: { list: 'gebaeude', text: 'GENERAL.ALERTS.upload.buildings' },
  raeume: { list: 'raume', text: 'GENERAL.ALERTS.upload.rooms' },
  anlagen: { list: 'anlagen', text: 'GENERAL.ALERTS.upload.units' },
  teile: { list: 'bauteile', text: 'GENERAL.ALERTS.upload.components' },
};

type Running = Upload & Pick<Report, 'left'>;

/**
 * Sends places to the server and gives them its ids. One upload runs at a time: a second tap finds
 * nothing new left to send.
 */
@Injectable({ providedIn: 'root' })
export class PlaceSender {
  readonly #connection = inject(ServerConnection);
  readonly #db = inject(DbService);
  readonly #newIds = inject(NewIds);
  readonly #post = inject(RecordPost);
  readonly #shared = inject(SharedService);
  readonly #translate = inject(TranslateService);

  /**
   * Fails with a text for the user. With `left` it doesn't fail when the server leaves records out,
   * with `failed` neither when the server has trouble with them: what can go without them goes.
   */
  send(upload: Upload): Promise<IdPair[]> {
    return this.#post.inTurn(upload.left, async (left) => {
      await failsWith(OFFLINE, this.#connection.checkConn());
      return this.#upload({ ...upload, left });
    });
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
    const body = { [kinds[kind].list]: rows, spez };
    const { left, failed } = upload;
    const sent = this.#post.post({ func: 'daUpload', body, kind, rows, left }, async (pairs) => {
      if (!upload.tasksBerechnungIgnorieren) this.#shared.setstep(this.#shared.step++);
      if (kind === 'objekte')
        this.#shared.textSubject.next(this.#translate.instant('GENERAL.ALERTS.localupdate'));
      if (pairs.length) await this.#newIds.take({ kind, rows, spez }, pairs, upload);
    });
    return sent.catch((error) => {
      if (!failed || !isAnswer(error)) throw error;
      failed(error);
      return [];
    });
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
    const found = await read();
    const places = await unsentPlaces(this.#db, kind, found);
    if (!places.size && !left.size) return found;

    for (const [place, ids] of places) {
      // what the server left out it may have stored: once more, and it has it twice
      const untried = [...ids].filter((id) => !left.has(`${place} ${id}`));
      if (!untried.length) continue;
      const own = { kind: place, rows: withIds(place, untried), tasksBerechnungIgnorieren: true };
      await this.#upload({ ...upload, ...own, deletespez: false });
    }
    const rows = await read();
    const waiting = heldBack(kind, rows, await unsentPlaces(this.#db, kind, rows), left);
    this.#post.leave(left, kind, waiting);
    return rows.filter((row) => !waiting.has(row));
  }
}
