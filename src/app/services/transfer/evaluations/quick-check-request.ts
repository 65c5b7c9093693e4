import type { Db } from '../../db/db.service';
import { picked } from '../module-records';
import { gone } from '../unsent-places';
import { requestRows } from './request-rows';

const check = picked(
  'vrk_raumbuch_quickcheck',
  'id special appqc_id typ active offline offline_time offline_user objekt_id bezeichnung begleiter hide cat_first quest_first variant checkbeendigung ergebnis datum user_id ios template_id status vertragshalter fehler maxanzahl annahmezahl',
);
const element = picked(
  'vrk_raumbuch_quickcheck_detail',
  'id quickcheck_id anlage_id raum_id objekt_id gebaeude_id bemerkung begehungsdatum quest_hide cat_last quest_last ergebnis',
);
const answer = picked(
  'vrk_raumbuch_questions',
  'id quickcheck_id quickcheckd_id objekt_id raum_id anlage_id quest_id jein punkte bemerkung change hide',
);

/** The server could take the id of a room or installation that was deleted here for another one's. */
const KNOWN = `raum_id + anlage_id > 0
  AND NOT ${gone('raeume', 'raum_id')} AND NOT ${gone('anlagen', 'anlage_id')}`;

/** Quick checks as the server wants them, with their elements and what was entered about these. */
export async function quickCheckRequest(db: Db, ids: readonly number[]): Promise<object> {
  const rows = requestRows(db, ids);
  const entered = `(punkte >= 0 OR jein <> '' OR bemerkung <> '') AND ${KNOWN}`;
  const checks = await rows('vrk_raumbuch_quickcheck', 'id');
  const elements = await rows('vrk_raumbuch_quickcheck_detail', 'quickcheck_id', KNOWN);
  const answers = await rows('vrk_raumbuch_questions', 'quickcheck_id', entered);
  return {
    check: checks.map(check),
    checkd: elements.map(element),
    checkq: answers.map(answer),
  };
}
