import { inject, Injectable } from '@angular/core';

import { Store } from '../../../platform/store';
import { Back } from '../../back/back.service';
import { type Db, DbService } from '../../db/db.service';
import { PLACE_KINDS, SENT, type SentKind } from '../../elements/kinds';
import { LOCK_KINDS } from '../../elements/lock-kinds';
import { addNotes, noted } from '../../elements/notes';
import { withIds } from '../../elements/rows';
import { CHANGED, NEW } from '../../elements/upload-state';
import { log } from '../../log';
import { canBeCompared } from '../../records/entered-values';
import { changedHere, knownOf, noteSent } from '../../records/server-notes';
import { Server } from '../../server/call';
import { ServerConnection } from '../../server/connection';
import { type LockKind, Locks } from '../../server/locks';
import { isUnreached } from '../../server/request';
import { ToolsService } from '../../state/tools.service';
import { withoutOutdated } from '../evaluations/outdated';
import { named, reasonOf, UploadResults } from '../upload/upload-results';
import {
  changedElsewhere,
  type Compared,
  emptyThere,
  type KnownRecord,
  type Unguarded,
} from './changed-elsewhere';
import { placesInObjects, placesOfRegister } from './changed-places';
import { ChangesTold } from './changes-told.service';
import { measuresElsewhere, measuresOfChecks } from './measures-elsewhere';
import { PlacesElsewhere } from './places-elsewhere.service';
import type { RecordIds } from './unclear-answers.service';
import { bringUntouched } from './untouched-fields';
import { UploadQuestion } from './upload-question.service';

/** Which rows of a kind are locked by themselves, where not all are. */
const LOCKED: { readonly [kind in SentKind]?: string } = {
  objekte: 'in_bearbeitung = 1',
  raeume: CHANGED.raeume,
  anlagen: CHANGED.anlagen,
  // those of evaluations are locked with them
  massnahmen: "mn_art = 'Standart'",
};

/** What the kind is locked as; nothing where its records are locked with others alone. */
const lockOf = (kind: SentKind) => (SENT[kind] as { readonly lock?: LockKind }).lock;

/** Rooms and installations are compared together: one answer tells of both. */
const isInRegister = (kind: SentKind) => kind === 'raeume' || kind === 'anlagen';

/**
 * Before records go up that the server knows: what goes up takes the place of what it has, so nobody
 * else may have worked on it meanwhile, nor this user on a second device.
 */
@Injectable({ providedIn: 'root' })
export class UnguardedRecords {
  readonly #back = inject(Back);
  readonly #connection = inject(ServerConnection);
  readonly #db = inject(DbService);
  readonly #locks = inject(Locks);
  readonly #places = inject(PlacesElsewhere);
  readonly #question = inject(UploadQuestion);
  readonly #server = inject(Server);
  readonly #store = inject(Store);
  readonly #told = inject(ChangesTold);
  readonly #tools = inject(ToolsService);

