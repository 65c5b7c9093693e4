import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../../services/db/db.service';
import type { CheckRecord } from '../../../services/evaluation/checks/checks';
import type { Stored } from '../../../services/transfer/download/delivery';
import type { Trip } from '../../../services/transfer/upload/freight';
import { quickCheckOfActivity } from '../../qc/transfer/quick-check-of-activity';
import { serviceCheckOfActivity } from '../../qs/transfer/service-check-of-activity';

/** What an activity with a check brings along, and what goes up after it. */
interface CheckTransfer {
  readonly record: Exclude<CheckRecord, 'zustandsbewertung'>;
  /** Stores the check that came with the activity, in the transaction of the download. */
  store(tx: Db, activity: Entries): Promise<Stored>;
  /** Sends the checks once their activities are gone. Runs in an injection context. */
  send(ids: readonly number[], trip: Trip, signatureImage: string): Promise<unknown>;
}

/** By the kind that activities name. */
export const CHECK_TRANSFERS: { readonly [kind in 'qs' | 'qc']: CheckTransfer } = {
  qc: quickCheckOfActivity,
  qs: serviceCheckOfActivity,
};
