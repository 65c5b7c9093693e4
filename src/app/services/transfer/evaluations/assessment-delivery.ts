import type { Db } from '../../db/db.service';
import { putRecords, type ReplyList, replyList } from '../../db/reply-list';
import type { Server } from '../../server/call';
import { defectDelivery } from '../defect-delivery';
import type { Delivery, Stored } from '../delivery';
import { unknownElements } from './assessment-elements';
import {
  answerCategories,
  measureDelivery,
  numbersIn,
  type Records,
  recordsOf,
  storeFound,
} from './reply-records';
import { missingHere } from './sent-checks';

/** Assessments with all that belongs to them. A list without entries may be missing. */
type Assessments = {
  readonly [list in 'zb' | 'zbd' | 'zbq' | 'mn' | 'mnspez']?: Records;
} & {
  readonly mangel?: { readonly mangel?: Records; readonly mangel_spez?: Records } | null;
};

const ASSESSMENTS = replyList(
  'zb',
  'vrk_zustandsbewertung',
  'zb_id zb_admin zb_bezeichnung zb_typ zb_datum zb_status cat_first quest_first variante_id template_id jein objekt_id objekt bewertungohnenull maxpoints stufen akt_id elemente noten',
  { online_id: 'zb_id' },
);
const ELEMENTS = replyList(
  'zbd',
  'vrk_zustandsbewertung_detail',
  'zbd_id zb_id objekt_id raum_id anlage_id gebaeude_id zbd_bemerkung',
);
const ANSWERS = replyList(
  'zbq',
  'vrk_zustandsbewertung_questions',
  'zb_id zbd_id objekt_id raum_id anlage_id gebaeude_id quest_id jein punkte bemerkung tech_id hide',
);

/**
 * Asks the server for condition assessments with their answers, measures and defects. Runs in
 * `DownloadRoad.go`.
 */
export async function fetchAssessments(server: Server, ids: readonly number[]): Promise<Delivery> {
  const reply = await server.call<Assessments>(
    'downloadZB',
    {},
    { body: { data1: ids }, lists: ['zb'], mayLack: ['zbd', 'zbq', 'mn', 'mnspez'] },
  );
  return {
    // those that are here stay as they are
    clashes: async () => [],
    store: (tx) => storeAssessments(tx, reply),
  };
}

async function storeAssessments(tx: Db, reply: Assessments): Promise<Stored> {
  const came = numbersIn(reply.zb, 'zb_id');
  const fresh = await missingHere(tx, 'assessment', came);
  const store = (list: ReplyList, records: Records) =>
    putRecords(list, recordsOf(fresh, records, 'zb_id'));
  await tx.querybatch([
    store(ASSESSMENTS, reply.zb),
    store(ELEMENTS, reply.zbd),
    store(ANSWERS, reply.zbq),
    answerCategories('zb', [...fresh]),
  ]);
  await storeFound(tx, measureDelivery(recordsOf(fresh, reply.mn, 'aid'), reply.mnspez));
  const { mangel, mangel_spez } = reply.mangel ?? {};
  const defects = defectDelivery(recordsOf(fresh, mangel, 'zb_id'), mangel_spez);
  const { locks, pictures } = await storeFound(tx, defects);
  const unknown = await unknownElements(tx, [...fresh]);
  return { count: came.length, locks: { ...locks, zb: came }, pictures, unknown };
}
