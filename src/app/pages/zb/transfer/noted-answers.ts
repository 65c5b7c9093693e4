import type { Statement } from '../../../services/db/statements';

/**
 * Makes anew the blank answers to questions that rooms and installations have a measure for. No upload
 * of an assessment carries them, though they count: without them an element could seem done.
 */
export function notedAnswers(assessments: readonly number[]): Statement {
  return {
    sql: `INSERT INTO vrk_zustandsbewertung_questions
        (zb_id, zbd_id, objekt_id, raum_id, anlage_id, quest_id, tech_id, jein, punkte, bemerkung)
      SELECT DISTINCT D.zb_id, D.zbd_id, D.objekt_id, D.raum_id, D.anlage_id, Q.id, Q.ref, '', -1, ''
      FROM vrk_massnahmen M
      JOIN vrk_questions Q ON Q.id = M.quest_id
      JOIN vrk_zustandsbewertung_detail D ON D.zb_id = M.aid
        AND (D.raum_id > 0 AND D.raum_id = M.raum_id OR D.anlage_id > 0 AND D.anlage_id = M.anlage_id)
      WHERE M.mn_art = 'zb' AND M.aid IN (SELECT value FROM json_each(?))
        AND (D.zb_id, D.raum_id, D.anlage_id, Q.id) NOT IN
          (SELECT zb_id, raum_id, anlage_id, quest_id FROM vrk_zustandsbewertung_questions)`,
    parameters: [JSON.stringify(assessments)],
  };
}
