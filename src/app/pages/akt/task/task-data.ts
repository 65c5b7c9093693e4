import type { Db, DbService } from '../../../services/db/db.service';
import type { Row } from '../../../services/db/schema';
import { among, insertMany, qb } from '../../../services/db/statements';
import { converttoSQLiteDatetime, getlocalDate } from '../../../services/tools/dates';
import { log } from '../../../services/tools/log';
import { type Answer, type TaskQuestion, textOf } from './answers';
import { type AnswerRow, COLUMNS, type ElementKind, type TaskElement } from './elements';
import { sequenceOf } from './tree';

export type Category = Pick<Row<'vrk_categories'>, 'id' | 'name' | 'ref' | 'level'>;

/** What an activity asks, about which elements. */
export interface Task {
  readonly akt_id: number;
  readonly tx_id: number;
  /** "wartung" for maintenance. */
  readonly tx_typ: string;
  /** The elements in the order of the work, and as the server sends their places. */
  readonly secuency: readonly TaskElement[];
  readonly objekte: unknown;
  readonly questions: readonly TaskQuestion[];
  /** Of the second and third level. */
  readonly categories: readonly Category[];
}

/** An answer as it is stored. */
export type Entered = Pick<AnswerRow, 'txq_quest_id' | 'txq_value' | 'txq_bemerkung'>;

interface CategoryEntry {
  readonly id: number | string;
  readonly level: number | string;
  readonly fragen?: readonly Readonly<Record<keyof TaskQuestion, unknown>>[] | null;
}

/** Nothing when the activity has no task on the device, or one that can't be read. */
export async function loadTask(db: Db, akt_id: number): Promise<Task | undefined> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_tx')
      .select(['tx_id', 'tx_typ', 'tx_data', 'tx_catfirst'])
      .where('akt_id', '=', akt_id)
      .orderBy('tx_id'),
  );
  const row = rows.at(0);
  const data = parsed<{ objekte?: unknown; secuency?: unknown }>(row?.tx_data);
  const entries = parsed<CategoryEntry[]>(row?.tx_catfirst);
  if (!row || !data || !Array.isArray(entries)) return undefined;
  return {
    akt_id,
    tx_id: row.tx_id,
    tx_typ: row.tx_typ ?? '',
    secuency: sequenceOf(data.secuency),
    objekte: data.objekte,
    questions: entries
      .filter(({ level }) => Number(level) === 3)
      .flatMap(({ fragen }) => fragen ?? [])
      .map(questionOf),
    categories: await categoriesOf(
      db,
      entries.map(({ id }) => Number(id)),
    ),
  };
}

function parsed<T>(text: string | null | undefined): T | undefined {
  try {
    return JSON.parse(text ?? '') as T;
  } catch (error) {
    log('vrk_tx', error);
    return undefined;
  }
}

function questionOf(fr: Readonly<Record<keyof TaskQuestion, unknown>>): TaskQuestion {
  return {
    id: Number(fr.id),
    name: String(fr.name ?? ''),
    ref: Number(fr.ref),
    typ: String(fr.typ ?? ''),
    auswahl: String(fr.auswahl ?? ''),
    pflicht: Number(fr.pflicht) === 1,
    kommentar: String(fr.kommentar ?? ''),
  };
}

async function categoriesOf(db: Db, ids: readonly number[]): Promise<Category[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_categories')
      .select(['id', 'name', 'ref', 'level'])
      .where('id', 'in', among(ids))
      .orderBy('pos')
      .orderBy('id'),
  );
  return rows;
}

/** All answers of the task, for its colours. */
export async function answerRows(db: Db, { tx_id }: Task): Promise<AnswerRow[]> {
  const all = qb.selectFrom('vrk_tx_questions').selectAll().where('tx_id', '=', tx_id);
  return (await db.query(all)).rows;
}

/** The answers about an element. Those that are missing are made, each once however often it is asked. */
export function openElement(db: DbService, task: Task, element: TaskElement): Promise<AnswerRow[]> {
  const { tx_id, questions } = task;
  const column = COLUMNS[element.typ];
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
          WHERE tx_id = ? AND txq_quest_id = ? AND ${COLUMNS[element.typ]} = ?`,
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
        WHERE tx_id = ? AND txq_quest_id = ? AND ${COLUMNS[element.typ]} = ? AND txq_bt = 0`,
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
      .where(COLUMNS[element.typ], '=', element.rid),
  );
}

/** The object that an element lies in; 0 when the element is no longer on the device. */
export async function objectOf(db: Db, typ: ElementKind, id: number): Promise<number> {
  const objects = {
    anlage: qb.selectFrom('vrk_anlagen').select('objekt_id').where('id', '=', id),
    raum: qb.selectFrom('vrk_raumbuch').select('objekt_id').where('id', '=', id),
    teil: qb
      .selectFrom('vrk_anlagen_teile as T')
      .innerJoin('vrk_anlagen as A', 'A.id', 'T.anlage_id')
      .select('A.objekt_id')
      .where('T.id', '=', id),
  };
  if (typ === 'objekt') return id;
  if (typ === 'equipment') return 0;
  const { rows } = await db.query(objects[typ] as typeof objects.raum);
  return rows.at(0)?.objekt_id ?? 0;
}
