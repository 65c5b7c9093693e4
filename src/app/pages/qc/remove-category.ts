import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { type Attached, attachedTo, detach } from '../../services/evaluation/attached';
import { deleteAnswers } from '../../services/evaluation/change-question';
import { quickCheckHeaders } from '../../services/evaluation/headers';
import {
  questionCount,
  readCategories,
  withoutCategory,
} from '../../services/evaluation/selection';
import type { Shown } from '../../services/evaluation/walk';
import type { QuickCheck } from './qc-check';

interface Removed {
  readonly cat_last: string;
  /** What was deleted with it; its files are still there. */
  readonly detached: Attached;
}

/**
 * Takes the category that is shown off its element, with all answers, photos and measures that this
 * has there. Its faults stay.
 */
export async function removeCategory(
  tx: Db,
  check: QuickCheck,
  { evaluated, header }: Shown,
): Promise<Removed> {
  const { katref, itemtyp, itemref } = evaluated;
  const answered = await tx.query(
    qb.selectFrom('vrk_questions').select('id').where('ref', '=', katref),
  );
  const questions = answered.rows.map(({ id }) => id);
  const measures = await tx.query(
    qb
      .selectFrom('vrk_massnahmen')
      .select('id')
      .where('aid', '=', evaluated.check)
      .where('mn_art', '=', 'QuickCheck')
      .where('stufe', '=', katref)
      .where(itemtyp as 'raum_id', '=', itemref),
  );
  const detached = {
    fotos: (await attachedTo(tx, evaluated, questions)).fotos,
    massnahmen: measures.rows.map(({ id }) => id),
    stoerungen: [],
  };
  await tx.querybatch([...detach(detached), deleteAnswers(evaluated, questions)]);
  const cat_last = withoutCategory(header!.cat_last || check.row.cat_first, katref);
  await quickCheckHeaders(check.row).save(tx, header!.id, { cat_last });
  check.own.set(itemref, questionCount(readCategories(cat_last)));
  return { cat_last, detached };
}
