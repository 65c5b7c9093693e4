import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { Statement } from '../../../services/db/statements';
import { CHECKS } from '../../../services/evaluation/checks/checks';
import { kindsOf, sqlList } from '../../../services/pictures/kinds';
import { CheckFreight } from '../../../services/transfer/evaluations/check-freight.service';
import type { CheckWay } from '../../../services/transfer/evaluations/check-upload.service';
import type { Trip } from '../../../services/transfer/upload/freight';
import type { IdPair } from '../../../services/transfer/upload/id-pairs';
import { UploadRoad } from '../../../services/transfer/upload/upload-road.service';
import { quickCheckRequest } from './quick-check-request';

const { bilder, fragenbilder } = CHECKS.quickcheck;

const WAY: CheckWay = {
  record: 'quickcheck',
  func: 'uploadQC',
  request: quickCheckRequest,
  photos,
};

/** Sends quick checks with the measures, faults and defects that were found in them. */
@Injectable({ providedIn: 'root' })
export class QuickCheckUpload {
  readonly #freight = inject(CheckFreight);
  readonly #road = inject(UploadRoad);
  readonly #translate = inject(TranslateService);

  /** The whole upload button. Completes when it is over, however it ended: read the list anew then. */
  async upload(ids: readonly number[]): Promise<void> {
    if (!ids.length) return;
    const key = ids.length === 1 ? 'CHECK.LIST.message1' : 'CHECK.LIST.message2';
    await this.#road.go({
      ...this.#freight.of(WAY, ids, 'GENERAL.ALERTS.upload.checks'),
      question: this.#translate.instant(key, { count: ids.length }),
    });
  }

  send(ids: readonly number[], trip: Trip): Promise<void> {
    return this.#freight.ofActivities(WAY, ids, trip, 'CHECK.LIST.stays');
  }
}

/** A question's photo names the check twice. All at once: one's new id can be the old one of another. */
function photos(pairs: readonly IdPair[]): Statement {
  const ofQuestion = `tp IN (${sqlList(fragenbilder)})`;
  return {
    sql: `UPDATE bilder_protokoll SET objekt_id = neu,
        onlineid = iif(${ofQuestion}, neu, onlineid), tosend = iif(${ofQuestion}, 1, tosend)
      FROM (SELECT value ->> 'altID' AS alt, value ->> 'neuID' AS neu FROM json_each(?))
      WHERE objekt_id = alt AND tp IN (${sqlList(kindsOf(bilder))})`,
    parameters: [JSON.stringify(pairs)],
  };
}
