import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import {
  type Signed,
  UploadSignature,
} from '../../../components/unterschrift/upload-signature.service';
import { DbService } from '../../../services/db/db.service';
import { escapeText } from '../../../services/formats/text';
import { log } from '../../../services/log';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { Server } from '../../../services/server/call';
import { entered } from '../../../services/transfer/evaluations/as-fetched';
import { CheckFreight } from '../../../services/transfer/evaluations/check-freight.service';
import type { CheckWay } from '../../../services/transfer/evaluations/check-upload.service';
import { unsentChecks } from '../../../services/transfer/evaluations/sent-checks';
import type { Trip } from '../../../services/transfer/upload/freight';
import { UploadRoad } from '../../../services/transfer/upload/upload-road.service';
import { measuresOfParts, photosOfParts } from './service-check-parts';
import { serviceCheckRequest } from './service-check-request';

/** One signature is for all checks that go up together; it can be empty. */
const way = (signatureImage: string): CheckWay => ({
  record: 'servicecheck',
  func: 'uploadqs',
  typ: 'qs',
  request: (db, ids) => serviceCheckRequest(db, ids, signatureImage),
  photos: photosOfParts,
  follow: measuresOfParts,
});

/** Sends service checks with the measures and defects that were found in them, and asks for the report. */
@Injectable({ providedIn: 'root' })
export class ServiceCheckUpload {
  readonly #db = inject(DbService);
  readonly #freight = inject(CheckFreight);
  readonly #overlays = inject(OverlaysService);
  readonly #road = inject(UploadRoad);
  readonly #server = inject(Server);
  readonly #signature = inject(UploadSignature);
  readonly #translate = inject(TranslateService);

  /**
   * The whole upload button. `incomplete`: some part of these checks isn't green. Completes when it is
   * over, however it ended: read the list anew then.
   */
  async upload(ids: readonly number[], incomplete: boolean): Promise<void> {
    if (!ids.length || this.#road.busy()) return;
    if (!(await this.#overlays.confirm(this.#question(ids.length, incomplete)))) return;
    const signatureImage = await this.#sign(ids);
    if (signatureImage === undefined) return;
    const freight = this.#freight.of(way(signatureImage), ids, 'GENERAL.ALERTS.upload.qs');
    const well = await this.#road.go(freight);
    await this.#signature.keep(signatureImage, this.#signed(ids));
    // the list needn't wait for the report
    if (well) void this.#qsberichtgenerieren();
  }

  /** After pictures that an earlier upload had left behind have gone up alone. */
  pictures(): Promise<void> {
    return this.#qsberichtgenerieren();
  }

  /** After the upload of their activities, with the signature for these. */
  send(ids: readonly number[], trip: Trip, signatureImage: string): Promise<void> {
    return this.#freight.ofActivities(way(signatureImage), ids, trip, 'QS.LIST.stays');
  }

  #question(count: number, incomplete: boolean): string {
    if (incomplete) return this.#translate.instant('QS.LIST.message6');
    return this.#translate.instant(count === 1 ? 'QS.LIST.message1' : 'QS.LIST.message2', {
      count,
    });
  }

  /** What the server has already went up with its signature. */
  async #sign(ids: readonly number[]): Promise<string | undefined> {
    const signed = this.#signed(ids);
    if (!(await signed.ids()).length) return '';
    return this.#signature.ask('qsunterschrieffverpflichten', signed);
  }

  #signed(ids: readonly number[]): Signed {
    return {
      kind: 'servicecheck',
      ids: () => unsentChecks(this.#db, 'servicecheck', ids),
      contents: async (unsent) => [...(await entered(this.#db, 'servicecheck', unsent))],
    };
  }

  /** The server decides which checks its report is about, and mails it. */
  async #qsberichtgenerieren(): Promise<void> {
    try {
      await this.#server.call('generateQSAuswEmail', {}, { accepts: 'anything' });
    } catch (error) {
      log('generateQSAuswEmail', error);
      const reason = escapeText(error);
      await this.#overlays.presentAlert(this.#translate.instant('QS.LIST.noreport', { reason }));
    }
  }
}
