import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../db/db.service';
import { among, type ManyRows, qb } from '../../db/statements';
import { CHECKS } from '../../evaluation/checks';
import { kindsOf, listed } from '../../pictures/kinds';
import { bildertasksfor } from '../../pictures/queue';
import type { IdPair } from '../../upload/rekey';
import type { RecordIds } from '../../upload/unclear-answers.service';
import { UpdateRun } from '../../upload/update-run.service';
import type { Load, Trip } from '../freight';
import { UploadRoad } from '../upload-road.service';
import { CheckUpload, type CheckWay } from './check-upload.service';
import { foundIds } from './findings';
import { quickCheckRequest } from './quick-check-request';
import { photoOwners } from './sent-checks';

const { lock, bilder, fragenbilder } = CHECKS.quickcheck;

const WAY: CheckWay = {
  record: 'quickcheck',
  func: 'uploadQC',
  request: quickCheckRequest,
  photos,
  measures: (to, ...measures) => to.qcmnhochladen(...measures),
};

/** Sends quick checks with the measures, faults and defects that were found in them. */
@Injectable({ providedIn: 'root' })
export class QuickCheckUpload {
  readonly #checks = inject(CheckUpload);
  readonly #db = inject(DbService);
  readonly #road = inject(UploadRoad);
  readonly #translate = inject(TranslateService);
  readonly #updates = inject(UpdateRun);

  /** The whole upload button. Completes when it is over, however it ended: read the list anew then. */
  async upload(ids: readonly number[]): Promise<void> {
    if (!ids.length) return;
    const question = ids.length === 1 ? 'CHECK.LIST.message1' : 'CHECK.LIST.message2';
    await this.#road.go({
      question: this.#translate.instant(question, { count: ids.length }),
      text: 'GENERAL.ALERTS.upload.checks',
      lock,
      sends: () => this.#sends(ids),
      load: () => this.#load(ids),
    });
  }

  /** After the upload of their activities, which has sent all places. */
  async send(ids: readonly number[], trip: Trip): Promise<void> {
    const done = await this.#checks.send(WAY, ids, trip).catch((error): IdPair[] => {
      trip.failed(error);
      return [];
    });
    // no upload of activities takes these along any more
    const here = qb
      .selectFrom('vrk_raumbuch_quickcheck')
      .select('id')
      .where('id', 'in', among(ids));
    if ((await this.#db.query(here)).rows.length)
      trip.failed(new Error(this.#translate.instant('CHECK.LIST.stays')));
    await trip.release(
      lock,
      done.map(({ neuID }) => neuID),
    );
  }

  /** What goes up with these checks. */
  async #sends(ids: readonly number[]): Promise<RecordIds> {
    return { quickcheck: ids, ...(await foundIds(this.#db, 'quickcheck', ids)) };
  }

  /** The queue ids of all their photos. */
  async #pictures(ids: readonly number[]): Promise<number[]> {
    const owners = await photoOwners(this.#db, 'quickcheck', ids);
    return bildertasksfor(this.#db, bilder, 'objekt_id', owners);
  }

  async #load(ids: readonly number[]): Promise<Load> {
    const pictures = await this.#pictures(ids);
    return {
      pictures,
      tasks: ids.length + pictures.length,
      records: async (trip) => {
        // the answers name elements by the server's ids
        await this.#updates.DBUpdaten(trip);
        const done = await this.#checks.send(WAY, ids, trip);
        return { count: done.length, free: done.map(({ neuID }) => neuID) };
      },
    };
  }
}

/** A question's photo names the check twice. */
function photos(pairs: readonly IdPair[]): ManyRows {
  const ofQuestion = `tp IN (${listed(fragenbilder)})`;
  return {
    sql: `UPDATE bilder_protokoll SET objekt_id = ?1,
        onlineid = iif(${ofQuestion}, ?1, onlineid), tosend = iif(${ofQuestion}, 1, tosend)
      WHERE objekt_id = ?2 AND tp IN (${listed(kindsOf(bilder))})`,
    rows: pairs.map(({ altID, neuID }) => [neuID, altID]),
  };
}
