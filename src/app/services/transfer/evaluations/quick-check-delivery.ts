import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../db/db.service';
import { putRecords, type ReplyList, replyList } from '../../db/reply-list';
import type { Server } from '../../server/call';
import type { Delivery, Stored } from '../delivery';
import { recordDelivery } from '../record-delivery';
import { serverIds } from './sent-checks';

/** Quick checks with all that belongs to them. A list without entries may be missing. */
export type QuickChecks = {
  readonly [list in 'qc' | 'detail' | 'fragen' | 'mn' | 'mnspez']?: readonly Entries[] | null;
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
const nobody = { empty: 0 };
const MEASURES = replyList(
  'mn',
  'vrk_massnahmen',
  'id online_id aid prio auftraggeber beauftragter done_by done_by_datum stufe stufe_dup mn_art ultimatum done erstellt ts kommentar beschreibung teil_id anlage_id kosten ref nkt1 nkt2 erledigt erledigt2 bearbeiter3 raum_id objekt_id quest_id bewertung_id adress_id gebaeude_id infoan',
  { beauftragter2: nobody, beauftragter3: nobody, beauftragter4: nobody },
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
  const came = numbers(reply.qc, 'id');
  const stay = await serverIds(tx, 'quickcheck');
  const fresh = new Set(came.filter((id) => !stay.has(id)));
  const store = (list: ReplyList, records: QuickChecks['qc'], check: string) =>
    putRecords(list, of(fresh, records, check));
  await tx.querybatch([
    store(CHECKS, reply.qc, 'id'),
    store(ELEMENTS, reply.detail, 'quickcheck_id'),
    store(ANSWERS, reply.fragen, 'quickcheck_id'),
    categories([...fresh]),
  ]);
  const measures = recordDelivery({
    kind: 'massnahmen',
    columns: MEASURES,
    records: of(fresh, reply.mn, 'aid').map((mn) => ({ ...mn, online_id: mn['id'] })),
    values: reply.mnspez,
  });
  await measures.store(tx, new Set());
  return { count: came.length, locks: { qc: came }, pictures: [] };
}

/** No upload tells the server in which category a question was asked. */
function categories(checks: readonly number[]) {
  return {
    sql: `UPDATE vrk_raumbuch_questions SET tech_id = ref
      FROM vrk_questions Q WHERE Q.id = quest_id
        AND quickcheck_id IN (SELECT value FROM json_each(?))`,
    parameters: [JSON.stringify(checks)],
  };
}

/** The records that belong to one of the checks. */
function of(
  checks: ReadonlySet<number>,
  records: QuickChecks['qc'],
  check: string,
): readonly Entries[] {
  return (records ?? []).filter((each) => checks.has(Number(each[check])));
}

function numbers(records: QuickChecks['qc'], entry: string): number[] {
  return [...new Set((records ?? []).map((each) => Number(each[entry])))];
}
