import { inject, Injectable, Injector, runInInjectionContext } from '@angular/core';

import { UploadSignature } from '../../../components/unterschrift/upload-signature.service';
import { DbService } from '../../../services/db/db.service';
import { among, type BatchElement, qb } from '../../../services/db/statements';
import { UpdateRun } from '../../../services/places/sync/update-run.service';
import { TASK, TASK_ANSWER, TOUR } from '../../../services/records/activities';
import { Server } from '../../../services/server/call';
import { Locks } from '../../../services/server/locks';
import { UPLOAD_PATIENCE } from '../../../services/server/request';
import { unsentChecks } from '../../../services/transfer/evaluations/sent-checks';
import { ModuleUpload } from '../../../services/transfer/modules/module-upload.service';
import type { Trip } from '../../../services/transfer/upload/freight';
import { LeftOut } from '../../../services/transfer/upload/left-out.service';
import { RecordPost } from '../../../services/transfer/upload/record-post.service';
import { UploadRoad } from '../../../services/transfer/upload/upload-road.service';
import { CHECK_TRANSFERS } from './akt-checks';
import {
  type AktLoad,
  CHECK_TYPES,
  checksOf,
  countTicked,
  findingsOf,
  FOUND,
  foundDuring,
  KINDS,
  recordOf,
  signedFor,
  taskPictures,
} from './akt-load';
import { putActivitiesAway } from './put-away';
import { UnwantedActivities } from './unwanted-activities.service';

/**
 * Sends activities with their answers, then their checks, what was found during them, and photos. Those
 * that the server doesn't confirm stay with all of it.
 */
@Injectable({ providedIn: 'root' })
export class AktUpload {
  readonly #db = inject(DbService);
  readonly #injector = inject(Injector);
  readonly #leftOut = inject(LeftOut);
  readonly #locks = inject(Locks);
  readonly #modules = inject(ModuleUpload);
  readonly #post = inject(RecordPost);
  readonly #road = inject(UploadRoad);
  readonly #server = inject(Server);
  readonly #signature = inject(UploadSignature);
  readonly #unwanted = inject(UnwantedActivities);
  readonly #updates = inject(UpdateRun);

