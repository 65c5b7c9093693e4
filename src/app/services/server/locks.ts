import { inject, Injectable } from '@angular/core';

import { Store } from '../../platform/store';
import { type Db, DbService } from '../db/db.service';
import { among, type BatchElement, qb } from '../db/statements';
import { LOCK_KINDS } from '../elements/lock-kinds';
import { log } from '../log';
import { type CallOptions, Server } from './call';

/** The kinds of records that the server lets one user edit at a time. */
export type LockKind = keyof typeof LOCK_KINDS;

/** For a question right after another answer, which somebody waits for. */
const SOON = { tested: true, patience: 20_000 };

const lockKey = (typ: string, online_id: number) => `${typ} ${online_id}`;

/**
 * What the server keeps from others for this device. The database knows of it before the server does,
 * for each account: the app may end before the answer, and the next user has locks of his own.
 */
@Injectable({ providedIn: 'root' })
export class Locks {
  readonly #db = inject(DbService);
  readonly #server = inject(Server);
  readonly #store = inject(Store);

  /** Locked since the app was started, and no record was seen yet: a download may be storing it. */
  readonly #unseen = new Set<string>();
  readonly #running = new Map<string, Promise<unknown>>();
  #ending?: Promise<void>;

  /** By server ids. `request` is the call that locks them, where the server has one of its own. */
  lock(
    typ: LockKind,
    ids: readonly number[],
    request: () => Promise<unknown> = () => this.#ask('blockMstIds', typ, ids),
  ): Promise<void> {
    for (const id of ids) this.#unseen.add(lockKey(typ, id));
    return this.#inTurn(typ, ids, async () => {
      const { add, answered } = this.#notes(typ, ids);
      await this.#write(add);
      await request();
      await this.#write(answered(1));
    });
  }

  release(typ: LockKind, ids: readonly number[]): Promise<void> {
    for (const id of ids) this.#unseen.delete(lockKey(typ, id));
    return this.#inTurn(typ, ids, async () => {
      const { add, answered, remove } = this.#notes(typ, ids);
      // also those that nobody has noted: without an answer they have to be released again
      await this.#write(add, answered(0));
      // the server has two names for activities
      await this.#ask('setAppNull', typ === 'akt' ? 'tk' : typ, ids);
      await this.#write(remove);
    });
  }

  #ask(func: string, typ: string, ids: readonly number[]): Promise<unknown> {
    const options = { body: { data1: ids }, noConnection: true, accepts: 'empty' } as const;
    return this.#server.call(func, { typ }, options);
  }

  /** Those of the records that somebody else holds. */
  async checkSperrung(
    typ: LockKind,
    ids: readonly number[],
    given: Pick<CallOptions, 'patience' | 'tested'> = {},
  ): Promise<number[]> {
    const body = { data1: ids };
    const options = { ...given, body, noConnection: true, isList: true };
    const held = await this.#server.call<(number | string)[]>('checkSperrung', { typ }, options);
    return held.map(Number);
  }

  /**
   * The same, to be asked before a lock: its answer doesn't tell who was faster. What this device has
   * locked isn't asked about, as a server may name that too.
   */
  async heldByOthers(typ: LockKind, ids: readonly number[]): Promise<ReadonlySet<number>> {
    const own = await this.held(typ, ids);
    const open = ids.filter((id) => !own.has(id));
    return new Set(open.length ? await this.checkSperrung(typ, open) : []);
  }

  /**
   * Those of the records that somebody else holds, though this device may have locked them. A server
   * that names its user's own locks too tells nothing by it: the other ones here show whether it does.
   */
  async takenOver(typ: LockKind, ids: readonly number[]): Promise<ReadonlySet<number>> {
    const { rows } = await this.#db.query(
      qb
        .selectFrom('lokal_locks')
        .select('online_id')
        .where((row) => row.and({ ...this.#account(), typ, answered: 1 }))
        .where('online_id', 'not in', among(ids))
        .limit(10),
    );
    const others = rows.map(({ online_id }) => online_id);
    const named = new Set(await this.checkSperrung(typ, [...ids, ...others], SOON));
    const namesOwn = others.length > 0 && others.every((id) => named.has(id));
    return new Set(namesOwn ? [] : ids.filter((id) => named.has(id)));
  }

  /**
   * Those of the records that this device has locked, as far as the server has answered.
   */
  async held(
    typ: LockKind,
    ids: readonly number[],
    db: Db = this.#db,
  ): Promise<ReadonlySet<number>> {
    const { rows } = await db.query(
      qb
        .selectFrom('lokal_locks')
        .select('online_id')
        .where((row) => row.and({ ...this.#account(), typ, answered: 1 }))
        .where('online_id', 'in', among(ids)),
    );
    return new Set(rows.map(({ online_id }) => online_id));
  }

  /** The download that has locked them is over: from now on they are needed only if they are here. */
  stored(typ: LockKind, ids: readonly number[]): void {
    for (const id of ids) this.#unseen.delete(lockKey(typ, id));
  }

  /**
   * Ends locks that nothing on the device needs any more: the app was closed, the line broke, or the
   * record was deleted here. For quiet moments with a connection. Nobody has to wait for it, and it
   * never fails: the next time is soon enough.
   */
  endLeft(): Promise<void> {
    this.#ending ??= this.#endLeft()
      .catch((error) => log('endLeft', error))
      .finally(() => (this.#ending = undefined));
    return this.#ending;
  }

  /**
   * The same when the account has left the device: no download can be storing its records any more.
   * Ends after `patience` milliseconds; what is locked then ends when the user is here again.
   */
  async endAll(patience: number): Promise<void> {
    const all = async () => {
      await this.#ending;
      this.#unseen.clear();
      await this.endLeft();
    };
    await Promise.race([all(), new Promise((resolve) => setTimeout(resolve, patience))]);
  }

  async #endLeft(): Promise<void> {
    const left = [...(await this.#left(this.#db))];
    // at once, as somebody may wait; the server's trouble with one kind doesn't concern the others
    await Promise.all(
      left.map(([typ, ids]) => this.#end(typ, ids).catch((error) => log(`endLeft ${typ}`, error))),
    );
  }

  /** The locks that nothing needs any more. */
  async #left(db: Db): Promise<ReadonlyMap<LockKind, readonly number[]>> {
    const { url, userid } = this.#account();
    const { rows } = await db.query<{ typ: LockKind; online_id: number; needed: 0 | 1 }>({
      sql: LOCKS,
      parameters: [url, userid],
    });
    const left = new Map<LockKind, number[]>();
    for (const { typ, online_id, needed } of rows) {
      if (needed) this.#unseen.delete(lockKey(typ, online_id));
      else if (!this.#unseen.has(lockKey(typ, online_id)))
        left.set(typ, [...(left.get(typ) ?? []), online_id]);
    }
    return left;
  }

  async #end(typ: LockKind, ids: readonly number[]): Promise<void> {
    // somebody else may have got hold of them since, or this user once more
    const held = new Set(await this.checkSperrung(typ, ids));
    const free = ids.filter((id) => !held.has(id));
    // work that has begun meanwhile relies on its lock; what begins from here on asks for a new one
    const over = await this.#db.transaction(async (tx) => {
      const left = (await this.#left(tx)).get(typ) ?? [];
      const now = free.filter((id) => left.includes(id));
      await tx.query(this.#notes(typ, now).answered(0));
      return now;
    });
    const own = over.filter((id) => !this.#unseen.has(lockKey(typ, id)));
    if (own.length) await this.release(typ, own);
  }

  /** Of two requests about a record the later one has to win. */
  async #inTurn(typ: LockKind, ids: readonly number[], work: () => Promise<void>): Promise<void> {
    const keys = ids.map((id) => lockKey(typ, id));
    const before = Promise.allSettled(new Set(keys.map((key) => this.#running.get(key))));
    const done = before.then(work);
    for (const key of keys) this.#running.set(key, done);
    try {
      await done;
    } finally {
      for (const key of keys) if (this.#running.get(key) === done) this.#running.delete(key);
    }
  }

  #notes(typ: LockKind, ids: readonly number[]) {
    const account = this.#account();
    const { url, userid } = account;
    const own = { ...account, typ };
    const ofIds = among(ids);
    return {
      add: {
        sql: `INSERT INTO lokal_locks (url, userid, typ, online_id)
          SELECT ?, ?, ?, value FROM json_each(?) WHERE value NOT IN
            (SELECT online_id FROM lokal_locks WHERE url = ? AND userid = ? AND typ = ?)`,
        parameters: [url, userid, typ, JSON.stringify(ids), url, userid, typ],
      },
      answered: (answered: 0 | 1) =>
        qb
          .updateTable('lokal_locks')
          .set({ answered })
          .where((row) => row.and(own))
          .where('online_id', 'in', ofIds),
      remove: qb
        .deleteFrom('lokal_locks')
        .where((row) => row.and(own))
        .where('online_id', 'in', ofIds),
    };
  }

  /** Where nothing can be stored, records must still go up to make room. */
  async #write(...statements: BatchElement[]): Promise<void> {
    await this.#db.querybatch(statements).catch((error) => log('lokal_locks', error));
  }

  #account() {
    return {
      url: this.#store.get('serverurl') ?? '',
      userid: Number(this.#store.get('userid')) || 0,
    };
  }
}

/** The locks of an account, each with whether something on the device needs it. */
const LOCKS = `SELECT typ, online_id, CASE typ
    ${Object.entries(LOCK_KINDS)
      .map(([typ, { needed }]) => `WHEN '${typ}' THEN (online_id IN (${needed})) IS TRUE`)
      .join(' ')}
    ELSE 1 END AS needed
  FROM lokal_locks WHERE url = ? AND userid = ? ORDER BY rowid`;
