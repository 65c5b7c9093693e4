import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { type Db, DbService } from '../../db/db.service';
import { LOCK_KINDS } from '../../elements/lock-kinds';
import { addNotes, noted } from '../../elements/notes';
import { CHANGED, NEW } from '../../elements/upload-state';
import { log } from '../../log';
import { onlyRead } from '../../meters/meter-state';
import { Server } from '../../server/call';
import { type LockKind, Locks } from '../../server/locks';
import { ToolsService } from '../../state/tools.service';
import { recordName, SENT, type SentKind } from '../upload/record-names';
import { named, reasonOf, type UploadResults } from '../upload/upload-results';
import { canBeElsewhere, changedElsewhere } from './changed-elsewhere';
import { editedElsewhere } from './fault-times';
import { editedInStock } from './stock-times';
import type { RecordIds } from './unclear-answers.service';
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

interface Unguarded {
  readonly kind: SentKind;
  readonly id: number;
  readonly online_id: number;
  /** 0 for what came with the whole stock, which is never locked. */
  readonly online?: number;
}

/**
 * Before records go up that the server knows: what goes up takes the place of what it has, so nobody
 * else may have worked on it meanwhile.
 */
@Injectable({ providedIn: 'root' })
export class UnguardedRecords {
  readonly #db = inject(DbService);
  readonly #locks = inject(Locks);
  readonly #question = inject(UploadQuestion);
  readonly #server = inject(Server);
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);

  /**
   * Gives those their result that somebody else has: they stay. Completes with those that weren't
   * locked all the time, which only the user can decide about.
   */
  async find(records: RecordIds, results: UploadResults): Promise<readonly Unguarded[]> {
    const free: (readonly [SentKind, readonly Unguarded[]])[] = [];
    for (const kind of Object.keys(records) as SentKind[])
      free.push([kind, await this.#among(kind, [...records[kind]!], results)]);
    // one after the other they would wait for minutes where no answer comes
    return (await Promise.all(free.map((each) => this.#late(...each)))).flat();
  }

  /**
   * A backup brings records back that others could change since, unless they are still locked. What was new
   * then may have gone up since. For the transaction that restores them.
   */
  async noteRestored(tx: Db): Promise<void> {
    for (const kind of Object.keys(SENT) as SentKind[]) {
      const { table, key } = SENT[kind];
      const sql = `SELECT ${key} AS id FROM ${table} WHERE ${NEW}`;
      const fresh = (await tx.query<{ id: number }>({ sql, parameters: [] })).rows;
      const ids = fresh.map(({ id }) => id);
      await tx.query(addNotes('unclear', kind, ids));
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
    const names = records.map((each) => recordName(this.#translate, each.kind, each));
    const answer = await this.#question.ask('unguarded', names, ['later', 'anyway']);
    if (answer === 'anyway') return true;
    await this.keep(records, results);
    return answer !== undefined;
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
  ): Promise<readonly Unguarded[]> {
    const lock = lockOf(kind);
    if (!lock || !ids.length) return [];
    const which = `${SENT[kind].key} IN (SELECT value FROM json_each(?))`;
    const rows = await this.#known(this.#db, kind, which, [JSON.stringify(ids)]);
    return this.#free(lock, rows, results);
  }

  /** Those that somebody else may have changed meanwhile. */
  async #late(kind: SentKind, free: readonly Unguarded[]): Promise<readonly Unguarded[]> {
    if (!free.length) return [];
    const late = await noted(this.#db, 'notLocked', kind);
    const open = free.filter(({ id }) => late.has(id));
    if (kind === 'stoerungen')
      // a lock is the user's, who may have a second device
      return this.#edited(free, open, () => editedElsewhere(this.#db, this.#server, free, late));
    if (!canBeElsewhere(kind)) return open;
    // of a meter that was only read, nothing else goes up
    const ids = free.map(({ id }) => id);
    const read = kind === 'energie' ? await onlyRead(this.#db, ids) : new Set();
    const known = free.filter(({ id, online_id }) => !late.has(id) && !read.has(online_id));
    // items of the whole stock tell by themselves who has edited them
    const isStock = ({ online }: Unguarded) => kind === 'equipment' && online === 0;
    const stock = known.filter(isStock);
    const others = known.filter((record) => !isStock(record));
    const edited = await Promise.all([
      this.#edited(others, [], () => changedElsewhere(this.#db, this.#server, kind, others)),
      this.#edited(stock, stock, () =>
        editedInStock(this.#db, this.#server, stock, this.#tools.userId()),
      ),
    ]);
    return [...open, ...edited.flat()];
  }

  /** Those that the server calls edited; the `unsure` where it doesn't say. */
  async #edited(
    records: readonly Unguarded[],
    unsure: readonly Unguarded[],
    ask: () => Promise<ReadonlySet<number>>,
  ): Promise<readonly Unguarded[]> {
    if (!records.length) return records;
    try {
      const edited = await ask();
      return records.filter(({ id }) => edited.has(id));
    } catch (error) {
      log('edited', error);
      return unsure;
    }
  }

  async #known(
    db: Db,
    kind: SentKind,
    which: string,
    parameters: unknown[] = [],
  ): Promise<Unguarded[]> {
    const { table, key } = SENT[kind];
    const sql = `SELECT *, ${key} AS id, '${kind}' AS kind FROM ${table}
      WHERE online_id > 0 AND ${LOCKED[kind] ?? 'true'} AND ${which}`;
    return (await db.query<Unguarded>({ sql, parameters })).rows;
  }

  async #free(
    lock: LockKind,
    rows: readonly Unguarded[],
    results: UploadResults,
  ): Promise<readonly Unguarded[]> {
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
      return rows.filter((row) => !unknown.includes(row));
    }
  }

  /** They are a part of their installation, and stay with it without a word. */
  async #keepComponents(of: readonly Unguarded[], results: UploadResults): Promise<void> {
    const installations = of.filter(({ kind }) => kind === 'anlagen');
    if (!installations.length) return;
    const { rows } = await this.#db.query<{ id: number }>({
      sql: `SELECT * FROM vrk_anlagen_teile WHERE anlage_id IN (SELECT value FROM json_each(?))`,
      parameters: [JSON.stringify(installations.map(({ id }) => id))],
    });
    for (const row of rows) results.set(named('teile', row), { is: 'kept' });
  }
}
