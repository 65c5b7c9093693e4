import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { addNotes } from '../../../services/elements/notes';
import { elementKey, type TaskElement } from './elements';

const SHOWN = 'at ';

/** The task opens at this element next, or (without one) at its first. */
export async function noteShown(
  db: Db,
  akt_id: number,
  element?: Pick<TaskElement, 'rid' | 'typ'>,
): Promise<void> {
  const before = qb
    .deleteFrom('lokal_notes')
    .where('kind', '=', 'akt')
    .where('record_id', '=', akt_id)
    .where('note', 'like', `${SHOWN}%`);
  const now = element ? [addNotes(`${SHOWN}${elementKey(element)}`, 'akt', [akt_id])] : [];
  await db.querybatch([before, ...now]);
}

/** The key of the element at which the task opens; empty for the first. */
export async function lastShown(db: Db, akt_id: number): Promise<string> {
  const { rows } = await db.query(
    qb
      .selectFrom('lokal_notes')
      .select('note')
      .where('kind', '=', 'akt')
      .where('record_id', '=', akt_id)
      .where('note', 'like', `${SHOWN}%`),
  );
  return rows.at(0)?.note.slice(SHOWN.length) ?? '';
}
