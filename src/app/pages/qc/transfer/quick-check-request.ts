import type { Db } from '../../../services/db/db.service';
import { QUICK_CHECK } from '../../../services/records/evaluations';
import { requestRows } from '../../../services/transfer/evaluations/request-rows';
import { gone } from '../../../services/transfer/upload/unsent-places';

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
    check: checks.map(QUICK_CHECK.checks.entry),
    checkd: elements.map(QUICK_CHECK.elements.entry),
    checkq: answers.map(QUICK_CHECK.answers.entry),
  };
}
