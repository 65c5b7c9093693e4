import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../db/db.service';
import type { Row } from '../db/schema';
import type { Query, Statement } from '../db/statements';
import { recordFolder, type RecordPictures } from '../elements/kinds';
import { getSpez, type SpezValue } from '../elements/spez';
import { findSentReadings } from '../meters/sent-readings';
import { Pictures } from '../pictures/pictures.service';
import { defectPictures, faultPictures, namesIn } from '../pictures/record-pictures';
import { Server } from '../server/call';
import { ServerConnection } from '../server/connection';
import { SharedService } from '../shared/shared.service';
import { log } from '../tools/log';
import { withIds } from '../upload/choices';
import { editedSince } from '../upload/edited';
import { type Left, RecordPost } from '../upload/record-post.service';
import type { IdPair } from '../upload/rekey';
import { measureEntry, ofUnsentChecks } from './measure-records';
import {
  checkFaultEntry,
  defectEntry,
  equipmentEntry,
  faultEntry,
  inGonePlaces,
  inUnsentEvaluations,
  inUnsentPlaces,
  meterEntry,
  type ModuleKind,
  type ModuleRow,
  type ParentPair,
  putAway,
  setKnown,
  ticketEntry,
} from './module-records';

export interface ModuleTask {
  /** The kinds of their pictures that are due afterwards. */
  readonly bilder?: readonly RecordPictures[];
  /** Takes what the server doesn't have afterwards. Without it the upload fails with their names. */
  readonly left?: Left;
}

interface Upload<R extends ModuleRow> extends ModuleTask {
  readonly kind: ModuleKind;
  readonly func?: string;
  /** What the request calls the records. */
  readonly list: string;
  readonly entry: (row: R) => object;
  readonly bilder: readonly RecordPictures[];
  /** The folder kind of the pictures that came with a record from the server. */
  readonly copies?: (row: R) => RecordPictures;
  /** What the progress overlay says, and whether it counts a step. */
  readonly text?: string;
  readonly step?: boolean;
  /** Finds those that go up with something else. */
  readonly later?: Statement;
}

/**
 * Sends faults, tickets, defects, measures, meters and equipment. What the server confirms leaves the
 * device with its field values, and its queued pictures are due. Each upload completes with the ids of those that left and
 * fails with a text for the user; of a `NotConfirmedError` the records in its `pairs` are done.
 */
@Injectable({ providedIn: 'root' })
export class ModuleUpload {
  readonly #connection = inject(ServerConnection);
  readonly #db = inject(DbService);
  readonly #pictures = inject(Pictures);
  readonly #post = inject(RecordPost);
  readonly #server = inject(Server);
  readonly #shared = inject(SharedService);
  readonly #translate = inject(TranslateService);

