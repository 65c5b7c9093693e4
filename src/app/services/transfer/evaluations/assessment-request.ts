import type { Db } from '../../db/db.service';
import { getSpez } from '../../elements/spez';
import { picked } from '../module-records';
import { gone } from '../unsent-places';
import { requestRows } from './request-rows';

const assessment = picked(
  'vrk_zustandsbewertung',
  'zb_id zb_admin zb_bezeichnung zb_typ zb_datum zb_status cat_first quest_first variante_id template_id jein objekt_id akt_id online_id',
);
const element = picked(
  'vrk_zustandsbewertung_detail',
  'zbd_id zb_id objekt_id raum_id anlage_id gebaeude_id zbd_bemerkung',
);
const answer = picked(
  'vrk_zustandsbewertung_questions',
  'zbq_id zb_id zbd_id objekt_id raum_id anlage_id gebaeude_id quest_id jein punkte bemerkung bildernamen hide',
);

/** The server could take the id of an element that was deleted here for another one's. */
const KNOWN = `NOT ${gone('gebaeude', 'gebaeude_id')}
  AND NOT ${gone('raeume', 'raum_id')} AND NOT ${gone('anlagen', 'anlage_id')}`;

/**
 * Condition assessments as the server wants them, with their field values, their elements and what was
 * entered about these. The list of fields is missing where none are defined.
 */
export async function assessmentRequest(db: Db, ids: readonly number[]): Promise<object> {
  const rows = requestRows(db, ids);
  const entered = `(punkte >= 0 OR jein <> '' OR hide = 1 OR bemerkung <> '') AND ${KNOWN}`;
  const assessments = await rows('vrk_zustandsbewertung', 'zb_id');
  const elements = await rows('vrk_zustandsbewertung_detail', 'zb_id', KNOWN);
  const answers = await rows('vrk_zustandsbewertung_questions', 'zb_id', entered);
  const { spezliste: zbspez } = await getSpez(db, 'zustandsbewertung', ids);
  return {
    zb: assessments.map((row) => ({ ...assessment(row), zb_gesperrt: 0 })),
    zbd: elements.map(element),
    zbq: answers.map(answer),
    zbspez,
  };
}
