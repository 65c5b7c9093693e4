import type { Db } from '../../db/db.service';
import { putRecords, type ReplyList, replyList } from '../../db/reply-list';
import type { Server } from '../../server/call';
import type { Delivery, Stored } from '../delivery';
import {
  answerCategories,
  measureDelivery,
  numbersIn,
  type Records,
  recordsOf,
  storeFound,
} from './reply-records';
import { missingHere } from './sent-checks';

/** Quick checks with all that belongs to them. A list without entries may be missing. */
export type QuickChecks = {
  readonly [list in 'qc' | 'detail' | 'fragen' | 'mn' | 'mnspez']?: Records;
};

const CHECKS = replyList(
  'qc',
  'vrk_raumbuch_quickcheck',
  'id objekt_id bezeichnung datum offline offline_time offline_user hide cat_first quest_first variant user_id ios template_id active ergebnis status checkbeendigung typ special appqc_id objekt bewertungohnenull online_id maxpoints stufen akt_id begleiter elemente gebaeude vertragshalter maxanzahl qs annahmezahl fehler',
);
const ELEMENTS = replyList(
  'detail',
  'vrk_raumbuch_quickcheck_detail',
  'id quickcheck_id objekt_id raum_id anlage_id gebaeude_id begehungsdatum bemerkung quest_hide cat_last quest_last ergebnis',
  { online_id: 'id' },
);
const ANSWERS = replyList(
  'fragen',
  'vrk_raumbuch_questions',
  'quickcheck_id quickcheckd_id objekt_id raum_id anlage_id quest_id jein punkte bemerkung change hide tech_id',
  { online_id: 'id' },
);

/** Asks the server for quick checks with their answers and measures. Runs in `DownloadRoad.go`. */
export async function fetchQuickChecks(server: Server, ids: readonly number[]): Promise<Delivery> {
  const reply = await server.call<QuickChecks>(
    'downloadQC',
    {},
    { body: { data1: ids }, mayLack: ['qc', 'detail', 'fragen', 'mn', 'mnspez'] },
  );
  return {
    // those that are here stay as they are
    clashes: async () => [],
    store: (tx) => storeQuickChecks(tx, reply),
  };
}

/**
 * Stores checks that aren't on the device yet. In them somebody may have answered, so those that are
 * keep all that they have here.
 */
export async function storeQuickChecks(tx: Db, reply: QuickChecks): Promise<Stored> {
  const came = numbersIn(reply.qc, 'id');
  const fresh = await missingHere(tx, 'quickcheck', came);
  const store = (list: ReplyList, records: Records, check: string) =>
    putRecords(list, recordsOf(fresh, records, check));
  await tx.querybatch([
    store(CHECKS, reply.qc, 'id'),
    store(ELEMENTS, reply.detail, 'quickcheck_id'),
    store(ANSWERS, reply.fragen, 'quickcheck_id'),
    answerCategories('qc', [...fresh]),
  ]);
  await storeFound(tx, measureDelivery(recordsOf(fresh, reply.mn, 'aid'), reply.mnspez));
  return { count: came.length, locks: { qc: came }, pictures: [] };
}
