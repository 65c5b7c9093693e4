import type { Db, DbService } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import type { EvaluatedElement } from '../../../services/evaluation/answers/answers';
import { type Attached, attachedTo, detach } from '../../../services/evaluation/answers/attached';
import { deleteAnswers } from '../../../services/evaluation/answers/change-question';
import { isUntouched } from '../../../services/evaluation/answers/untouched';
import { quickCheckHeaders } from '../../../services/evaluation/checks/headers';
import { withId } from '../../../services/evaluation/checks/selection';
import type { QuickCheck } from '../qc-check';

/** Makes the element one of the check. */
export function joinCheck(db: DbService, check: QuickCheck, id: number): Promise<void> {
  return db.transaction((tx) =>
    changeElements(tx, check, (elemente) => withId(elemente, id, true)),
  );
}

/** Would anything be lost with the element? */
export async function holdsAnything(
  db: Db,
  { row, questions }: QuickCheck,
  evaluated: EvaluatedElement,
): Promise<boolean> {
  const { itemref, itemtyp } = evaluated;
  const header = await quickCheckHeaders(row).find(db, itemref, itemtyp);
  return !(await isUntouched(db, { evaluated, header }, questions));
}

/**
 * Gives the place of an element to another one. What was entered for the old one goes, but for its
 * defects. Completes with what still has files.
 */
export function exchangeElement(
  db: DbService,
  check: QuickCheck,
  old: EvaluatedElement,
  id: number,
): Promise<Attached> {
  return db.transaction(async (tx) => {
    await changeElements(tx, check, (elemente) =>
      withId(withId(elemente, old.itemref, false), id, true),
    );
    const attached = await attachedTo(tx, old);
    await tx.querybatch([
      ...detach(attached),
      deleteAnswers(old),
      qb
        .deleteFrom('vrk_raumbuch_quickcheck_detail')
        .where('quickcheck_id', '=', old.check)
        .where(old.itemtyp as 'raum_id', '=', old.itemref),
    ]);
    return attached;
  });
}

/** As they are stored by now: an upload may have given them other ids. */
async function changeElements(
  tx: Db,
  { row: { id } }: QuickCheck,
  change: (elemente: string | null) => string,
): Promise<void> {
  const stored = qb.selectFrom('vrk_raumbuch_quickcheck').select('elemente').where('id', '=', id);
  const { elemente } = (await tx.query(stored)).rows[0];
  const update = qb.updateTable('vrk_raumbuch_quickcheck').set({ elemente: change(elemente) });
  await tx.query(update.where('id', '=', id));
}
