import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { loadTips } from '../../components/tipps/tips-data';
import { loadActivities } from '../../pages/akt/akt-items';
import { loadTask } from '../../pages/akt/task/task-data';
import { equipmentObject, treeOf } from '../../pages/akt/task/tree';
import type { Db } from '../db/db.service';
import { failingLevels, readLevels } from '../evaluation/answers/levels';
import { confirmedParts, confirmPart } from '../evaluation/checks/parts';
import { exchanged, questionIds, readIds, readQuestions } from '../evaluation/checks/selection';
import { readingsIn } from '../meters/readings';
import { namesIn } from '../pictures/record-pictures';

/** A list whose second entry is missing, as some servers write it. */
const gap = <T>(first: T, third: T) => ({ 0: first, 2: third });
const text = (first: unknown, third: unknown) => JSON.stringify(gap(first, third));
const quest = (id: number) => ({ id });

it.each<[string, (db: Db) => unknown, unknown]>([
  [
    'the levels of a scale, each with its points',
    () => failingLevels(readLevels(text('red', { color: 'green', pflicht: 1 }))),
    [2],
  ],
  ['ids in a check', () => readIds(text('5', 7)), [5, 7]],
  [
    'questions by category',
    () => questionIds(readQuestions(exchanged(`{"3":${text(quest(5), quest(7))}}`, 7, 8))),
    [5, 8],
  ],
  ['readings of a meter', () => readingsIn(text(quest(5), quest(7))), [quest(5), quest(7)]],
  ['no readings in what is no list', () => readingsIn('{"error":5}'), undefined],
  ['the photos of a record', () => namesIn(text('a.jpg', 'b.jpg')), ['a.jpg', 'b.jpg']],
  [
    'the parts of a check that are confirmed',
    async (db) => {
      const akt_taetigkeitdata = JSON.stringify({ qsarray: { qs: gap(1, 1) } });
      await insert(db, 'vrk_aktivitaeten', { akt_id: 1, akt_taetigkeitdata });
      await confirmPart(db, 1, 'qs', true);
      const { rows } = await db.query<{ data: string }>({
        sql: 'SELECT akt_taetigkeitdata AS data FROM vrk_aktivitaeten',
        parameters: [],
      });
      return [akt_taetigkeitdata, rows[0].data].map((data) => confirmedParts(data)('qs'));
    },
    [false, true],
  ],
  [
    'the files of a tip, each asked for by its place',
    async (db) => {
      const files = text({ file: 'a.pdf' }, { file: 'b.pdf' });
      await insert(db, 'vrk_questions_tipps', { id: 1, quest_id: 5, files });
      return (await loadTips(db, 5))[0].files.map(({ params }) => params['pos']);
    },
    [0, 2],
  ],
  [
    'the activities of a tour',
    async (db) => {
      await insert(db, 'vrk_aktivitaeten', { akt_id: 5 }, { akt_id: 7 });
      await insert(db, 'vrk_aktrm', { rma_id: 1, detail: text('7', 5) });
      return (await loadActivities(db)).RM[0].members.map(({ id }) => id);
    },
    [7, 5],
  ],
  [
    'elements and questions of a task',
    async (db) => {
      const element = (rid: number) => ({ rid, typ: 'raum', name: '' });
      const fragen = gap(quest(5), quest(7));
      await insert(db, 'vrk_aktivitaeten', { akt_id: 1 });
      await insert(db, 'vrk_tx', {
        akt_id: 1,
        tx_data: JSON.stringify({ secuency: gap(element(5), element(7)) }),
        tx_catfirst: text({ id: 1, level: 2 }, { id: 2, level: 3, fragen }),
      });
      const { secuency, questions } = (await loadTask(db, 1))!;
      return [secuency.map(({ rid }) => rid), questions.map(({ id }) => id)];
    },
    [
      [5, 7],
      [5, 7],
    ],
  ],
  [
    'places in the menu of a task',
    () => {
      const floor = { name: 'EG', raume: gap({ name: 'Flur' }, { name: 'Büro' }) };
      const building = { name: 'Altbau', geschosse: gap(floor, floor) };
      const tree = treeOf(gap({ geb: gap(building, building) }, {}), 'raum');
      return tree.filter(({ element }) => element).length;
    },
    8,
  ],
  [
    'equipment in the menu of a task',
    () => equipmentObject(gap({ id: 5, level: 1 }, { id: 7, level: 2, ref: 5 }), 7),
    5,
  ],
])('a list with a gap: %s', async (_, read, expected) => {
  expect(await read(testDatabase())).toEqual(expected);
});
