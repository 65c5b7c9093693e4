import { inject, Injectable, Injector, runInInjectionContext } from '@angular/core';

import { DbService } from '../../services/db/db.service';
import type { ColumnName } from '../../services/db/schema';
import { among, type BatchElement, qb } from '../../services/db/statements';
import { ELEMENTS } from '../../services/elements/kinds';
import { bildertasksfor } from '../../services/pictures/queue';
import { Server } from '../../services/server/call';
import { checkPictures } from '../../services/transfer/evaluations/check-pictures';
import type { Trip } from '../../services/transfer/freight';
import { ModuleUpload } from '../../services/transfer/module-upload.service';
import { UploadRoad } from '../../services/transfer/upload-road.service';
import { RecordPost } from '../../services/transfer/record-post.service';
import { UpdateRun } from '../../services/places/sync/update-run.service';
import { CHECKS } from './akt-checks';
import { withoutTasks } from './akt-delivery';
import type { AktItem, Tour } from './akt-items';

/** What goes up with one tap, everything asked. */
interface AktLoad {
  /** All activities, those of tours too, each once. */
  readonly items: readonly AktItem[];
  readonly tours: readonly Tour[];
  /** PNG as a data URL, or empty. */
  readonly signatureImage: string;
}

/** A given up request that the server still finishes would go up once more. */
const patience = 300_000;

const TASK = [
  'tx_id',
  'akt_id',
  'tx_bearbeiter',
  'tx_data',
  'tx_typ',
  'tx_catfirst',
  'tx_user_erstellt',
  'tx_datum_erstellt',
  'tx_ts',
  'tx_status',
  'tx_done_by',
  'tx_done_by_datum',
] as const satisfies readonly ColumnName<'vrk_tx'>[];

const ANSWER = [
  'txq_id',
  'tx_id',
  'txq_quest_id',
  'txq_value',
  'txq_bemerkung',
  'txq_done_by_datum',
  'objekt_id',
  'anlage_id',
  'raum_id',
  'teil_id',
  'equipment_id',
] as const satisfies readonly ColumnName<'vrk_tx_questions'>[];

/** The kinds of activities that have a check. */
const KINDS = ['qc', 'qs'] as const;

/** The faults and defects that were found during activities. */
const FOUND = ['stoerungen', 'mangel'] as const;

/**
 * Sends activities with their answers, then what was found during them, their checks and photos. Those
 * that the server doesn't confirm stay with all of it.
 */
@Injectable({ providedIn: 'root' })
export class AktUpload {
  readonly #db = inject(DbService);
  readonly #injector = inject(Injector);
  readonly #modules = inject(ModuleUpload);
  readonly #post = inject(RecordPost);
  readonly #road = inject(UploadRoad);
  readonly #server = inject(Server);
  readonly #updates = inject(UpdateRun);

