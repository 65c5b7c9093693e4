import { inject, Injectable } from '@angular/core';

import { type Db, DbService } from '../../db/db.service';
import type { BatchElement, Statement } from '../../db/statements';
import { ELEMENTS } from '../../elements/kinds';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import { Pictures } from '../../pictures/pictures.service';
import { ServerConnection } from '../../server/connection';
import type { ParentPair } from '../modules/module-records';
import { ModuleUpload } from '../modules/module-upload.service';
import type { Trip } from '../upload/freight';
import { heldByPlaces } from '../upload/holders';
import { type IdPair, serverId } from '../upload/id-pairs';
import { RecordPost } from '../upload/record-post.service';
import { named, type UploadResults } from '../upload/upload-results';
import { deleteChecks, FINDINGS, findingsIn, idsOf } from './findings';
import { passOutdated } from './outdated';
import { markSent, sentPairs } from './sent-checks';
import { putAwayUnchanged } from './unchanged-findings';

/** In this the uploads of evaluations differ. */
export interface CheckWay {
  readonly record: CheckRecord;
  /** The server's call, and what it wants to know. */
  readonly func: string;
  /** What the reply calls the evaluations, where it names parts of them too. */
  readonly typ?: string;
  /** Comes before their rows are read, when all places have the server's ids. */
  prepare?(db: DbService, ids: readonly number[]): Promise<unknown>;
  request(db: Db, ids: readonly number[]): Promise<object>;
  /** Divides them where they can't all go up in one request. */
  parts?(db: Db, ids: readonly number[]): Promise<readonly (readonly number[])[]>;
  /**
   * Lets the photos follow to the server's ids. Those of questions are due then. `named` is all that
   * the reply names.
   */
  photos(pairs: readonly IdPair[], named: readonly ParentPair[]): BatchElement;
  /** Lets what was found in parts of the evaluations follow too: no later reply names these again. */
  follow?(tx: Db, pairs: readonly IdPair[], named: readonly ParentPair[]): Promise<unknown>;
}

/**
 * Sends evaluations, then the measures, faults and defects that were found in them. What the server
 * has of it never goes up again: an upload that was cut off goes on where it was.
 */
@Injectable({ providedIn: 'root' })
export class CheckUpload {
  readonly #connection = inject(ServerConnection);
  readonly #db = inject(DbService);
  readonly #modules = inject(ModuleUpload);
  readonly #pictures = inject(Pictures);
  readonly #post = inject(RecordPost);

  /**
   * Completes with those that have left the device, because nothing of them waits here any more. The
   * places that they name must have gone up before.
   */
  async send(way: CheckWay, ids: readonly number[], trip: Trip): Promise<IdPair[]> {
    await passOutdated(this.#db, way.record, ids, trip.results);
    const earlier = await sentPairs(this.#db, way.record, ids);
    try {
      const known = new Set(earlier.map(({ altID }) => altID));
      const fresh = ids.filter((id) => !known.has(id));
      await this.#post.alone(() => this.#sendChecks(way, fresh, trip.results));
    } catch (error) {
      if (!earlier.length) throw error;
      trip.results.failed(error);
    }
    const sent = await sentPairs(this.#db, way.record, ids);
    await this.#sendFindings(way, sent, trip);
    const done = await this.#putAway(way, sent);
    const { rows } = await this.#db.query<Chosen>(chosen(way.record, idsBefore(sent)));
    for (const row of rows) trip.results.set(named(way.record, row), { is: 'held', why: 'partly' });
    return done;
  }

  async #sendChecks(way: CheckWay, ids: readonly number[], results: UploadResults): Promise<void> {
    if (!ids.length) return;
    await this.#connection.checkConn();
    await way.prepare?.(this.#db, ids);
    const { func, record, typ } = way;
    const { rows: all } = await this.#db.query<Chosen>(chosen(record, ids));
    const { table, key, below } = CHECKS[record];
    const parts = below.map((part) => ({ table: part.table, key: part.check }));
    const waiting = await heldByPlaces(this.#db, ids, { table, key }, ...parts);
    const found = await findingsIn(this.#db, record, ids);
    const left = found.filter((each) => results.of(each)?.is === 'kept');
    // what is left here can be changed only while the evaluation can be opened
    const kept = new Set(left.map(({ evaluation }) => evaluation));
    for (const row of all) {
      const held = waiting.get(row.id) ?? (kept.has(row.id) && ({ is: 'kept' } as const));
      if (held) results.set(named(record, row), held);
    }
    const free = all.filter(({ id }) => !waiting.has(id) && !results.isSettled(record, id));
    if (!free.length) return;
    const sent = free.map(({ id }) => id);
    for (const part of (await way.parts?.(this.#db, sent)) ?? [sent]) {
      const rows = free.filter(({ id }) => part.includes(id));
      const body = await way.request(this.#db, part);
      await this.#post.post({ func, body, kind: record, typ, rows, results }, (pairs, replied) =>
        this.#db.transaction(async (tx) => {
          await tx.querybatch([markSent(record, pairs), way.photos(pairs, replied)]);
          await way.follow?.(tx, pairs, replied);
        }),
      );
    }
  }

  /** What fails doesn't hold up the others, and goes with the next upload. */
  async #sendFindings(
    { record, typ }: CheckWay,
    sent: readonly IdPair[],
    { results, release }: Trip,
  ): Promise<void> {
    const found = await findingsIn(this.#db, record, idsBefore(sent));
    // an evaluation that the server had to make anew may lack there what was found in it
    const there = found.filter(({ evaluation }) => serverId(sent, evaluation) === evaluation);
    const parents = sent.map((pair) => ({ ...pair, typ }));
    const steps = FINDINGS.map((kind) => async () => {
      // measures are in the lock of their evaluation
      const free = kind === 'massnahmen' ? undefined : release;
      const same =
        kind === 'stoerungen'
          ? []
          : await putAwayUnchanged(this.#db, this.#pictures, kind, idsOf(there, kind));
      await free?.(
        ELEMENTS[kind].lock,
        same.map(({ neuID }) => neuID),
      );
      const changed = idsOf(found, kind).filter((id) => !same.some(({ altID }) => altID === id));
      await this.#modules.send(kind, changed, { parents, results, release: free });
    });
    for (const step of steps) await step().catch((error) => results.failed(error));
  }

  #putAway({ record }: CheckWay, sent: readonly IdPair[]): Promise<IdPair[]> {
    return this.#db.transaction(async (tx) => {
      const found = await findingsIn(tx, record, idsBefore(sent));
      const open = new Set(found.map(({ evaluation }) => evaluation));
      const done = sent.filter(({ altID }) => !open.has(altID));
      await tx.querybatch(deleteChecks(record, idsBefore(done)));
      return done;
    });
  }
}

const idsBefore = (pairs: readonly IdPair[]) => pairs.map(({ altID }) => altID);

interface Chosen {
  readonly id: number;
  readonly online_id: number | null;
}

function chosen(record: CheckRecord, ids: readonly number[]): Statement {
  const { table, key } = CHECKS[record];
  return {
    sql: `SELECT *, ${key} AS id FROM ${table}
      WHERE ${key} IN (SELECT value FROM json_each(?)) ORDER BY ${key}`,
    parameters: [JSON.stringify(ids)],
  };
}
