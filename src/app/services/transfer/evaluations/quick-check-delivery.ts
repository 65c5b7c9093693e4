import type { Db } from '../../db/db.service';
import { putRecords, type ReplyList, replyList } from '../../db/reply-list';
import type { Server } from '../../server/call';
import type { Delivery } from '../delivery';
import { noteFetched } from './as-fetched';
import { restoreBlankAnswers } from './blank-answers';
import { clashingCopies, makeRoom } from './copies';
import {
  ANSWER,
  answerCategories,
  measureDelivery,
  numbersIn,
  type Records,
  recordsOf,
  storeFound,
} from './reply-records';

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
  'quickcheck_id quickcheckd_id objekt_id raum_id anlage_id quest_id bemerkung change hide tech_id',
  { online_id: 'id', ...ANSWER },
);

/** Asks the server for quick checks with their answers and measures. Runs in `DownloadRoad.go`. */
export async function fetchQuickChecks(server: Server, ids: readonly number[]): Promise<Delivery> {
  const reply = await server.call<QuickChecks>(
    'downloadQC',
    {},
    { body: { data1: ids }, mayLack: ['qc', 'detail', 'fragen', 'mn', 'mnspez'] },
  );
  return quickCheckDelivery(reply);
}

export function quickCheckDelivery(reply: QuickChecks): Delivery {
  const came = numbersIn(reply.qc, 'id');
  return {
    clashes: (db) => clashingCopies(db, 'quickcheck', came),
    replacesAll: true,
    async store(tx, stay) {
      const { fresh, asSent, removeFiles } = await makeRoom(tx, 'quickcheck', came, stay);
      await store(tx, reply, fresh);
      await noteFetched(tx, 'quickcheck', asSent);
      return { count: came.length, pictures: [], removeFiles };
    },
  };
}

async function store(tx: Db, reply: QuickChecks, fresh: ReadonlySet<number>): Promise<void> {
  const put = (list: ReplyList, records: Records, check: string) =>
    putRecords(list, recordsOf(fresh, records, check));
  await tx.querybatch([
    put(CHECKS, reply.qc, 'id'),
    put(ELEMENTS, reply.detail, 'quickcheck_id'),
    put(ANSWERS, reply.fragen, 'quickcheck_id'),
    answerCategories('qc', [...fresh]),
  ]);
  await storeFound(tx, measureDelivery(recordsOf(fresh, reply.mn, 'aid'), reply.mnspez));
  await restoreBlankAnswers(tx, [...fresh]);
}