  /**
   * Gives those their result that somebody else has: they stay. Completes with those that only the user
   * can decide about.
   */
  async find(records: RecordIds, results: UploadResults): Promise<readonly Unguarded[]> {
    const free: (readonly [SentKind, readonly KnownRecord[]])[] = [];
    for (const kind of Object.keys(records) as SentKind[])
      free.push([kind, await this.#among(kind, [...(records[kind] ?? [])], results)]);
    const inObjects = await placesInObjects(this.#db, records);
    const collected = inObjects.filter(({ objekt }) => !results.stays('objekte', objekt));
    const ofChecks = await measuresOfChecks(this.#db, [...(records.massnahmen ?? [])]);
    // one after the other they would wait for minutes where no answer comes
    const open = await Promise.all([
      ...free.map((each) => this.#late(...each, results)),
      this.#inRegister(
        free.flatMap(([kind, rows]) => (isInRegister(kind) ? rows : [])),
        results,
      ),
      this.#changed(collected, results, () => this.#places.changedInObjects(collected)),
      this.#changed(ofChecks, results, async () => ({
        open: await measuresElsewhere(this.#db, this.#server, ofChecks),
      })),
    ]);
    return this.#bring(open.flat());
  }

  /** Forms write back all that they show: while one is open, the user is asked. So he is on a full storage. */
  async #bring(open: readonly Unguarded[]): Promise<readonly Unguarded[]> {
    if (!open.length) return open;
    const user = { id: this.#tools.userId(), prints: !!this.#store.get('printername') };
    const left = this.#db.transaction(async (tx) =>
      this.#back.hasForm() ? open : bringUntouched(tx, open, user),
    );
    return left.catch((error) => {
      log('bringUntouched', error);
      return open;
    });
  }

  /**
   * A backup brings records back that others could change since, unless they are still locked. What was new
   * then may have gone up since. For the transaction that restores them.
   */
  async noteRestored(tx: Db): Promise<void> {
    for (const kind of Object.keys(SENT) as SentKind[]) {
      const { table, key } = SENT[kind];
      const sql = `SELECT ${key} AS id, online_id FROM ${table} WHERE ${NEW}`;
      const fresh = (await tx.query<KnownRecord>({ sql, parameters: [] })).rows;
      const ids = fresh.map(({ id }) => id);
      await tx.query(addNotes('unclear', kind, ids));
      // what was entered since then is there, and not here
      if (canBeCompared(kind)) await noteSent(tx, kind, fresh);
    }
    for (const kind of Object.keys(SENT) as SentKind[]) {
      const lock = lockOf(kind);
      if (!lock) continue;
      const rows = await this.#known(tx, kind, `online_id IN (${LOCK_KINDS[lock].needed})`);
      const own = await this.#locks.held(
        lock,
        rows.map(({ online_id }) => online_id),
        tx,
      );
      const free = rows.filter(({ online_id }) => !own.has(online_id)).map(({ id }) => id);
      await tx.query(addNotes('notLocked', kind, free));
    }
  }

  /**
   * The question about those. What the user leaves here is kept; false when it was left without an
   * answer.
   */
  async decided(records: readonly Unguarded[], results: UploadResults): Promise<boolean> {
    const answer = await this.#question.ask(await this.#told.text(records), ['later', 'anyway']);
    if (answer === 'anyway') {
      // on a full storage he may be asked once more, but his records leave
      for (const record of records)
        await emptyThere(this.#db, record).catch((error) => log('emptyThere', error));
      return true;
    }
    await this.keep(records, results);
    return answer !== undefined;
  }

  /**
   * For places that only come along. Known ones that others have changed, or may have, stay without a word:
   * their own lists ask. New ones go up, or nothing could name them.
   */
  async leave(places: RecordIds, results: UploadResults): Promise<void> {
    const own = new UploadResults();
    await this.keep(await this.find(places, own), own);
    for (const kind of PLACE_KINDS) {
      const { rows } = await this.#db.query(withIds(kind, own.staying(kind)));
      for (const row of rows)
        if (row.online_id) results.set(named(kind, row), { is: 'kept', along: true });
    }
  }

  async keep(records: readonly Unguarded[], results: UploadResults): Promise<void> {
    for (const record of records) results.set(named(record.kind, record), { is: 'kept' });
    await this.#keepComponents(records, results);
  }

  /** Those that the server knows, and that nobody else has. */
  async #among(
    kind: SentKind,
    ids: readonly number[],
    results: UploadResults,
  ): Promise<readonly KnownRecord[]> {
    const lock = lockOf(kind);
    if (!lock || !ids.length) return [];
    const which = `${SENT[kind].key} IN (SELECT value FROM json_each(?))`;
    const rows = await this.#known(this.#db, kind, which, [JSON.stringify(ids)]);
    return this.#free(lock, rows, results);
  }

