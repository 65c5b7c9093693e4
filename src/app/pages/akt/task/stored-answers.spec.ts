import { TestBed } from '@angular/core/testing';

import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import type { DbService } from '../../../services/db/db.service';
import { answerOf } from './answers';
import { elementColours, questionsColour } from './elements';
import { answerRows, openElement, saveTat } from './stored-answers';
import { loadTask, type Task } from './task-data';
import { TaskStore } from './task.store';

let db: DbService;
let task: Task;

const fragen = [11, 12].map((id) => ({ id, name: `F${id}`, ref: '3', typ: 'text', pflicht: '1' }));
const secuency = [
  { rid: '5', typ: 'anlage', name: 'Kessel' },
  { rid: 5, typ: 'teil', name: 'Pumpe' },
  { rid: 6, typ: 'sonstiges', name: 'unbekannt' },
];

beforeEach(async () => {
  db = testDatabase();
  await insert(db, 'vrk_categories', { id: 3, level: 3, ref: 2 }, { id: 2, level: 2 });
  await insert(db, 'vrk_aktivitaeten', { akt_id: 1 });
  await insert(db, 'vrk_tx', {
    tx_id: 40,
    akt_id: 1,
    tx_data: JSON.stringify({ secuency, objekte: [] }),
    tx_catfirst: JSON.stringify([
      { id: '2', level: '2' },
      { id: 3, level: 3, fragen },
    ]),
  });
  task = (await loadTask(db, 1))!;
});

const status = async () =>
  (
    await db.query({
      sql: 'SELECT ctaf, totf, totu, akt_status FROM vrk_aktivitaeten',
      parameters: [],
    })
  ).rows[0];

it('makes the answers about an element once, and only those that are missing', async () => {
  const [kessel, pumpe] = task.secuency;
  await insert(db, 'vrk_tx_questions', {
    tx_id: 40,
    txq_quest_id: 12,
    anlage_id: 5,
    txq_value: 'x',
  });
  const opened = await Promise.all(
    [kessel, kessel, pumpe].map((each) => openElement(db, task, each)),
  );
  expect(opened.map((rows) => rows.length)).toEqual([2, 2, 2]);
  expect(await answerRows(db, task)).toHaveLength(4);
});

it('is done when every answer about every element is confirmed, with the colours on the way', async () => {
  const confirm = async (index: number, bt: boolean) => {
    const element = task.secuency[index];
    const rows = await openElement(db, task, element);
    const answers = task.questions.map((question) =>
      answerOf(
        question,
        rows.find((row) => row.txq_quest_id === question.id),
      ),
    );
    answers[0].spez.value = "Müller's";
    await saveTat(db, task, element, answers, bt);
    const all = await answerRows(db, task);
    return [Object.fromEntries(elementColours(all)), questionsColour([11, 12], 2, all)];
  };
  expect(await confirm(0, true)).toEqual([{ 'anlage 5': 'gc' }, 'yc']);
  expect(await status()).toEqual({ ctaf: 2, totf: 4, totu: 2, akt_status: 1 });
  expect(await confirm(1, true)).toEqual([{ 'anlage 5': 'gc', 'teil 5': 'gc' }, 'gc']);
  expect(await status()).toEqual({ ctaf: 4, totf: 4, totu: 2, akt_status: 2 });
  expect(await confirm(1, false)).toEqual([{ 'anlage 5': 'gc', 'teil 5': 'rc' }, 'yc']);
  expect(await status()).toMatchObject({ ctaf: 2, akt_status: 1 });
  expect((await openElement(db, task, task.secuency[1]))[0].txq_value).toBe("Müller's");
});

it('stores answers with their element while the next one loads, and stays there if it fails', async () => {
  const store = TestBed.runInInjectionContext(() => new TaskStore());
  await store.open(1);
  const [kessel, pumpe] = task.secuency;
  store.answers()[0].bem = 'vom Kessel';

  vi.spyOn(db, 'transaction').mockRejectedValueOnce(new Error('voll'));
  await expect(store.show(pumpe)).rejects.toThrow('voll');
  expect([store.element(), store.loading(), store.unsaved()]).toMatchObject([kessel, false, false]);

  const shown = store.show(pumpe);
  expect([store.element(), store.loading()]).toMatchObject([pumpe, true]);
  await Promise.all([shown, store.save(true)]);
  expect([store.confirmed(), store.unsaved()]).toEqual([false, false]);
  const remarks = (await answerRows(db, task)).filter(({ txq_bemerkung }) => txq_bemerkung);
  expect(remarks).toMatchObject([{ anlage_id: 5, teil_id: 0, txq_bemerkung: 'vom Kessel' }]);
});

it('keeps half an element unconfirmed, however it is left, and goes on there after a sudden end', async () => {
  const started = async () => {
    const store = TestBed.runInInjectionContext(() => new TaskStore());
    await store.open(1);
    return store;
  };
  const [kessel, pumpe] = task.secuency;
  const store = await started();
  store.answers()[0].bem = 'tropft';
  await vi.waitFor(async () => expect((await started()).answers()[0].bem).toBe('tropft'));

  store.answers()[0].bem = 'tropft stark';
  await store.show(pumpe);
  store.answers()[1].spez.value = 'laut';
  await store.keep();
  expect(store.unsaved()).toBe(false);
  const again = await started();
  expect([again.element(), again.answers()[1].spez.value]).toEqual([pumpe, 'laut']);
  await again.show(kessel);
  expect([again.answers()[0].bem, again.confirmed()]).toEqual(['tropft stark', false]);
  const rows = await answerRows(db, task);
  expect(rows.filter((row) => row.txq_bt || !row.txq_done_by_datum.startsWith('0000'))).toEqual([]);
  expect(await status()).toMatchObject({ ctaf: 0, akt_status: 1 });
});

it('tells an entry that could not be stored, and stores it with the next try', async () => {
  const store = TestBed.runInInjectionContext(() => new TaskStore());
  await store.open(1);
  const full = vi.spyOn(db, 'querybatch').mockRejectedValue(new Error('voll'));
  store.answers()[0].bem = 'tropft';
  await expect(store.keep()).rejects.toThrow('voll');
  expect(store.unsaved()).toBe(true);
  full.mockRestore();
  await store.keep();
  expect(store.unsaved()).toBe(false);
  expect((await answerRows(db, task)).map((row) => row.txq_bemerkung)).toContain('tropft');
});