  stohochladen(ids: readonly number[], task?: ModuleTask): Promise<IdPair[]> {
    return this.#send(ids, {
      kind: 'stoerungen',
      list: 'sto',
      entry: faultEntry,
      bilder: ['stobilder'],
      copies: faultPictures,
      ...task,
    });
  }

  /** Faults of a quick check. */
  qcstohochladen(ids: readonly number[], task?: Pick<ModuleTask, 'left'>): Promise<IdPair[]> {
    return this.#send(ids, {
      kind: 'stoerungen',
      list: 'sto',
      entry: checkFaultEntry,
      bilder: ['qcstobilder'],
      copies: faultPictures,
      ...task,
    });
  }

  tickethochladen(ids: readonly number[], task?: ModuleTask): Promise<IdPair[]> {
    return this.#send(ids, {
      kind: 'ticket',
      list: 'ticket',
      entry: ticketEntry,
      bilder: ['ticketbilder'],
      copies: () => 'ticketbilder',
      ...task,
    });
  }

  /** Meters with their readings. */
  async energiehochladen(ids: readonly number[], task?: ModuleTask): Promise<IdPair[]> {
    await findSentReadings(this.#db, this.#server, ids);
    return this.#send(ids, {
      kind: 'energie',
      func: 'uploadEnergie',
      list: 'eqs',
      entry: meterEntry,
      ...task,
      bilder: [],
    });
  }

  /** Equipment stays on the device while inventories there have to count it. */
  eqhochladen(ids: readonly number[], task?: ModuleTask): Promise<IdPair[]> {
    return this.#send(ids, {
      kind: 'equipment',
      func: 'uploadEq',
      list: 'eqs',
      entry: equipmentEntry,
      bilder: ['eqbilder'],
      ...task,
    });
  }

  /**
   * `parents` is what the server replied to the upload of the evaluations that the defects are of.
   * Without it those of evaluations that the server doesn't know stay.
   */
  async mglhochladen(
    ids: readonly number[],
    { parents, ...task }: ModuleTask & { parents?: readonly ParentPair[]; step?: boolean } = {},
  ): Promise<IdPair[]> {
    if (!ids.length) return [];
    return this.#send(ids, {
      kind: 'mangel',
      list: 'mgl',
      entry: (row: Row<'vrk_mangel'>) => defectEntry(row, parents),
      bilder: ['mglbilder', 'zbmglbilder', 'qcmglbilder'],
      copies: defectPictures,
      later: parents?.length ? undefined : inUnsentEvaluations(ids),
      text: 'GENERAL.ALERTS.upload.defect',
      step: true,
      ...task,
    });
  }

  standardmnhochladen(ids: readonly number[], task?: ModuleTask): Promise<IdPair[]> {
    return this.#mnhochladen(ids, 'stmnbilder', [], task);
  }

  /** Measures of quick checks; `parents` is what the server replied to the upload of those. */
  qcmnhochladen(ids: readonly number[], parents: readonly ParentPair[], task?: ModuleTask) {
    return this.#mnhochladen(ids, 'qcmnbilder', parents, task);
  }

  /** The same for condition assessments. */
  zbmnhochladen(ids: readonly number[], parents: readonly ParentPair[], task?: ModuleTask) {
    return this.#mnhochladen(ids, 'zbmnbilder', parents, task);
  }

  /** The same for service checks with their ratings. */
  qsmnhochladen(ids: readonly number[], parents: readonly ParentPair[], task?: ModuleTask) {
    return this.#mnhochladen(ids, 'mnbilder', parents, task);
  }

  async #mnhochladen(
    ids: readonly number[],
    bilder: RecordPictures,
    parents: readonly ParentPair[],
    task?: ModuleTask,
  ): Promise<IdPair[]> {
    if (!ids.length) return [];
    return this.#send(ids, {
      kind: 'massnahmen',
      func: 'uploadmn',
      list: 'mn',
      entry: (row: Row<'vrk_massnahmen'>) => measureEntry(row, parents),
      later: ofUnsentChecks(ids, parents),
      bilder: [bilder],
      ...task,
    });
  }

  #send<R extends ModuleRow>(ids: readonly number[], upload: Upload<R>): Promise<IdPair[]> {
    return this.#post.inTurn(upload.left, (left) => this.#upload(ids, { ...upload, left }));
  }

  async #upload<R extends ModuleRow>(
    ids: readonly number[],
    upload: Upload<R> & { left: Left },
  ): Promise<IdPair[]> {
    const { kind, func = 'uploadmst', left } = upload;
    await this.#connection.checkConn();
    if (upload.text) this.#shared.textSubject.next(this.#translate.instant(upload.text));

    const all = await this.#db.query(withIds(kind, ids) as unknown as Query<R>);
    const waiting = await this.#waiting(ids, upload);
    const rows = all.rows.filter(({ id }) => !waiting.has(id));
    const { spezliste: spez } = await getSpez(
      this.#db,
      kind,
      rows.map(({ id }) => id),
    );
    if (upload.step) this.#shared.setstep(this.#shared.step++);

    const body = {
      [upload.list]: (await this.#withoutGonePlaces(kind, rows)).map(upload.entry),
      spez,
    };
    for (const row of all.rows) {
      const why = waiting.get(row.id);
      if (why) this.#post.leave(left, kind, [row], `GENERAL.ALERTS.upload.${why}`);
    }
    let done: ReadonlySet<number> = new Set();
    const cargo = { func, body, kind, rows, left };
    const pairs = await this.#post.post(cargo, async (sent) => {
      done = await this.#putAway(upload, rows, spez, sent);
    });
    return pairs.filter(({ altID }) => done.has(altID));
  }

  /** Those that no later try helps before something else is on the server, each with the reason. */
  async #waiting<R extends ModuleRow>(
    ids: readonly number[],
    { kind, later }: Upload<R>,
  ): Promise<ReadonlyMap<number, string>> {
    const found = async (why: string, query: Statement) =>
      (await this.#db.query<{ id: number }>(query)).rows.map(({ id }) => [id, why] as const);
    return new Map([
      ...(later ? await found('evaluationfirst', later) : []),
      ...(await found('placefirst', inUnsentPlaces(kind, ids))),
    ]);
  }

  /** On the server, the id of a place that was deleted here could only be another one's. */
  async #withoutGonePlaces<R extends ModuleRow>(
    kind: ModuleKind,
    rows: readonly R[],
  ): Promise<R[]> {
    const ids = rows.map(({ id }) => id);
    const gone = await this.#db.query<{ id: number; fieldname: string }>(inGonePlaces(kind, ids));
    return rows.map((row) => {
      const fields = gone.rows.filter(({ id }) => id === row.id);
      return { ...row, ...Object.fromEntries(fields.map(({ fieldname }) => [fieldname, 0])) };
    });
  }

  async #putAway<R extends ModuleRow>(
    { kind, bilder, copies }: Upload<R>,
    rows: readonly R[],
    spez: readonly SpezValue[] | undefined,
    pairs: readonly IdPair[],
  ): Promise<ReadonlySet<number>> {
    const done = await this.#db.transaction(async (tx) => {
      const edited = await editedSince(tx, kind, rows, spez);
      const ids = pairs.map(({ altID }) => altID).filter((id) => !edited.has(id));
      await tx.querybatch([...setKnown(kind, bilder, pairs), ...(await putAway(tx, kind, ids))]);
      return new Set(ids);
    });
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
