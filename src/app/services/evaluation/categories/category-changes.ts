import type { Db } from '../../db/db.service';
import type { Row } from '../../db/schema';
import { insertMany, qb } from '../../db/statements';
import { getlastID } from '../../server/ids';
import type { Evaluated } from '../answers/answers';
import {
  type AnswerChange,
  exchangeAnswer,
  hideAnswer,
  type Replacement,
} from '../answers/change-question';
import type { Frage } from '../answers/question';
import { exchanged } from '../checks/selection';
import { exchangedInDuplicate, withHidden, withName, writeDuplicate } from './category-texts';

type Check = Row<'vrk_audits'>;

const DUPLICATES = 'vrk_audit_questions_dup_cat';

/** Changes what the check's row holds as texts, from how they are stored by now. */
export async function changeCheck(
  tx: Db,
  check: number,
  change: (row: Check) => Partial<Check>,
): Promise<void> {
  const { rows } = await tx.query(qb.selectFrom('vrk_audits').selectAll().where('id', '=', check));
  await tx.query(qb.updateTable('vrk_audits').set(change(rows[0])).where('id', '=', check));
}

/** Switches the question off, with all that was entered for it, or on again, blank. */
export async function hideInCheck(
  tx: Db,
  at: Evaluated,
  frage: Frage,
  hidden: boolean,
): Promise<AnswerChange> {
  await changeCheck(tx, at.check, ({ quest_hide }) => ({
    quest_hide: withHidden(quest_hide, frage, hidden),
  }));
  const { detached, frage: change } = await hideAnswer(tx, at, frage, hidden);
  return { detached, frage: { ...change, punkte2: '' } };
}

/** Puts another question in its place: in the category, or in the one duplicate. */
export async function exchangeInCheck(
  tx: Db,
  at: Evaluated,
  frage: Frage,
  by: Replacement,
): Promise<AnswerChange> {
  if (frage.komp > 0) {
    const duplicate = qb.selectFrom(DUPLICATES).select('quest_last').where('id', '=', frage.komp);
    const [{ quest_last }] = (await tx.query(duplicate)).rows;
    await changeDuplicate(tx, frage.komp, {
      quest_last: exchangedInDuplicate(quest_last, frage.id, by),
    });
  } else
    await changeCheck(tx, at.check, ({ quest_last }) => ({
      quest_last: exchanged(quest_last, frage.id, by.id),
    }));
  const { detached, frage: change } = await exchangeAnswer(tx, at, frage, by);
  return { detached, frage: { ...change, punkte2: '', fpf: by.fotopflicht, stored: true } };
}

/** Gives the category a name in this check; an empty one takes it away. */
export function nameCategory(tx: Db, check: number, kid: number, name: string): Promise<void> {
  return changeCheck(tx, check, ({ dupname }) => ({ dupname: withName(dupname, kid, name) }));
}

/** Asks the questions of the category once more, all of them and from the beginning. */
export async function addDuplicate(
  tx: Db,
  check: number,
  ref: number,
  { name, fragen }: { readonly name: string; readonly fragen: readonly Frage[] },
): Promise<number> {
  const id = await getlastID(tx, DUPLICATES);
  const row = { id, name, aid: check, ref, quest_last: writeDuplicate(fragen), app: 1 };
  await tx.querybatch([insertMany(DUPLICATES, [row])]);
  // the server may still name those of an earlier one that had this id, on whatever device
  await changeCheck(tx, check, ({ quest_hide }) => ({
    quest_hide: fragen.reduce(
      (text, frage) => withHidden(text, { id: frage.id, komp: id }, false),
      quest_hide,
    ),
  }));
  return id;
}

export async function changeDuplicate(
  tx: Db,
  id: number,
  values: Partial<Row<typeof DUPLICATES>>,
): Promise<void> {
  await tx.query(qb.updateTable(DUPLICATES).set(values).where('id', '=', id));
}
