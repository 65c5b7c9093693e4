import type { Db, DbService } from '../../../services/db/db.service';
import { insertMany, qb } from '../../../services/db/statements';
import { converttoSQLiteDatetime, getlocalDate } from '../../../services/formats/dates';
import { type Answer, textOf } from './answers';
import { type AnswerRow, columnOf, type TaskElement } from './elements';
import type { Task } from './task-data';

/** An answer as it is stored. */
type Entered = Pick<AnswerRow, 'txq_quest_id' | 'txq_value' | 'txq_bemerkung'>;

/** All answers of the task, for its colours. */
export async function answerRows(db: Db, { tx_id }: Task): Promise<AnswerRow[]> {
  const all = qb.selectFrom('vrk_tx_questions').selectAll().where('tx_id', '=', tx_id);
  return (await db.query(all)).rows;
}

/** The answers about an element. Those that are missing are made, each once however often it is asked. */
export function openElement(db: DbService, task: Task, element: TaskElement): Promise<AnswerRow[]> {
  const { tx_id, questions } = task;
  const column = columnOf(element.typ);
  const all = qb
    .selectFrom('vrk_tx_questions')
    .selectAll()
    .where('tx_id', '=', tx_id)
    .where(column, '=', element.rid);
  return db.transaction(async (tx) => {
    const { rows } = await tx.query(all);
    const there = new Set(rows.map(({ txq_quest_id }) => txq_quest_id));
    const missing = questions.filter(({ id }) => !there.has(id));
    if (!missing.length) return rows;
    const made = missing.map(({ id }) => ({
      tx_id,
      txq_quest_id: id,
      txq_value: '',
      [column]: element.rid,
    }));
    await tx.querybatch([insertMany('vrk_tx_questions', made)]);
    return (await tx.query(all)).rows;
  });
}

export function enteredIn(answer: Answer): Entered {
  return {
    txq_quest_id: answer.question.id,
    txq_value: textOf(answer),
    txq_bemerkung: answer.bem,
  };
}

/**
 * Stores the answers about an element, confirmed or not, and with them how far the activity is: all of
 * it or, with a failure, nothing.
 */
export function saveTat(
  db: DbService,
  task: Task,
  element: TaskElement,
  answers: readonly Answer[],
  bt: boolean,
): Promise<void> {
  const txq_done_by_datum = converttoSQLiteDatetime(getlocalDate());
  // as they are at this moment: somebody may go on typing
  const values = answers.map(enteredIn);
  return db.transaction(async (tx) => {
    await tx.querybatch([
      {
        sql: `UPDATE vrk_tx_questions
          SET txq_value = ?, txq_bemerkung = ?, txq_bt = ?, txq_done_by_datum = ?
          WHERE tx_id = ? AND txq_quest_id = ? AND ${columnOf(element.typ)} = ?`,
        rows: values.map(({ txq_quest_id, txq_value, txq_bemerkung }) => [
          txq_value,
          txq_bemerkung,
          Number(bt),
          txq_done_by_datum,
          task.tx_id,
          txq_quest_id,
          element.rid,
        ]),
      },
    ]);
    await updateAkt(tx, task);
  });
}

/**
 * Keeps what is entered but not confirmed yet: the app may end at any time, above all while the camera is
 * open. What is confirmed stays as it is.
 */
export async function keepAnswers(
  db: Db,
  { tx_id }: Task,
  element: TaskElement,
  answers: readonly Entered[],
): Promise<void> {
  await db.querybatch([
    {
      sql: `UPDATE vrk_tx_questions SET txq_value = ?, txq_bemerkung = ?
        WHERE tx_id = ? AND txq_quest_id = ? AND ${columnOf(element.typ)} = ? AND txq_bt = 0`,
      rows: answers.map(({ txq_value, txq_bemerkung, txq_quest_id }) => [
        txq_value,
        txq_bemerkung,
        tx_id,
        txq_quest_id,
        element.rid,
      ]),
    },
  ]);
}

/** An activity is done when every question of every element is confirmed. */
async function updateAkt(tx: Db, { akt_id, tx_id, questions, secuency }: Task): Promise<void> {
  const { rows } = await tx.query(
    qb
      .selectFrom('vrk_tx_questions')
      .select(({ fn }) => fn.countAll<number>().as('count'))
      .where('tx_id', '=', tx_id)
      .where('txq_bt', '=', 1),
  );
  const ctaf = rows[0].count;
  const totf = questions.length * secuency.length;
  const akt_status = ctaf === totf ? 2 : 1;
  await tx.query(
    qb
      .updateTable('vrk_aktivitaeten')
      .set({ ctaf, totf, totu: secuency.length, akt_status })
      .where('akt_id', '=', akt_id),
  );
}

/** The number of an answer's photos counts at once, confirmed or not. */
export async function setPhotos(
  db: Db,
  { tx_id }: Task,
  element: TaskElement,
  quest_id: number,
  txq_bilder: number,
): Promise<void> {
  await db.query(
    qb
      .updateTable('vrk_tx_questions')
      .set({ txq_bilder })
      .where('tx_id', '=', tx_id)
      .where('txq_quest_id', '=', quest_id)
      .where(columnOf(element.typ), '=', element.rid),
  );
}
