import { TestBed } from '@angular/core/testing';

import { testDatabase } from '../../../testing/database';
import { provideFiles } from '../../../testing/files';
import { insertQuickCheck, QC } from '../../../testing/quick-check';
import { insert } from '../../../testing/rows';
import type { DbService } from '../../services/db/db.service';
import { makeAnswers } from '../../services/evaluation/answers/answers';
import type { Frage } from '../../services/evaluation/answers/question';
import { categoryIds } from '../../services/evaluation/checks/selection';
import { CategorySteps } from '../../services/evaluation/walk/category-steps';
import { ElementWalk } from '../../services/evaluation/walk/element-walk';
import { removeCategory } from './elements/remove-category';
import { loadQC, normalCheck, type QuickCheck } from './qc-check';
import { restoreBlankAnswers } from './transfer/blank-answers';

const TEXTS = { nobuilding: 'kein Gebäude', nocategory: 'keine Kategorie' };

let db: DbService;
let walk: ElementWalk;
let steps: CategorySteps;
let check: QuickCheck;

async function open(): Promise<void> {
  check = (await loadQC(db, QC))!;
  await steps.open(db, categoryIds(check.categories), check.asked);
  await walk.open(normalCheck(check, TEXTS, (_node, header) => steps.katref(header)));
}

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [CategorySteps, ElementWalk, provideFiles()] });
  db = testDatabase();
  walk = TestBed.inject(ElementWalk);
  steps = TestBed.inject(CategorySteps);
  await insertQuickCheck(db, { special: 0, elemente: '[1,"3"]' });
  await open();
});

const show = (name: string) =>
  walk.fragenladen(walk.itemList().find((node) => node.name === name)!);

/** Answers all questions that are shown. */
async function rateAll(punkte: number): Promise<void> {
  const { evaluated, fragen } = walk.shown()!;
  await makeAnswers(db, evaluated, fragen);
  for (const frage of fragen) {
    frage.punkte = punkte;
    await walk.updateFrage(frage);
  }
}

const shown = () => walk.shown()!.fragen.map(({ id }) => id);
const colours = () =>
  ([1, 2, 3] as const).map((level) => steps.lists[level]().map(({ cls }) => cls[0])).join(' ');
const rows = async (sql: string) =>
  (await db.query<Record<string, unknown>>({ sql, parameters: [] })).rows;
const status = async () => {
  await walk.updateStatus();
  return Object.values((await rows('SELECT ctaf, totf, totu FROM vrk_raumbuch_quickcheck'))[0]);
};

it('asks each element about all categories, and colours these', async () => {
  expect(await status()).toEqual([0, 6, 2]);
  await show('Raum 1');
  expect(shown()).toEqual([5, 7]);
  await rateAll(0);
  expect(colours()).toBe('y y g,r');
  await steps.changekat(3, 31);
  expect(shown()).toEqual([9]);
  // what was only looked at doesn't count
  await rateAll(-1);
  expect(colours()).toBe('y y g,r');
  await rateAll(1);
  expect(colours()).toBe('g g g,g');
  expect(await status()).toEqual([3, 6, 2]);

  // an element that was made or exchanged begins where the user is, one of the menu at the first
  await show('Raum 3');
  expect([shown(), colours()]).toEqual([[9], 'r r r,r']);
  steps.restart();
  await show('Raum 1');
  expect(shown()).toEqual([5, 7]);
});

const measure = { aid: QC, mn_art: 'QuickCheck', raum_id: 1, quest_id: 9 };

