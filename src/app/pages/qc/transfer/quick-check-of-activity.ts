import { inject } from '@angular/core';

import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../../services/db/db.service';
import { storeFound } from '../../../services/transfer/evaluations/reply-records';
import type { Trip } from '../../../services/transfer/upload/freight';
import { quickCheckDelivery, type QuickChecks } from './quick-check-delivery';
import { QuickCheckUpload } from './quick-check-upload.service';

/** For activities with a quick check: it comes with them, and goes up after them. */
export const quickCheckOfActivity = {
  record: 'quickcheck',
  store: (tx: Db, { qcdata }: Entries) =>
    storeFound(tx, quickCheckDelivery((qcdata ?? {}) as unknown as QuickChecks)),
  /** Call it in an injection context. */
  send: (ids: readonly number[], trip: Trip) => inject(QuickCheckUpload).send(ids, trip),
} as const;