  /** A lock tells too little: it is the user's, who may have a second device, and can have come late. */
  async #late(
    kind: SentKind,
    free: readonly KnownRecord[],
    results: UploadResults,
  ): Promise<readonly Unguarded[]> {
    if (!free.length) return [];
    const ids = free.map(({ id }) => id);
    // of a meter that was only read, nothing else goes up
    const own = kind === 'energie' ? await changedHere(this.#db, kind, ids) : new Set(ids);
    const rows = free.filter(({ id }) => own.has(id));
    const late = await noted(this.#db, 'notLocked', kind);
    if (kind === 'objekte' || !canBeCompared(kind)) return rows.filter(({ id }) => late.has(id));

    const known = await knownOf(this.#db, kind, ids);
    const compared = isInRegister(kind) ? [] : rows.filter(({ id }) => known.has(id));
    const changed = await this.#changed(compared, results, async () => ({
      open: await changedElsewhere(this.#db, this.#server, kind, compared),
    }));
    // older versions have noted nothing of the whole stock, which is never locked
    const isStock = (row: KnownRecord) => (row as { readonly online?: number }).online === 0;
    const open = rows.filter((row) => !known.has(row.id) && (late.has(row.id) || isStock(row)));
    return [...(await withoutOutdated(this.#db, changed, results)), ...open];
  }

  async #inRegister(
    rows: readonly KnownRecord[],
    results: UploadResults,
  ): Promise<readonly Unguarded[]> {
    const places = await placesOfRegister(this.#db, rows);
    const changed = await this.#changed(places, results, () =>
      this.#places.changedInRegister(places),
    );
    // the line may be back when they would go up
    const unanswered = places.filter((place) => results.isSettled(place.kind, place.id));
    await this.#keepComponents(unanswered, results);
    return changed;
  }

  /** Those that the comparison leaves open; all of them where it fails. */
  async #changed(
    rows: readonly KnownRecord[],
    results: UploadResults,
    compare: () => Promise<Compared>,
  ): Promise<readonly Unguarded[]> {
    if (!rows.length) return [];
    const { open, failure } = await compare().catch((failure) => ({ open: rows, failure }));
    if (!failure) return open;
    log('compare', failure);
    const why = await this.#offline(failure);
    if (!why) return open;
    for (const row of open) results.set(named(row.kind, row), { is: 'refused', why });
    return [];
  }

  /**
   * Where the server can't be reached nothing goes up anyway: nobody needs a question. Completes with what to
   * say then.
   */
  async #offline(error: unknown): Promise<string | undefined> {
    if (!isUnreached(error)) return undefined;
    return this.#connection.checkConn().then(() => undefined, reasonOf);
  }

  async #known(
    db: Db,
    kind: SentKind,
    which: string,
    parameters: unknown[] = [],
  ): Promise<KnownRecord[]> {
    const { table, key } = SENT[kind];
    const sql = `SELECT *, ${key} AS id, '${kind}' AS kind FROM ${table}
      WHERE online_id > 0 AND ${LOCKED[kind] ?? 'true'} AND ${which}`;
    return (await db.query<KnownRecord>({ sql, parameters })).rows;
  }

  async #free(
    lock: LockKind,
    rows: readonly KnownRecord[],
    results: UploadResults,
  ): Promise<readonly KnownRecord[]> {
    const ids = rows.map(({ online_id }) => online_id);
    try {
      const others = await this.#locks.heldByOthers(lock, ids);
      const held = rows.filter(({ online_id }) => others.has(online_id));
      for (const row of held) results.set(named(row.kind, row), { is: 'held', why: 'colleague' });
      await this.#keepComponents(held, results);
      return rows.filter((row) => !held.includes(row));
    } catch (error) {
      // nothing goes up in ignorance
      const own = await this.#locks.held(lock, ids);
      const why = reasonOf(error);
      const unknown = rows.filter(({ online_id }) => !own.has(online_id));
      for (const row of unknown) results.set(named(row.kind, row), { is: 'refused', why });
      await this.#keepComponents(unknown, results);
      return rows.filter((row) => !unknown.includes(row));
    }
  }

  /** They are a part of their installation, and stay with it without a word. */
  async #keepComponents(of: readonly KnownRecord[], results: UploadResults): Promise<void> {
    const installations = of.filter(({ kind }) => kind === 'anlagen');
    if (!installations.length) return;
    const { rows } = await this.#db.query<{ id: number }>({
      sql: `SELECT * FROM vrk_anlagen_teile WHERE anlage_id IN (SELECT value FROM json_each(?))`,
      parameters: [JSON.stringify(installations.map(({ id }) => id))],
    });
    for (const row of rows) results.set(named('teile', row), { is: 'kept' });
  }
}