// What the server never learns, no download can bring back.
it.each<[string, (frage: Frage) => unknown, before: string, after: string]>([
  ['nothing', () => undefined, 'g', 'g'],
  ['a rating', (frage) => ((frage.punkte = 0), walk.updateFrage(frage)), 'g', 'g'],
  ['a remark', (frage) => ((frage.bemerkung = 'zu'), walk.updateFrage(frage)), 'y', 'y'],
  ['a photo', (frage) => ((frage.bilder = 1), walk.updateFrage(frage)), 'y', 'g'],
  ['a hidden question', (frage) => walk.deactivatefrage(frage), 'g', 'g'],
  [
    'an exchanged question',
    async (frage) => walk.exchange(frage, (await walk.replacementsOf(frage))[0]),
    'y',
    'y',
  ],
  ['a measure', () => insert(db, 'vrk_massnahmen', measure), 'y', 'y'],
  ['a fault', () => insert(db, 'vrk_stoerung', { ref_id: QC, raum_id: 1, quest_id: 9 }), 'y', 'g'],
])('a room that is done, with %s in the next category', async (_, enter, before, after) => {
  await insert(db, 'vrk_questions', { id: 10, ref: 31, name: 'Frage 10' });
  const colour = () => walk.itemList().find(({ name }) => name === 'Raum 1')!.cls[0];
  await show('Raum 1');
  await rateAll(1);
  await steps.changekat(3, 31);
  const { evaluated, fragen } = walk.shown()!;
  await makeAnswers(db, evaluated, fragen);
  await enter(fragen[0]);
  await walk.updateStatus();
  expect(colour()).toBe(before);

  // up to the server and back
  const numbers = await status();
  await rows("DELETE FROM vrk_raumbuch_questions WHERE punkte < 0 AND bemerkung = ''");
  await rows('DELETE FROM vrk_stoerung');
  await restoreBlankAnswers(db, [QC]);
  await open();
  expect([colour(), await status()]).toEqual([after, numbers]);
});

it('keeps a category off an element that nothing else was entered for', async () => {
  await show('Raum 1');
  await rateAll(-1);
  await removeCategory(walk, check, walk.shown()!);
  await show('Raum 3');
  steps.restart();
  await show('Raum 1');
  expect(steps.lists[3]().map(({ id }) => id)).toEqual([31]);
});

it('keeps counting a category that could not be taken off', async () => {
  await show('Raum 1');
  await rows(`CREATE TRIGGER full BEFORE UPDATE ON vrk_raumbuch_quickcheck
    BEGIN SELECT raise(ABORT, 'full'); END`);
  await expect(removeCategory(walk, check, walk.shown()!)).rejects.toThrow('full');
  await rows('DROP TRIGGER full');
  expect(await status()).toEqual([0, 6, 2]);
});

it('takes a category off one element, with all that was entered for it there', async () => {
  await show('Raum 3');
  await rateAll(1);
  await show('Raum 1');
  await rateAll(1);
  await walk.exchange(
    walk.shown()!.fragen[0],
    (await walk.replacementsOf(walk.shown()!.fragen[0]))[0],
  );
  const measure = { aid: QC, mn_art: 'QuickCheck', raum_id: 1 };
  await insert(db, 'vrk_massnahmen', { ...measure, stufe: 30 }, { ...measure, stufe: 31 });
  await insert(db, 'vrk_stoerung', { ref_id: QC, raum_id: 1, quest_id: 7 });

  await removeCategory(walk, check, walk.shown()!);
  expect(await status()).toEqual([2, 4, 2]);
  steps.restart();
  await show('Raum 1');
  expect([shown(), steps.lists[3]().map(({ id }) => id)]).toEqual([[9], [31]]);
  expect(await rows('SELECT raum_id FROM vrk_raumbuch_questions')).toEqual([
    { raum_id: 3 },
    { raum_id: 3 },
  ]);
  expect(await rows('SELECT stufe FROM vrk_massnahmen')).toEqual([{ stufe: 31 }]);
  expect(await rows('SELECT quest_id FROM vrk_stoerung')).toHaveLength(1);

  await open();
  expect(await status()).toEqual([2, 4, 2]);
  await show('Raum 3');
  expect(steps.lists[3]()).toHaveLength(2);
});
