import { answerOf } from '../../src/app/pages/akt/task/answers';
import { answerRows, openElement, saveTat } from '../../src/app/pages/akt/task/stored-answers';
import { loadTask, type Task } from '../../src/app/pages/akt/task/task-data';
import { insert } from '../../src/testing/rows';
import { db, holdAccount } from './account-page';
import { aloneForAll } from './recorded';

const ELEMENTS = 300;
/** Those that were opened before, each with all its answers. */
const OPENED = 250;
const QUESTIONS = 20;
const akt_id = 900;
const tx_id = 1_000_000;

/** Makes this address a device on which most of a large task is done. */
export async function prepare(url: string): Promise<void> {
  await holdAccount(url);
  const { rows: categories } = await db.query<{ id: number; ref: number }>({
    sql: `SELECT id, ref FROM vrk_categories WHERE level = 3 AND ref = (SELECT ref FROM vrk_categories
      WHERE level = 3 GROUP BY ref HAVING count(*) > 1 LIMIT 1) LIMIT 2`,
    parameters: [],
  });
  const fragen = Array.from({ length: QUESTIONS }, (_, i) => ({
    id: i + 1,
    name: `Frage ${i + 1}`,
    ref: categories[i % 2].id,
    typ: i ? ['text', 'zahl', 'date', 'textarea'][i % 4] : 'janein',
    pflicht: 1,
  }));
  const elements = Array.from({ length: ELEMENTS }, (_, i) => ({ id: i + 1, name: `Anlage ${i}` }));
  await insert(db, 'vrk_aktivitaeten', { akt_id, akt_name: 'Jahresprüfung', akt_reftyp: 'tk' });
  await insert(db, 'vrk_tx', {
    tx_id,
    akt_id,
    tx_data: JSON.stringify({
      secuency: elements.map(({ id, name }) => ({ rid: id, typ: 'anlage', name })),
      objekte: [{ kurzname: 'Klinikum', geb: [{ name: 'Bettenhaus', anlagen: elements }] }],
    }),
    tx_catfirst: JSON.stringify([
      { id: categories[0].ref, level: 2 },
      ...categories.map(({ id }) => ({
        id,
        level: 3,
        fragen: fragen.filter(({ ref }) => ref === id),
      })),
    ]),
  });
  const values: Readonly<Record<string, string>> = { janein: 'ja', date: '2027-01-01', zahl: '7' };
  const answers = elements.slice(0, OPENED).flatMap((element) =>
    fragen.map(({ id, typ }) => ({
      tx_id,
      txq_quest_id: id,
      txq_value: values[typ] ?? 'in Ordnung',
      txq_bt: Number(element.id > 1),
      anlage_id: element.id,
    })),
  );
  await insert(db, 'vrk_tx_questions', ...answers);
}

/** How long SQLite alone takes for opening the task, and for confirming what it shows. */
export async function alone(): Promise<[number, number]> {
  let task: Task;
  const opening = await aloneForAll(async (reader) => {
    task = (await loadTask(reader, akt_id))!;
    await answerRows(reader, task);
    await openElement(reader, task, task.secuency[0]);
  });
  const shown = task!.questions.filter(({ ref }) => ref === task.questions[0].ref);
  const stored = await openElement(db, task!, task!.secuency[0]);
  const answers = shown.map((question) =>
    answerOf(
      question,
      stored.find(({ txq_quest_id }) => txq_quest_id === question.id),
    ),
  );
  const confirming = await aloneForAll(async (writer) => {
    await saveTat(writer, task, task.secuency[0], answers, false);
    await openElement(writer, task, task.secuency[0]);
  });
  return [opening, confirming];
}
