import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { type Db, DbService } from '../../../services/db/db.service';
import { among, qb, type Statement } from '../../../services/db/statements';
import { inRequests } from '../../../services/elements/spez';
import { CHECKS } from '../../../services/evaluation/checks/checks';
import { kindsOf, sqlList as kinds } from '../../../services/pictures/kinds';
import { OverlaysService } from '../../../services/screen/overlays.service';
import {
  addMissingHeaders,
  assessedInstallations,
} from '../../../services/transfer/evaluations/assessment-elements';
import { zbbildertasks } from '../../../services/transfer/evaluations/assessment-pictures';
import { CheckFreight } from '../../../services/transfer/evaluations/check-freight.service';
import type { CheckWay } from '../../../services/transfer/evaluations/check-upload.service';
import { photoOwners } from '../../../services/transfer/evaluations/sent-checks';
import type { IdPair } from '../../../services/transfer/upload/id-pairs';
import { listed } from '../../../services/transfer/upload/record-names';
import { UploadRoad } from '../../../services/transfer/upload/upload-road.service';
import { assessmentRequest } from './assessment-request';

const WAY: CheckWay = {
  record: 'zustandsbewertung',
  func: 'uploadZB',
  async prepare(db, ids) {
    await addMissingHeaders(db, ids);
    // the server knows installations now that were new when the upload began
    await pictures(db, ids);
  },
  request: assessmentRequest,
  parts: (db, ids) => inRequests(db, 'zustandsbewertung', ids),
  photos,
};

/** Sends condition assessments with the measures and defects that were found in them. */
@Injectable({ providedIn: 'root' })
export class AssessmentUpload {
  readonly #db = inject(DbService);
  readonly #freight = inject(CheckFreight);
  readonly #overlays = inject(OverlaysService);
  readonly #road = inject(UploadRoad);
  readonly #translate = inject(TranslateService);

  /** The whole upload button. Completes when it is over, however it ended: read the list anew then. */
  async upload(ids: readonly number[]): Promise<void> {
    if (!ids.length) return;
    const held = await this.#inCollection(ids);
    if (held.length) {
      const text = this.#translate.instant('ZB.LIST.message5');
      return this.#overlays.presentAlert(`${text}<br><br>${listed(held)}`);
    }
    const freight = this.#freight.of(WAY, ids, 'GENERAL.ALERTS.upload.zb');
    const key = ids.length === 1 ? 'ZB.LIST.message1' : 'ZB.LIST.message2';
    await this.#road.go({
      ...freight,
      question: this.#translate.instant(key, { count: ids.length }),
      load: async () => {
        const all = await pictures(this.#db, ids);
        return { ...(await freight.load()), pictures: all, tasks: ids.length + all.length };
      },
    });
  }

  /** The names of those whose object is out for data collection: it has to go up as a whole before. */
  async #inCollection(ids: readonly number[]): Promise<string[]> {
    const { rows } = await this.#db.query(
      qb
        .selectFrom('vrk_zustandsbewertung as zb')
        .innerJoin('vrk_objekte as objekt', 'objekt.id', 'zb.objekt_id')
        .select('zb.zb_bezeichnung')
        .where('objekt.in_bearbeitung', '=', 1)
        .where('zb.zb_id', 'in', among(ids))
        .orderBy('zb.zb_bezeichnung'),
    );
    return rows.map(({ zb_bezeichnung }) => zb_bezeichnung ?? '');
  }
}

/** The queue ids of all their photos. Those of their installations are due from now on. */
async function pictures(db: Db, ids: readonly number[]): Promise<number[]> {
  const owners = await photoOwners(db, 'zustandsbewertung', ids);
  return zbbildertasks(db, owners, await assessedInstallations(db, ids));
}

/** All at once: the new id of one can be the old one of another. */
function photos(pairs: readonly IdPair[]): Statement {
  return {
    sql: `UPDATE bilder_protokoll SET objekt_id = neu
      FROM (SELECT value ->> 'altID' AS alt, value ->> 'neuID' AS neu FROM json_each(?))
      WHERE objekt_id = alt AND tp IN (${kinds(kindsOf(CHECKS.zustandsbewertung.bilder))})`,
    parameters: [JSON.stringify(pairs)],
  };
}
