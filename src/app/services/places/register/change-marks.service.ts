import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { type CodeKind, type Marks, setChanged } from '../../codes/stored-codes';
import { DbService } from '../../db/db.service';
import type { BatchElement } from '../../db/statements';
import { PLACES } from '../../elements/kinds';
import { addNotes, noted, removeNotes } from '../../elements/notes';
import { CHANGED } from '../../elements/upload-state';
import { Locks } from '../../server/locks';
import { log } from '../../tools/log';
import { OverlaysService } from '../../tools/overlays.service';
import { listed } from '../../transfer/record-names';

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
  /** Those that somebody else holds: nobody is told at each photo. */
  readonly #told = new Set<string>();

  /** Marks a stored record together with its `changes`, and locks it. */
  async mark(
    typ: CodeKind,
    id: number,
    marks: Marks = true,
    changes: readonly BatchElement[] = [],
  ): Promise<void> {
    await this.#db.querybatch([...changes, ...setChanged(typ, id, marks)]);
    void this.lock();
  }

  /**
   * Locks all that is marked by now: a room may have taken installations along. Nobody waits for it to
   * save. It never fails, and completes with the error that kept it from locking, if any.
   */
  lock(): Promise<unknown> {
    this.#next ??= this.#running = this.#running.then(() => {
      this.#next = undefined;
      return this.#lockAll().catch((error: unknown) => {
        log('ChangeMarks', error);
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
    const places = await this.#unlocked(kind);
    if (!places.length) return [];
    const ids = places.map(({ id }) => id);
    // it stands there before the request: without an answer somebody else may work on them too
    const before = await noted(this.#db, 'notLocked', kind);
    const fresh = ids.filter((id) => !before.has(id));
    await this.#db.query(addNotes('notLocked', kind, fresh));

    const others = await this.#locks.heldByOthers(kind, ids);
    const free = ids.filter((id) => !others.has(id));
    if (free.length) await this.#locks.IdsSperren(kind, free, 1);
    // a late lock says nothing about the time before
    const safe = fresh.filter((id) => !others.has(id));
    await this.#db.query(removeNotes('notLocked', kind, safe));
    return places.filter(({ id }) => this.#isNews(`${kind} ${id}`, others.has(id))).map(nameOf);
  }

  async #unlocked(kind: 'raeume' | 'anlagen'): Promise<Place[]> {
    const { table, name } = PLACES[kind];
    const { rows } = await this.#db.query<Place>({
      sql: `SELECT id, ${name} AS name FROM ${table} WHERE ${CHANGED[kind]} ORDER BY id`,
      parameters: [],
    });
    const locked = await this.#locks.held(
      kind,
      rows.map(({ id }) => id),
    );
    return rows.filter(({ id }) => !locked.has(id));
  }

  #isNews(place: string, held: boolean): boolean {
    if (!held) this.#told.delete(place);
    if (!held || this.#told.has(place)) return false;
    this.#told.add(place);
    return true;
  }
}

const nameOf = ({ name }: Place) => name ?? '';
