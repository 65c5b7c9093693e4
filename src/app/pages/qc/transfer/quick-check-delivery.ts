/*
 * Fetches quick checks and turns the reply into a delivery that can test for clashes and then
 * store itself. `fetchQuickChecks` asks the server and `quickCheckDelivery` wraps the reply;
 * activities that bring a quick check call the latter directly. Storing first makes room, then
 * fills the tables with the checks that are fresh, and last notes what came.
 */
import type { Db } from '../../../services/db/db.service';
import { putRecords, type ReplyList } from '../../../services/db/reply-list';
import { QUICK_CHECK } from '../../../services/records/evaluations';
import type { Server } from '../../../services/server/call';
import { noteServer } from '../../../services/records/server-notes';
import type { Delivery } from '../../../services/transfer/download/delivery';
import { noteFetched } from '../../../services/transfer/evaluations/as-fetched';
import { clashingCopies, makeRoom } from '../../../services/transfer/evaluations/copies';
import {
  ANSWER,
  answerCategories,
  measureDelivery,
  numbersIn,
  recordsOf,
  type ReplyRecords,
  storeFound,
} from '../../../services/transfer/evaluations/reply-records';
import { unknownInChecks } from '../../../services/transfer/evaluations/unknown';
import { restoreBlankAnswers } from './blank-answers';

/** Quick checks with all that belongs to them. A list without entries may be missing. */
export type QuickChecks = {
  readonly [list in 'qc' | 'detail' | 'fragen' | 'mn' | 'mnspez']?: ReplyRecords;
};

const CHECK_LIST = QUICK_CHECK.checks.replyList('qc');
const ELEMENTS = QUICK_CHECK.elements.replyList('detail', { online_id: 'id' });
/**
 * The server's id goes to `online_id`, which tells answers that came from blank ones made here.
 */
const ANSWERS = QUICK_CHECK.answers.replyList('fragen', { online_id: 'id', ...ANSWER });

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
      // Has to come first: `fresh` decides which checks are written at all, and every later step
      // works on it.
      const { fresh, asSent, removeFiles } = await makeRoom(tx, 'quickcheck', came, stay);
      await store(tx, reply, fresh);
      await noteFetched(tx, 'quickcheck', asSent);
      // Checks keep the server's id, so each id is paired with itself.
      await noteServer(tx, 'quickcheck', reply, new Map([...fresh].map((id) => [id, id])));
      const unknown = await unknownInChecks(tx, 'quickcheck', [...fresh]);
      return { count: came.length, pictures: [], removeFiles, unknown };
    },
  };
}

async function store(tx: Db, reply: QuickChecks, fresh: ReadonlySet<number>): Promise<void> {
  // `check` names the field that holds the check's id: `id` in the checks themselves,
  // `quickcheck_id` in their parts. Records of checks that aren't fresh are left out by it.
  const put = (list: ReplyList, records: ReplyRecords, check: string) =>
    putRecords(list, recordsOf(fresh, records, check));
  await tx.querybatch([
    put(CHECK_LIST, reply.qc, 'id'),
    put(ELEMENTS, reply.detail, 'quickcheck_id'),
    put(ANSWERS, reply.fragen, 'quickcheck_id'),
    answerCategories('qc', [...fresh]),
  ]);
  await storeFound(tx, measureDelivery(recordsOf(fresh, reply.mn, 'aid'), reply.mnspez));
  // Last, because it reads the elements, answers and measures that were stored just before.
  await restoreBlankAnswers(tx, [...fresh]);
}
