import type { Db } from '../../../services/db/db.service';
import { putRecords, type ReplyList } from '../../../services/db/reply-list';
import { ASSESSMENT } from '../../../services/records/evaluations';
import type { Server } from '../../../services/server/call';
import { noteServer } from '../../../services/records/server-notes';
import {
  askForDefects,
  defectDelivery,
  type Defects,
} from '../../../services/transfer/download/defect-delivery';
import type { Delivery, Stored } from '../../../services/transfer/download/delivery';
import type { Take } from '../../../services/transfer/download/taking';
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

/** Assessments with all that belongs to them. A list without entries may be missing. */
type Assessments = {
  readonly [list in 'zb' | 'zbd' | 'zbq' | 'mn' | 'mnspez']?: ReplyRecords;
} & {
  readonly mangel?: { readonly mangel?: ReplyRecords } | null;
};

const ASSESSMENTS = ASSESSMENT.assessments.replyList('zb', { online_id: 'zb_id' });
const ELEMENTS = ASSESSMENT.elements.replyList('zbd');
const ANSWERS = ASSESSMENT.answers.replyList('zbq', ANSWER);

/**
 * Asks the server for condition assessments with their answers, measures and defects. Runs in
 * `DownloadRoad.go`.
 */
export async function fetchAssessments(
  server: Server,
  ids: readonly number[],
  take: Take,
): Promise<Delivery> {
  const reply = await server.call<Assessments>(
    'downloadZB',
    {},
    { body: { data1: ids }, lists: ['zb'], mayLack: ['zbd', 'zbq', 'mn', 'mnspez'] },
  );
  const found = (reply.mangel?.mangel ?? []).map((each) => ({
    id: Number(each['online_id']),
    title: String(each['bezeichnung'] ?? ''),
  }));
  const free = (await take('mgl', found)).map(({ id }) => id);
  // the reply tells only a part of each defect, and their next upload would empty the rest
  const defects = free.length ? await askForDefects(server, free) : { data: [] };
  const came = numbersIn(reply.zb, 'zb_id');
  return {
    clashes: (db) => clashingCopies(db, 'zustandsbewertung', came),
    replacesAll: true,
    async store(tx, stay) {
      const { fresh, asSent, removeFiles } = await makeRoom(tx, 'zustandsbewertung', came, stay);
      const { pictures } = await store(tx, reply, defects, fresh);
      await noteFetched(tx, 'zustandsbewertung', asSent);
      const { zbq, zbd } = reply;
      const ids = new Map([...fresh].map((id) => [id, id]));
      await noteServer(tx, 'zustandsbewertung', { zbq, zbd }, ids);
      const unknown = await unknownInChecks(tx, 'zustandsbewertung', [...fresh]);
      return { count: came.length, pictures, unknown, removeFiles };
    },
  };
}

/** Completes with what there is to do for the defects. */
async function store(
  tx: Db,
  reply: Assessments,
  { data, spez }: Defects,
  fresh: ReadonlySet<number>,
): Promise<Stored> {
  const put = (list: ReplyList, records: ReplyRecords) =>
    putRecords(list, recordsOf(fresh, records, 'zb_id'));
  await tx.querybatch([
    put(ASSESSMENTS, reply.zb),
    put(ELEMENTS, reply.zbd),
    put(ANSWERS, reply.zbq),
    answerCategories('zb', [...fresh]),
  ]);
  await storeFound(tx, measureDelivery(recordsOf(fresh, reply.mn, 'aid'), reply.mnspez));
  await tx.query(restoreBlankAnswers([...fresh]));
  return storeFound(tx, defectDelivery(recordsOf(fresh, data, 'zb_id'), spez));
}
