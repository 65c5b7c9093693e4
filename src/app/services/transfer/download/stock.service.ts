import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { type Db, DbService } from '../../db/db.service';
import { hasRows } from '../../db/has-rows';
import type { TableName } from '../../db/schema';
import { deletions } from '../../elements/deletions';
import { ELEMENTS } from '../../elements/kinds';
import { LOCK_KINDS } from '../../elements/lock-kinds';
import { UNSENT } from '../../elements/upload-state';
import { escapeText } from '../../formats/text';
import { log } from '../../log';
import { OverlaysService } from '../../screen/overlays.service';
import { Server } from '../../server/call';
import { ServerConnection } from '../../server/connection';
import { Locks } from '../../server/locks';
import { formNames, leftForms } from '../../unfinished/left-forms';
import { UploadRoad } from '../upload/upload-road.service';
import type { Delivery } from './delivery';
import { DownloadRoad } from './download-road.service';
import { type SentRecords, sentRecords, type StockCall } from './sent-records';
import type { StockList } from './stock-rows';

/** Records whose whole stock can be on the device. Its rows have 0 in `online`. */
export interface StockKind extends StockList {
  /** Keys of its texts. */
  readonly texts: {
    /** The server has none at all. */
    readonly empty: string;
    /** The two ways of working, and the button that brings the stock. */
    readonly online: string;
    readonly offline: string;
    readonly downloadall: string;
    readonly loading: string;
    /** With the numbers of records `e` and of values `s`. */
    readonly storing: string;
    /** It can't go online yet; it has gone online. */
    readonly unsent: string;
    readonly gone: string;
  };
  /** What counts on it, and keeps it on the device: the key of the text that says so. */
  readonly neededBy?: { readonly table: TableName; readonly text: string };
  /** The call that asks for all of it, and what becomes of the reply. */
  readonly func: StockCall;
  delivery(reply: SentRecords): Delivery;
}

/**
 * The second way of working: the whole stock lies on the device, without locks, until the user goes
 * online again. Otherwise records are taken over one by one, and locked.
 */
@Injectable({ providedIn: 'root' })
export class Stock {
  readonly #connection = inject(ServerConnection);
  readonly #db = inject(DbService);
  readonly #locks = inject(Locks);
  readonly #overlays = inject(OverlaysService);
  readonly #road = inject(DownloadRoad);
  readonly #server = inject(Server);
  readonly #translate = inject(TranslateService);
  readonly #uploads = inject(UploadRoad);

  /** Without any records both ways are open. */
  async isEmpty(kind: StockKind): Promise<boolean> {
    return !(await this.#any(this.#db, kind, 'true'));
  }

  /** Completes with whether the stock is on the device: all of it or nothing. */
  download(kind: StockKind): Promise<boolean> {
    return this.#road.go(async () => {
      this.#overlays.setwait(this.#text(kind.texts.loading));
      const reply = await sentRecords(this.#server, kind.func);
      const [e, s] = [reply.dataeq.length, reply.spezeq?.length ?? 0];
      if (!e) throw new Error(this.#text(kind.texts.empty));
      this.#overlays.setwait(this.#text(kind.texts.storing, { e, s }));
      const delivery = kind.delivery(reply);
      return { ...delivery, store: (tx, stay) => this.#store(kind, delivery, tx, stay) };
    });
  }

  /** Takes all records off the device. Completes with whether it did, and tells why not. */
  async goOnline(kind: StockKind): Promise<boolean> {
    if (this.#uploads.busy()) return false;
    this.#overlays.dowait();
    const problem = await this.#empty(kind).catch((error: unknown) => {
      log('goOnline', error);
      return escapeText(error);
    });
    this.#overlays.stopwait();
    const header = problem ? 'attention' : 'info';
    await this.#overlays.presentAlert(
      problem ?? this.#text(kind.texts.gone),
      this.#text(`GENERAL.ALERTS.${header}`),
    );
    return !problem;
  }

  /** What was taken over before stays locked, and no part of the stock. */
  async #store(
    kind: StockKind,
    delivery: Delivery,
    tx: Db,
    stay: ReadonlySet<number>,
  ): ReturnType<Delivery['store']> {
    const { table } = ELEMENTS[kind.element];
    const before = await this.#ids(tx, kind, 'true');
    const stored = await delivery.store(tx, stay);
    await tx.query({
      sql: `UPDATE ${table} SET online = 0 WHERE id NOT IN (SELECT value FROM json_each(?))`,
      parameters: [JSON.stringify(before)],
    });
    return stored;
  }

  /** Yields why nothing was deleted. */
  async #empty(kind: StockKind): Promise<string | undefined> {
    const stays = await this.#stays(this.#db, kind);
    if (stays) return stays;
    // nothing could be downloaded in its place
    await this.#connection.checkConn();
    // nobody else could end these locks any more
    const locked = await this.#ids(this.#db, kind, 'online = 1', 'online_id');
    const { lock } = ELEMENTS[kind.element];
    try {
      if (locked.length) await this.#locks.release(lock, locked);
    } catch (error) {
      return `${this.#text(LOCK_KINDS[lock].failed)}: ${escapeText(error)}`;
    }
    return this.#db.transaction(async (tx) => {
      const now = await this.#stays(tx, kind);
      if (!now) await tx.querybatch(deletions(kind.element, await this.#ids(tx, kind, 'true')));
      return now;
    });
  }

  /** Why all of it has to stay on the device. */
  async #stays(db: Db, kind: StockKind): Promise<string | undefined> {
    const { neededBy, texts } = kind;
    if (neededBy && (await hasRows(db, neededBy.table))) return this.#text(neededBy.text);
    if (await this.#any(db, kind, UNSENT[kind.element])) return this.#text(texts.unsent);
    const left = (await leftForms(db)).filter(
      (form) => form.record_id && form.kind === kind.element,
    );
    if (!left.length) return undefined;
    return this.#text('UNFINISHED.first', { names: formNames(this.#translate, left) });
  }

  #any(db: Db, { element }: StockKind, condition: string): Promise<boolean> {
    return hasRows(db, ELEMENTS[element].table, condition);
  }

  async #ids(db: Db, { element }: StockKind, condition: string, column = 'id'): Promise<number[]> {
    const { rows } = await db.query<{ id: number }>({
      sql: `SELECT ${column} AS id FROM ${ELEMENTS[element].table} WHERE ${condition}`,
      parameters: [],
    });
    return rows.map(({ id }) => id);
  }

  #text(key: string, values?: object): string {
    return this.#translate.instant(key, values);
  }
}
