import type { TranslateService } from '@ngx-translate/core';

import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { sentChecks } from '../../services/transfer/evaluations/sent-checks';
import { progressOf } from '../list/rows/progress';
import type { EntryRow } from '../list/rows/rows';
import { zbRow } from './zb-row';

/** The assessments on the device by name, also those of activities: these neither open nor send them. */
export async function localAssessments(db: Db, translate: TranslateService): Promise<EntryRow[]> {
  const assessments = qb
    .selectFrom('vrk_zustandsbewertung')
    .select(['zb_id as id', 'zb_bezeichnung', 'objekt', 'zb_typ', 'online_id'])
    .select(['ctaf', 'totf', 'totu'])
    .orderBy('zb_bezeichnung', (name) => name.collate('nocase'));
  const { rows } = await db.query(assessments);
  const sent = await sentChecks(db, 'zustandsbewertung');
  return rows.map(({ id, online_id, ctaf, totf, totu, ...assessment }) => {
    const { title, lines } = zbRow(assessment, translate);
    const closed = sent.has(id);
    return {
      id,
      title,
      lines: closed ? [...lines, { text: translate.instant('CHECK.LIST.sent') }] : lines,
      progress: progressOf({ ctaf, totf, totu }),
      online_id,
      closed,
      selected: false,
    };
  });
}
