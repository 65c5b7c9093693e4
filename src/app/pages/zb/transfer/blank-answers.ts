import type { Statement } from '../../../services/db/statements';

/**
 * Makes anew the blank answers to questions with a measure: no upload carries them, though they begin
 * their category. So the assessment is as far as it was before.
 */
export function restoreBlankAnswers(assessments: readonly number[]): Statement {
  return {
    sql: `INSERT INTO vrk_zustandsbewertung_questions
        (zb_id, zbd_id, objekt_id, gebaeude_id, raum_id, anlage_id, quest_id, tech_id, jein, punkte, bemerkung)
      SELECT DISTINCT E.zb_id, zbd_id, E.objekt_id, E.gebaeude_id, E.raum_id, E.anlage_id, Q.id, Q.ref, '', -1, ''
      FROM vrk_zustandsbewertung_detail E
        JOIN vrk_massnahmen M ON M.aid = E.zb_id AND mn_art = 'zb'
          -- a measure names the places of its element too
          AND CASE WHEN E.anlage_id > 0 THEN M.anlage_id = E.anlage_id
            WHEN E.raum_id > 0 THEN M.raum_id = E.raum_id
            WHEN E.gebaeude_id > 0 THEN M.gebaeude_id = E.gebaeude_id
            ELSE true END
        JOIN vrk_questions Q ON Q.id = M.quest_id
      WHERE E.zb_id IN (SELECT value FROM json_each(?)) AND (zbd_id, Q.id) NOT IN
        (SELECT zbd_id, quest_id FROM vrk_zustandsbewertung_questions)`,
    parameters: [JSON.stringify(assessments)],
  };
}
