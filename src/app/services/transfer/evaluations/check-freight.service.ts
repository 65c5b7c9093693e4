import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../db/db.service';
import { CHECKS } from '../../evaluation/checks/checks';
import { UpdateRun } from '../../places/sync/update-run.service';
import type { Freight, Load, Trip } from '../upload/freight';
import type { IdPair } from '../upload/id-pairs';
import { checkPictures } from './check-pictures';
import { CheckUpload, type CheckWay } from './check-upload.service';
import { sentPairs } from './sent-checks';
import { foundIds } from './unchanged-findings';
import { UnwantedChecks } from './unwanted-checks.service';

/** The two ways up for evaluations: from the list with their kind, and along with their activities. */
@Injectable({ providedIn: 'root' })
export class CheckFreight {
  readonly #checks = inject(CheckUpload);
  readonly #db = inject(DbService);
  readonly #translate = inject(TranslateService);
  readonly #unwanted = inject(UnwantedChecks);
  readonly #updates = inject(UpdateRun);

  /** All but the question. `text` is the key of what the progress overlay says at first. */
  of(way: CheckWay, ids: readonly number[], text: string): Freight {
    const { record } = way;
    return {
      text,
      lock: CHECKS[record].lock,
      sends: async () => ({
        ...(await this.#updates.sends()),
        ...(await foundIds(this.#db, record, ids)),
        [record]: ids,
      }),
      placesAlong: true,
      load: () => this.#load(way, ids),
      // an assessment has brought defects along, which must not go up from their own list
      ...(record !== 'zustandsbewertung' && {
        unwanted: (results) => this.#unwanted.of(record, ids, results),
      }),
    };
  }

  async #load(way: CheckWay, ids: readonly number[]): Promise<Load> {
    const pictures = await checkPictures(this.#db, way.record, ids);
    return {
      pictures,
      tasks: ids.length + pictures.length,
      records: async (trip) => {
        // the answers name elements by the server's ids
        await this.#updates.DBUpdaten(trip.results);
        const done = await this.#checks.send(way, ids, trip);
        return { count: done.length, free: done.map(({ neuID }) => neuID) };
      },
    };
  }

  /**
   * After the upload of their activities, which has sent all places. `stays` is the key of a text that
   * says where the rest of a check goes up that the server has: its activity is gone then.
   */
  async ofActivities(
    way: CheckWay,
    ids: readonly number[],
    trip: Trip,
    stays: string,
  ): Promise<void> {
    const done = await this.#checks.send(way, ids, trip).catch((error): IdPair[] => {
      trip.results.failed(error);
      return [];
    });
    if ((await sentPairs(this.#db, way.record, ids)).length)
      trip.results.failed(new Error(this.#translate.instant(stays)));
    await trip.release(
      CHECKS[way.record].lock,
      done.map(({ neuID }) => neuID),
    );
  }
}
