import type { Db } from '../../services/db/db.service';
import type { RowUpdate } from '../../services/db/schema';
import { qb } from '../../services/db/statements';
import type { Tour } from './akt-items';

/** What users note about a tour. */
export type TourNotes = Pick<
  RowUpdate<'vrk_aktrm'>,
  'show' | 'rma_userid' | 'rma_besch' | 'rma_begr'
>;

/** Whoever leaves something undone has to say why, in more than three letters. */
export function lacksReason({ df, rma_begr }: Pick<Tour, 'df' | 'rma_begr'>): boolean {
  return !df && rma_begr.length < 4;
}

export async function storeNotes(db: Db, id: number, notes: TourNotes): Promise<void> {
  await db.query(qb.updateTable('vrk_aktrm').set(notes).where('id', '=', id));
}
