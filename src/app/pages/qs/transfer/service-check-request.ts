import type { Db } from '../../../services/db/db.service';
import { PLANT_RATING, ROOM_RATING, SERVICE_CHECK } from '../../../services/records/evaluations';
import { requestRows } from '../../../services/transfer/evaluations/request-rows';
import { gone } from '../../../services/transfer/upload/unsent-places';

/** Service checks as the server wants them, with all that was entered, and the signature for them. */
export async function serviceCheckRequest(
  db: Db,
  ids: readonly number[],
  signatureImage: string,
): Promise<object> {
  const rows = requestRows(db, ids);
  const entered = "(punkte >= 0 OR jein <> '' OR bemerkung <> '')";
  const marked = `(nichtrelevant = 1 OR ${entered})`;
  const aq = await rows('vrk_audit_questions', 'auditid', marked);
  const aqfk = await rows('vrk_audit_questionsfk', 'auditid', entered);
  const aqd = await rows('vrk_audit_questions_dup', 'aid', marked);
  const aqk = await rows('vrk_audit_questions_dup_cat', 'aid');
  // the server could take the id of a place that was deleted here for another one's
  const inRooms = await rows('vrk_reinigung_questions', 'aid', `NOT ${gone('raeume', 'raum_id')}`);
  const rooms = await rows('vrk_raum_reinigung', 'aid');
  const onPlant = await rows(
    'vrk_betrieb_questions',
    'aid',
    `NOT ${gone('anlagen', 'anlage_id')} AND NOT ${gone('teile', 'teil_id')}`,
  );
  const plant = await rows('vrk_anlagen_teile_betrieb', 'aid');
  const ofComponents = onPlant.filter(({ teil_id }) => teil_id);
  const ofInstallations = onPlant.filter(({ teil_id }) => !teil_id);
  return {
    au: (await rows('vrk_audits', 'id')).map(SERVICE_CHECK.checks.entry),
    aq: aq.map(rated).map(SERVICE_CHECK.answers.entry),
    aqfk: aqfk.map(SERVICE_CHECK.ofQuestionnaire.entry),
    aqd: aqd.map(rated).map(SERVICE_CHECK.ofDuplicates.entry),
    aqk: aqk.map(SERVICE_CHECK.duplicates.entry),
    bbq: withRemarks(
      [...ofComponents, ...ofInstallations],
      PLANT_RATING.answers,
      plant.map((each) => [each, each.bb_bemerkung]),
    ),
    rbq: withRemarks(
      inRooms,
      ROOM_RATING.answers,
      rooms.map((each) => [each, each.bemerkung]),
    ),
    signatureImage,
  };
}

/** What isn't relevant has no rating. */
function rated<R extends { readonly nichtrelevant: number; readonly punkte: number }>(row: R): R {
  return row.nichtrelevant === 1 ? { ...row, punkte: -1 } : row;
}

/** Each answer brings the main remark of its element along. */
function withRemarks<R extends Place>(
  answers: readonly R[],
  { entry }: { entry: (row: R) => Record<string, unknown> },
  remarks: readonly (readonly [Place, string | null])[],
): object[] {
  const remarkOf = new Map(remarks.map(([element, remark]) => [placeOf(element), remark]));
  return answers.map((row) => {
    const { aid, ...answer } = entry(row);
    return { aid, bemerkung1: remarkOf.get(placeOf(row)) ?? '', ...answer };
  });
}

interface Place {
  readonly bewertung_id: number | null;
  readonly raum_id?: number;
  readonly anlage_id?: number;
  readonly teil_id?: number;
}

const placeOf = ({ bewertung_id, raum_id, anlage_id, teil_id }: Place) =>
  [bewertung_id, raum_id, anlage_id, teil_id].join();