  /** Completes when it is over, however it ended. */
  async upload(load: AktLoad): Promise<void> {
    const akts = [...new Set(load.items.map(({ id }) => id))];
    let done: readonly number[] = [];
    await this.#road.go({
      text: 'GENERAL.ALERTS.upload.activities',
      lock: 'akt',
      sends: async () => ({
        stoerungen: await this.#found('stoerungen', akts),
        mangel: await this.#found('mangel', akts),
      }),
      load: async () => {
        const pictures = await this.#pictures(akts, load);
        return {
          pictures,
          tasks: akts.length + pictures.length,
          records: async (trip) => {
            // the answers name elements by the server's ids
            await this.#updates.DBUpdaten(trip.results);
            done = await this.#post.alone(() => this.#akthochladen(akts, load, trip));
            return { count: done.length, free: done };
          },
          further: (trip) => this.#further(done, load, trip),
        };
      },
    });
  }

  /** Completes with the ids of the activities that are done. */
  async #akthochladen(
    akts: readonly number[],
    { items, tours, signatureImage }: AktLoad,
    { results }: Trip,
  ): Promise<number[]> {
    const ofTasks = qb.selectFrom('vrk_tx').where('akt_id', 'in', among(akts));
    const tx = (await this.#db.query(ofTasks.select(TASK))).rows;
    const answers = qb.selectFrom('vrk_tx_questions').select(ANSWER);
    const txq = await this.#db.query(answers.where('tx_id', 'in', ofTasks.select('tx_id')));
    const owner = new Map(tx.map(({ tx_id, akt_id }) => [tx_id, akt_id]));
    const data = {
      akts,
      tx,
      txq: txq.rows.map((row) => ({ ...row, akt_id: owner.get(row.tx_id) })),
      rma: tours.map((tour) => ({
        rma_id: tour.rma_id,
        rma_startdatum: tour.startdatum2,
        rmab_bemerkung: tour.rma_besch,
        rmab_begrundung: tour.rma_begr,
        rmab_userid: tour.rma_userid,
      })),
      signatureImage,
    };
    for (const { id, name } of items) results.set({ kind: 'akt', id, name }, { is: 'unclear' });
    const { ids = [] } = await this.#server.call<{ ids?: { altID: unknown; neuID: unknown }[] }>(
      'uploadAKT',
      {},
      { body: { data }, patience, lists: tx.length ? ['ids'] : [] },
    );

    const pairs = ids.map(({ altID, neuID }) => ({ altID: Number(altID), neuID: Number(neuID) }));
    const named = new Set(pairs.filter(({ neuID }) => neuID > 0).map(({ altID }) => altID));
    const open = new Set(tx.filter(({ tx_id }) => !named.has(tx_id)).map(({ akt_id }) => akt_id));
    const done = akts.filter((id) => !open.has(id));
    await this.#db.querybatch([
      ...photosDue(pairs, done),
      ...withoutTasks(done),
      qb.deleteFrom('vrk_aktivitaeten').where('akt_id', 'in', among(done)),
      qb.deleteFrom('vrk_aktrm').where('id', 'in', among(finished(tours, open))),
    ]);
    for (const { id, name } of items)
      if (!open.has(id)) results.set({ kind: 'akt', id, name }, { is: 'sent', online_id: id });
    return done;
  }

  /** One that fails doesn't hold up the others; what stays goes up from its own list. */
  async #further(done: readonly number[], load: AktLoad, trip: Trip): Promise<void> {
    const { results } = trip;
    const bilder = ELEMENTS.stoerungen.bilder;
    const steps = [
      async () => {
        const ids = await this.#found('stoerungen', done);
        const sent = ids.length ? await this.#modules.stohochladen(ids, { bilder, results }) : [];
        await trip.release(
          'sto',
          sent.map(({ neuID }) => neuID),
        );
      },
      async () => {
        const ids = await this.#found('mangel', done);
        const sent = await this.#modules.mglhochladen(ids, { results });
        await trip.release(
          'mgl',
          sent.map(({ neuID }) => neuID),
        );
      },
      ...KINDS.map((kind) => async () => {
        const checks = checksOf(kind, load, done);
        if (checks.length)
          await runInInjectionContext(this.#injector, () =>
            CHECKS[kind].send(checks, trip, load.signatureImage),
          );
      }),
    ];
    for (const step of steps) await step().catch((error) => results.failed(error));
  }

  async #found(kind: (typeof FOUND)[number], akts: readonly number[]): Promise<number[]> {
    const table = ELEMENTS[kind].table as 'vrk_mangel';
    const all = qb.selectFrom(table).select('id').where('akt_id', 'in', among(akts));
    return (await this.#db.query(all)).rows.map(({ id }) => id);
  }

  async #pictures(akts: readonly number[], load: AktLoad): Promise<number[]> {
    const own = [bildertasksfor(this.#db, 'akt', 'objekt_id', akts)];
    for (const kind of KINDS)
      own.push(checkPictures(this.#db, CHECKS[kind].record, checksOf(kind, load, akts)));
    for (const kind of FOUND) {
      const ids = await this.#found(kind, akts);
      own.push(
        ...ELEMENTS[kind].bilder.map((each) => bildertasksfor(this.#db, each, 'lokalid', ids)),
      );
    }
    return [...new Set((await Promise.all(own)).flat())];
  }
}

/** The checks that belong to these activities. */
function checksOf(kind: 'qc' | 'qs', { items }: AktLoad, akts: readonly number[]): number[] {
  const typ = kind === 'qc' ? 'Ck' : 'Qs';
  const of = items.filter((item) => item.typ === typ && akts.includes(item.id));
  return [...new Set(of.map(({ akt_ref }) => akt_ref))];
}

/** Tours of which nothing has to go up any more. */
function finished(tours: readonly Tour[], open: ReadonlySet<number>): number[] {
  return tours.filter((tour) => !tour.members.some(({ id }) => open.has(id))).map(({ id }) => id);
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
        .where('onlineid', '=', altID),
    );
}
