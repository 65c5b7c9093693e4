import type { Entries } from '../../platform/sqlite/records';
import type { Db } from '../../services/db/db.service';
import type { CheckRecord } from '../../services/evaluation/checks';
import { quickCheckOfActivity } from '../../services/transfer/evaluations/quick-check-of-activity';
import { serviceCheckOfActivity } from '../../services/transfer/evaluations/service-check-of-activity';
import type { Trip } from '../../services/transfer/freight';

/** What an activity with a check brings along, and what goes up after it. */
interface CheckTransfer {
  readonly record: Exclude<CheckRecord, 'assessment'>;
  /** Stores the check that came with the activity, in the transaction of the download. */
  store(tx: Db, activity: Entries): Promise<unknown>;
  /** Sends the checks once their activities are gone. Runs in an injection context. */
  send(ids: readonly number[], trip: Trip, signatureImage: string): Promise<unknown>;
}

/** By the kind that activities name. */
export const CHECKS: { readonly [kind in 'qs' | 'qc']: CheckTransfer } = {
  qc: quickCheckOfActivity,
  qs: serviceCheckOfActivity,
};
