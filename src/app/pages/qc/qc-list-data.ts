import type { TranslateService } from '@ngx-translate/core';

import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { sentChecks } from '../../services/transfer/evaluations/sent-checks';
import { progressOf } from '../list/rows/progress';
import type { EntryRow } from '../list/rows/rows';
import { qcRow } from './qc-row';

export interface QcListRow extends EntryRow {
  readonly special: boolean;
}

/** The quick checks on the device by name, also those that only their activity opens and sends. */
export async function localChecks(db: Db, translate: TranslateService): Promise<QcListRow[]> {
  const checks = qb
    .selectFrom('vrk_raumbuch_quickcheck as qc')
    // once it has left the device, the check is on its own
    .leftJoin('vrk_aktivitaeten as akt', 'akt.akt_id', 'qc.akt_id')
    .select(['qc.id', 'qc.bezeichnung', 'qc.objekt', 'qc.typ', 'qc.special', 'qc.appqc_id'])
    .select(['qc.ctaf', 'qc.totf', 'qc.totu', 'akt.akt_id', 'akt.akt_name'])
    .orderBy('qc.bezeichnung', (name) => name.collate('nocase'));
  const { rows } = await db.query(checks);
  const sent = await sentChecks(db, 'quickcheck');
  return rows.map(({ id, special, ctaf, totf, totu, appqc_id, akt_id, akt_name, ...check }) => {
    const { title, lines } = qcRow({ ...check, special }, translate);
    const notes = [
      akt_id ? translate.instant('CHECK.LIST.ofactivity', { name: akt_name }) : '',
      sent.has(id) ? translate.instant('CHECK.LIST.sent') : '',
    ];
    return {
      id,
      title,
      lines: [...lines, ...notes.map((text) => ({ text }))],
      progress: progressOf({ ctaf, totf, totu }),
      // what a device has made before can't be deleted any more
      online_id: appqc_id ?? 0,
      closed: !!akt_id || sent.has(id),
      fixed: !!akt_id,
      selected: false,
      special: special === 1,
    };
  });
}
