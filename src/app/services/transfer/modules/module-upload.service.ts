import { inject, Injectable, Injector } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../db/db.service';
import type { Query } from '../../db/statements';
import { ELEMENTS, type ModuleKind, recordFolder } from '../../elements/kinds';
import { withIds } from '../../elements/rows';
import { getSpez, inRequests, type SpezValue } from '../../elements/spez';
import { log } from '../../log';
import { keepArrived } from '../../meters/meters';
import { Pictures } from '../../pictures/pictures.service';
import { namesIn } from '../../pictures/record-pictures';
import { ServerConnection } from '../../server/connection';
import { SharedService } from '../../state/shared.service';
import { waitingAmong } from '../evaluations/waiting';
import { editedSince } from '../upload/edited';
import type { Trip } from '../upload/freight';
import { evaluationsOf, type Held, heldByPlaces } from '../upload/holders';
import type { IdPair } from '../upload/id-pairs';
import { RecordPost } from '../upload/record-post.service';
import { inGonePlaces } from '../upload/unsent-places';
import { named, type UploadResults } from '../upload/upload-results';
import type { ParentPair } from './module-records';
import { type ModuleRow, type ModuleWay, WAYS } from './module-ways';
import { putAway, setKnown } from './put-away';

interface Upload {
  readonly kind: ModuleKind;
  /**
   * What the server replied to the upload of the evaluations that the records go up with. Without it those
   * of evaluations that the server doesn't know stay.
   */
  readonly parents?: readonly ParentPair[];
  readonly results: UploadResults;
}

interface Task extends Pick<Upload, 'parents'>, Partial<Trip> {}

/**
 * Sends faults, tickets, defects, measures, meters and equipment with the values of their fields. What the
 * server confirms leaves the device, and its queued pictures are due.
 */
@Injectable({ providedIn: 'root' })
export class ModuleUpload {
  readonly #connection = inject(ServerConnection);
  readonly #db = inject(DbService);
  readonly #injector = inject(Injector);
  readonly #pictures = inject(Pictures);
  readonly #post = inject(RecordPost);
  readonly #shared = inject(SharedService);
  readonly #translate = inject(TranslateService);

  /**
   * Completes with the ids of those that have left the device; with `release` their locks have ended. Without
   * `results` it fails with the names of what stays.
   */
  async send(kind: ModuleKind, ids: readonly number[], task: Task = {}): Promise<IdPair[]> {
    // a request without any could still fail
    if (!ids.length) return [];
    const { parents, release } = task;
    const pairs = await this.#post.inTurn(task.results, (results) =>
      this.#upload(ids, { kind, parents, results }),
    );
    const free = pairs.map(({ neuID }) => neuID);
    await release?.(ELEMENTS[kind].lock, free);
    return pairs;
  }

  async #upload(chosen: readonly number[], upload: Upload): Promise<IdPair[]> {
    const { kind, results } = upload;
    const { settle, text } = WAYS[kind];
    const ids = settle ? await this.#injector.get(settle).settle(chosen, results) : chosen;
    // what is settled to stay needs no connection, and nobody has to wait for one
    if (ids.some((id) => !results.isSettled(kind, id))) await this.#connection.checkConn();
    if (text) this.#shared.textSubject.next(this.#translate.instant(text));

    const all = await this.#db.query(withIds(kind, ids) as unknown as Query<ModuleRow>);
    const waiting = await this.#waiting(ids, upload);
    const rows = all.rows.filter(({ id }) => !waiting.has(id) && !results.isSettled(kind, id));
    for (const row of all.rows) {
      const held = waiting.get(row.id);
      if (held) results.set(named(kind, row), held);
    }
    const pairs: IdPair[] = [];
    const sent = rows.map(({ id }) => id);
    for (const part of await inRequests(this.#db, kind, sent))
      pairs.push(
        ...(await this.#send(
          rows.filter(({ id }) => part.includes(id)),
          upload,
        )),
      );
    return pairs;
  }

  async #send(rows: readonly ModuleRow[], upload: Upload): Promise<IdPair[]> {
    const { kind, parents, results } = upload;
    const way: ModuleWay = WAYS[kind];
    const spez = await getSpez(
      this.#db,
      kind,
      rows.map(({ id }) => id),
    );
    const known = await this.#withoutGonePlaces(kind, rows);
    const body = { [way.list]: known.map((row) => way.entry(row, parents)), spez };
    let done: ReadonlySet<number> = new Set();
    const cargo = { func: way.func, body, kind, rows, results };
    const pairs = await this.#post.post(cargo, async (sent) => {
      done = await this.#putAway(kind, rows, spez, sent);
    });
    return pairs.filter(({ altID }) => done.has(altID));
  }

  /** Those that no later try helps before something else is on the server. */
  async #waiting(ids: readonly number[], { kind, parents }: Upload): Promise<Held> {
    const held = new Map(
      await heldByPlaces(this.#db, ids, { table: ELEMENTS[kind].table, key: 'id' }),
    );
    if (!WAYS[kind].later) return held;
    const found = kind as 'mangel' | 'massnahmen';
    const { rows } = await this.#db.query<{ id: number }>(waitingAmong(found, ids, parents));
    const evaluations = await evaluationsOf(this.#db, found, ids);
    for (const { id } of rows)
      if (!held.has(id))
        held.set(id, { is: 'held', why: 'evaluationfirst', by: evaluations.get(id) });
    return held;
  }

  /** On the server, the id of a place that was deleted here could only be another one's. */
  async #withoutGonePlaces(kind: ModuleKind, rows: readonly ModuleRow[]): Promise<ModuleRow[]> {
    const ids = rows.map(({ id }) => id);
    const gone = await this.#db.query<{ id: number; fieldname: string }>(inGonePlaces(kind, ids));
    return rows.map((row) => {
      const fields = gone.rows.filter(({ id }) => id === row.id);
      return { ...row, ...Object.fromEntries(fields.map(({ fieldname }) => [fieldname, 0])) };
    });
  }

  async #putAway(
    kind: ModuleKind,
    rows: readonly ModuleRow[],
    spez: readonly SpezValue[] | undefined,
    pairs: readonly IdPair[],
  ): Promise<ReadonlySet<number>> {
    const { bilder } = ELEMENTS[kind];
    const done = await this.#db.transaction(async (tx) => {
      const edited = await editedSince(tx, kind, rows, spez);
      const known = pairs.map(({ altID }) => altID);
      const ids = known.filter((id) => !edited.has(id));
      if (kind === 'energie') await keepArrived(tx, known);
      await tx.querybatch([...setKnown(kind, bilder, pairs), ...(await putAway(tx, kind, ids))]);
      return new Set(ids);
    });
    const { copies }: ModuleWay = WAYS[kind];
    if (!copies) return done;
    // the server has these pictures: a copy that stays behind is no failure
    const files = rows
      .filter(({ id }) => done.has(id))
      .flatMap((row) =>
        namesIn(row.bilderliste ?? '').map((fname) => ({
          pfad: recordFolder(copies(row), row.id),
          fname,
        })),
      );
    await this.#pictures.delete(files).catch((error) => log('dellokaleImages', error));
    return done;
  }
}
