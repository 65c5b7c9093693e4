import { inject } from '@angular/core';

import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../../services/db/db.service';
import type { ServiceChecks } from '../../../services/transfer/evaluations/packages';
import { storeFound } from '../../../services/transfer/evaluations/reply-records';
import type { Trip } from '../../../services/transfer/upload/freight';
import { serviceCheckDelivery } from './service-check-delivery';
import { ServiceCheckUpload } from './service-check-upload.service';

/** For activities with a service check: it comes with them, and goes up after them. */
export const serviceCheckOfActivity = {
  record: 'servicecheck',
  store: (tx: Db, { pakete }: Entries) =>
    storeFound(tx, serviceCheckDelivery([(pakete ?? {}) as unknown as ServiceChecks])),
  /** Call it in an injection context. */
  send: (ids: readonly number[], trip: Trip, signatureImage: string) =>
    inject(ServiceCheckUpload).send(ids, trip, signatureImage),
} as const;