  /** Completes when it is over, however it ended. */
  async upload(load: AktLoad): Promise<void> {
    const akts = [...new Set(load.items.map(({ id }) => id))];
    let taken: readonly number[] = [];
    await this.#road.go({
      text: 'GENERAL.ALERTS.upload.activities',
      lock: 'akt',
      sends: async () => ({
        ...(await this.#updates.sends()),
        ...(await findingsOf(this.#db, load.items, akts)),
        quickcheck: checksOf('qc', load.items, akts),
        servicecheck: checksOf('qs', load.items, akts),
      }),
      placesAlong: true,
      load: async () => {
        const pictures = await taskPictures(this.#db, akts, load.items);
        return {
          pictures,
          tasks: akts.length + pictures.length,
          records: async (trip) => {
            // the answers name elements by the server's ids
            await this.#updates.DBUpdaten(trip.results);
            taken = await this.#post.alone(() => this.#akthochladen(akts, load, trip));
            const done = await this.#withChecks(taken, load, trip);
            return { count: countTicked(load, done), free: done };
          },
          further: (trip) => this.#further(taken, trip),
        };
      },
      unwanted: (results) => this.#unwanted.of(load.items, load.tours, results),
    });
    await this.#signature.keep(load.signatureImage, signedFor(this.#db, load));
  }

  /**
   * Completes with the ids of the activities that the server has taken, as far as it tells: the reply
   * names those with a task. They have left the device then, but for those with a check.
   */
  async #akthochladen(
    akts: readonly number[],
    { items, tours, signatureImage }: AktLoad,
    { results }: Trip,
  ): Promise<number[]> {
    const ofTasks = qb.selectFrom('vrk_tx').where('akt_id', 'in', among(akts));
    const tasks = (await this.#db.query(ofTasks.selectAll())).rows;
    const ofAnswers = qb.selectFrom('vrk_tx_questions').selectAll();
    const answers = await this.#db.query(ofAnswers.where('tx_id', 'in', ofTasks.select('tx_id')));
    const owner = new Map(tasks.map(({ tx_id, akt_id }) => [tx_id, akt_id]));
    const data = {
      akts,
      tx: tasks.map(TASK.entry),
      txq: answers.rows.map((row) => ({ ...TASK_ANSWER.entry(row), akt_id: owner.get(row.tx_id) })),
      rma: tours.map((tour) => TOUR.entry({ ...tour, rma_startdatum: tour.startdatum2 })),
      signatureImage,
    };
    for (const { id, name } of items) results.set({ kind: 'akt', id, name }, { is: 'unclear' });
    const { ids = [] } = await this.#server.call<{ ids?: { altID: unknown; neuID: unknown }[] }>(
      'uploadAKT',
      {},
      { body: { data }, patience: UPLOAD_PATIENCE, lists: tasks.length ? ['ids'] : [] },
    );

    const pairs = ids.map(({ altID, neuID }) => ({ altID: Number(altID), neuID: Number(neuID) }));
    const named = new Set(pairs.filter(({ neuID }) => neuID > 0).map(({ altID }) => altID));
    // no reply names an activity without a task, though the server takes none that a colleague has
    const nameless = akts.filter((id) => !tasks.some(({ akt_id }) => akt_id === id));
    const open = new Set([
      ...tasks.filter(({ tx_id }) => !named.has(tx_id)).map(({ akt_id }) => akt_id),
      ...(await this.#locks.heldByOthers('akt', nameless)),
    ]);
    const taken = akts.filter((id) => !open.has(id));
    const checked = new Set(items.filter(recordOf).map(({ id }) => id));
    const done = taken.filter((id) => !checked.has(id));
    await this.#db.transaction(async (tx) => {
      await tx.querybatch(photosDue(pairs, taken));
      await putActivitiesAway(tx, done, tours);
    });
    const records = items.map(({ id, name }) => ({ kind: 'akt', id, name }) as const);
    for (const record of records) results.set(record, { is: 'sent', online_id: record.id });
    const left = records.filter(({ id }) => open.has(id));
    await this.#leftOut.settle(
      left.map((record) => ({ record, online_id: record.id })),
      results,
    );
    return taken;
  }

  /**
   * An activity with a check isn't done before the server has that too. Completes with the ids of those
   * of the activities that are done.
   */
  async #withChecks(taken: readonly number[], load: AktLoad, trip: Trip): Promise<number[]> {
    const { results } = trip;
    const waiting = new Set<number>();
    for (const kind of KINDS) {
      const checks = checksOf(kind, load.items, taken);
      if (!checks.length) continue;
      await runInInjectionContext(this.#injector, () =>
        CHECK_TRANSFERS[kind].send(checks, trip, load.signatureImage),
      ).catch((error) => results.failed(error));
      const unsent = new Set(await unsentChecks(this.#db, CHECK_TRANSFERS[kind].record, checks));
      for (const { id, name, typ, akt_ref } of load.items) {
        if (typ !== CHECK_TYPES[kind] || !taken.includes(id) || !unsent.has(akt_ref)) continue;
        waiting.add(id);
        results.set({ kind: 'akt', id, name }, { is: 'held', why: 'withcheck' });
      }
    }
    const done = taken.filter((id) => !waiting.has(id));
    await this.#db.transaction((tx) => putActivitiesAway(tx, done, load.tours));
    return done;
  }

  /** One that fails doesn't hold up the others; what stays goes up from its own list. */
  async #further(done: readonly number[], trip: Trip): Promise<void> {
    for (const kind of FOUND)
      await foundDuring(this.#db, kind, done)
        .then((ids) => this.#modules.send(kind, ids, trip))
        .catch((error) => trip.results.failed(error));
  }
}

/** The server knows the tasks now, and so their photos. */
function photosDue(
  pairs: readonly { altID: number; neuID: number }[],
  akts: readonly number[],
): BatchElement[] {
  return pairs
    .filter(({ neuID }) => neuID > 0)
    .map(({ altID, neuID }) =>
      qb
        .updateTable('bilder_protokoll')
        .set({ onlineid: neuID, tosend: 1 })
        .where('tp', '=', 'txbilder')
        .where('objekt_id', 'in', among(akts))
        .where('onlineid', '=', altID)
        // the new id of one task can be the old one of another
        .where('tosend', '=', 0),
    );
}
