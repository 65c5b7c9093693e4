import type { Db } from '../../../services/db/db.service';
import { getSpez } from '../../../services/elements/spez';
import { ASSESSMENT } from '../../../services/records/evaluations';
import { requestRows } from '../../../services/transfer/evaluations/request-rows';
import { gone } from '../../../services/transfer/upload/unsent-places';

/** The server could take the id of an element that was deleted here for another one's. */
const KNOWN = `NOT ${gone('gebaeude', 'gebaeude_id')}
  AND NOT ${gone('raeume', 'raum_id')} AND NOT ${gone('anlagen', 'anlage_id')}`;

/**
 * Condition assessments as the server wants them, with their field values, their elements and what was
 * entered about these.
 */
export async function assessmentRequest(db: Db, ids: readonly number[]): Promise<object> {
  const rows = requestRows(db, ids);
  const entered = `(punkte >= 0 OR jein <> '' OR hide = 1 OR bemerkung <> '') AND ${KNOWN}`;
  const assessments = await rows('vrk_zustandsbewertung', 'zb_id');
  const elements = await rows('vrk_zustandsbewertung_detail', 'zb_id', KNOWN);
  const answers = await rows('vrk_zustandsbewertung_questions', 'zb_id', entered);
  const zbspez = await getSpez(db, 'zustandsbewertung', ids);
  return {
    zb: assessments.map((row) => ({ ...ASSESSMENT.assessments.entry(row), zb_gesperrt: 0 })),
    zbd: elements.map(ASSESSMENT.elements.entry),
    zbq: answers.map(ASSESSMENT.answers.entry),
    zbspez,
  };
}
