import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { type CodeKind, type Marks, setChanged } from '../../codes/stored-codes';
import { DbService } from '../../db/db.service';
import type { BatchElement } from '../../db/statements';
import { PLACES } from '../../elements/kinds';
import { addNotes, noted, removeNotes } from '../../elements/notes';
import { CHANGED } from '../../elements/upload-state';
import { log } from '../../log';
import { noteBeforeChange } from '../../records/first-change';
import { OverlaysService } from '../../screen/overlays.service';
import { Locks } from '../../server/locks';
import { listed } from '../../transfer/upload/record-names';

interface Place {
  readonly id: number;
  readonly name: string | null;
}

/**
 * What is changed in a register waits for its upload, and nobody else should work on it meanwhile.
 * Whatever marks a record for that goes through here.
 */
@Injectable({ providedIn: 'root' })
export class ChangeMarks {
  readonly #db = inject(DbService);
  readonly #locks = inject(Locks);
  readonly #overlays = inject(OverlaysService);
  readonly #translate = inject(TranslateService);

  #running: Promise<unknown> = Promise.resolve();
  #next?: Promise<unknown>;
  /** Noted since the last request about them: until then nobody else can have changed them. */
  readonly #fresh = new Set<string>();
  /** Those that somebody else holds: nobody is told at each photo. */
  readonly #told = new Set<string>();

  /** Marks a stored record together with its `changes`, and locks it. */
  async mark(
    kind: CodeKind,
    id: number,
    marks: Marks = true,
    changes: readonly BatchElement[] = [],
  ): Promise<void> {
    await this.#db.transaction(async (tx) => {
      await noteBeforeChange(tx, kind, [id]);
      await tx.querybatch([...changes, ...setChanged(kind, id, marks)]);
    });
    void this.lock();
  }

  /**
   * Locks all that is marked by now: a room may have taken installations along. Nobody waits for it to
   * save. It never fails, and completes with the error that kept it from locking, if any.
   */
  lock(): Promise<unknown> {
    // an earlier request may take long, and the app can end before its answer
    for (const kind of ['raeume', 'anlagen'] as const)
      void this.#noteUnlocked(kind).catch((error) => log('ChangeMarks', error));
    this.#next ??= this.#running = this.#running.then(() => {
      this.#next = undefined;
      return this.#lockAll().catch((error: unknown) => {
        log('ChangeMarks', error);
        // nobody was asked about some of them, and time goes by until the next try
        this.#fresh.clear();
        return error;
      });
    });
    return this.#next;
  }

  async #lockAll(): Promise<void> {
    const held = [...(await this.#lockMarked('raeume')), ...(await this.#lockMarked('anlagen'))];
    if (!held.length) return;
    const names = listed(held);
    const text = this.#translate.instant('REGISTER.held', { names });
    void this.#overlays.presentAlert(text, this.#translate.instant('GENERAL.ALERTS.attention'));
  }

  /** Completes with the names of those that somebody else turns out to hold. */
  async #lockMarked(kind: 'raeume' | 'anlagen'): Promise<string[]> {
    const places = await this.#noteUnlocked(kind);
    if (!places.length) return [];
    const ids = places.map(({ id }) => id);
    // a late lock says nothing about the time before
    const fresh = ids.filter((id) => this.#fresh.delete(`${kind} ${id}`));

    const others = await this.#locks.heldByOthers(kind, ids);
    const free = ids.filter((id) => !others.has(id));
    if (free.length) await this.#locks.lock(kind, free);
    this.#locks.stored(kind, free);
    const safe = fresh.filter((id) => !others.has(id));
    await this.#db.query(removeNotes('notLocked', kind, safe));
    return places.filter(({ id }) => this.#isNews(`${kind} ${id}`, others.has(id))).map(nameOf);
  }

  /**
   * Completes with what is marked and not locked. That stands there before any request: without an answer
   * somebody else may work on it too.
   */
  #noteUnlocked(kind: 'raeume' | 'anlagen'): Promise<Place[]> {
    const { table, name } = PLACES[kind];
    return this.#db.transaction(async (tx) => {
      const { rows } = await tx.query<Place>({
        sql: `SELECT id, ${name} AS name FROM ${table} WHERE ${CHANGED[kind]} ORDER BY id`,
        parameters: [],
      });
      const locked = await this.#locks.held(
        kind,
        rows.map(({ id }) => id),
        tx,
      );
      const places = rows.filter(({ id }) => !locked.has(id));
      const before = await noted(tx, 'notLocked', kind);
      const fresh = places.map(({ id }) => id).filter((id) => !before.has(id));
      await tx.query(addNotes('notLocked', kind, fresh));
      for (const id of fresh) this.#fresh.add(`${kind} ${id}`);
      return places;
    });
  }

  #isNews(place: string, held: boolean): boolean {
    if (!held) this.#told.delete(place);
    if (!held || this.#told.has(place)) return false;
    this.#told.add(place);
    return true;
  }
}

const nameOf = ({ name }: Place) => name ?? '';
