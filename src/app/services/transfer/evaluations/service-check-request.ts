import type { Db } from '../../db/db.service';
import type { Row } from '../../db/schema';
import { picked } from '../module-records';
import { gone } from '../unsent-places';
import { requestRows } from './request-rows';

const check = picked(
  'vrk_audits',
  'id cat_last quest_last cat_lastfk quest_lastfk quest_first quest_hide dupname jein pakete_id admin name begleiter objekt_id variant variantfk akt_id auditart vertragspartner bm_typ bm_user bm_festgelegt bm_gab bm_gbis bm_hoehe erstellt online_id rb bb atemp done',
);
const answer = picked('vrk_audit_questions', 'auditid questid jein punkte bemerkung nichtrelevant');
const ofQuestionnaire = picked('vrk_audit_questionsfk', 'auditid questid jein punkte bemerkung');
const ofDuplicate = picked(
  'vrk_audit_questions_dup',
  'aid qid jein punkte bemerkung komponente nichtrelevant',
);
const duplicate = picked('vrk_audit_questions_dup_cat', 'id name aid ref quest_last app');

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
    au: (await rows('vrk_audits', 'id')).map(check),
    aq: aq.map(rated).map(answer),
    aqfk: aqfk.map(ofQuestionnaire),
    aqd: aqd.map(rated).map(ofDuplicate),
    aqk: aqk.map(duplicate),
    bbq: plantAnswers([...ofComponents, ...ofInstallations], plant),
    rbq: roomAnswers(inRooms, rooms),
    signatureImage,
  };
}

/** What isn't relevant has no rating. */
function rated<R extends { readonly nichtrelevant: number; readonly punkte: number }>(row: R): R {
  return row.nichtrelevant === 1 ? { ...row, punkte: -1 } : row;
}

/** Each answer brings the main remark of its room along. */
function roomAnswers(
  answers: readonly Row<'vrk_reinigung_questions'>[],
  rooms: readonly Row<'vrk_raum_reinigung'>[],
): object[] {
  const remarks = new Map(rooms.map((room) => [placeOf(room), room.bemerkung]));
  return answers.map((row) => ({
    aid: row.aid,
    bemerkung1: remarks.get(placeOf(row)) ?? '',
    raum_id: row.raum_id,
    bewertung_id: row.bewertung_id,
    day: row.datum,
    questid: row.questid,
    jein: row.jein,
    punkte: row.punkte,
    online_id: row.online_id,
    hfg: row.hfg,
    hide: row.hide,
    bemerkung: row.bemerkung,
  }));
}

/** The same for installations and components. */
function plantAnswers(
  answers: readonly Row<'vrk_betrieb_questions'>[],
  plant: readonly Row<'vrk_anlagen_teile_betrieb'>[],
): object[] {
  const remarks = new Map(plant.map((element) => [placeOf(element), element.bb_bemerkung]));
  return answers.map((row) => ({
    aid: row.aid,
    bemerkung1: remarks.get(placeOf(row)) ?? '',
    tid: row.teil_id,
    anlage_id: row.anlage_id,
    bewertung_id: row.bewertung_id,
    questid: row.questid,
    jein: row.jein,
    punkte: row.punkte,
    online_id: row.online_id,
    hide: row.hide,
    bemerkung: row.bemerkung,
  }));
}

interface Place {
  readonly bewertung_id: number | null;
  readonly raum_id?: number;
  readonly anlage_id?: number;
  readonly teil_id?: number;
}

const placeOf = ({ bewertung_id, raum_id, anlage_id, teil_id }: Place) =>
  [bewertung_id, raum_id, anlage_id, teil_id].join();
