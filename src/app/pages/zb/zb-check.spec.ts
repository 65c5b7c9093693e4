import { TestBed } from '@angular/core/testing';

import { testDatabase } from '../../../testing/database';
import { provideFiles } from '../../../testing/files';
import { insertQuickCheck } from '../../../testing/quick-check';
import { insert } from '../../../testing/rows';
import type { DbService } from '../../services/db/db.service';
import type { NewRow } from '../../services/db/schema';
import { makeAnswers } from '../../services/evaluation/answers/answers';
import { categoryIds } from '../../services/evaluation/checks/selection';
import { CategorySteps } from '../../services/evaluation/walk/category-steps';
import { ElementWalk } from '../../services/evaluation/walk/element-walk';
import { restoreBlankAnswers } from './transfer/blank-answers';
import { assessmentCheck, loadZB } from './zb-check';

const TEXTS = { nobuilding: 'kein Gebäude', nocategory: 'keine Kategorie' };
const ZB = 5;

let db: DbService;
let walk: ElementWalk;
let steps: CategorySteps;

const rows = async (sql: string) =>
  (await db.query<Record<string, unknown>>({ sql, parameters: [] })).rows;

/** Opens an assessment that asks two questions in one category, and one in another. */
async function open(given?: Partial<NewRow<'vrk_zustandsbewertung'>>): Promise<void> {
  if (given) {
    const [template] = await rows(
      'SELECT objekt_id, cat_first, quest_first, stufen FROM vrk_raumbuch_quickcheck',
    );
    await insert(db, 'vrk_zustandsbewertung', { ...template, zb_id: ZB, objekt: 'Kita', ...given });
  }
  const check = (await loadZB(db, ZB))!;
  await steps.open(db, categoryIds(check.categories), check.asked);
  await walk.open(assessmentCheck(check, TEXTS, (_node, header) => steps.katref(header)));
}

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [CategorySteps, ElementWalk, provideFiles()] });
  db = testDatabase();
  walk = TestBed.inject(ElementWalk);
  steps = TestBed.inject(CategorySteps);
  await insertQuickCheck(db);
});

/** Shows an element, whose rows the question box makes then. */
async function show(name: string): Promise<void> {
  await walk.fragenladen(walk.itemList().find((node) => node.name === name)!);
  const { evaluated, fragen } = walk.shown()!;
  await makeAnswers(db, evaluated, fragen);
  await walk.updateStatus();
}

async function rateAll(answer: { punkte: number } | { jein: string }): Promise<void> {
  for (const frage of walk.shown()!.fragen) {
    Object.assign(frage, answer);
    await walk.updateFrage(frage);
  }
}

const tree = () =>
  walk
    .itemList()
    .map(({ name, cls }) => `${name} ${cls[0]}`)
    .join(', ');
const status = async (table = 'vrk_zustandsbewertung') =>
  Object.values((await rows(`SELECT ctaf, totf, totu FROM ${table}`))[0]).join('/');

// What is chosen counts with the whole template from the start, all else with its first answer.
it.each<[zb_typ: string, elemente: string, tree: string, status: string]>([
  ['objekt', '[]', 'Kita r', '0/0/0'],
  ['gebaeude', '[]', 'Altbau r, Neubau r', '0/0/0'],
  ['raum', '["1",3]', 'Altbau r, Neubau r, EG r, OG r, Raum 1 r, Raum 3 r', '0/6/2'],
  ['raum', '[]', 'Altbau r, Neubau r', '0/0/0'],
  ['anlage', '["2"]', 'kein Gebäude r, Altbau r, Neubau r, Büro r, Pumpe r', '0/3/1'],
  ['anlage', '[]', 'kein Gebäude r, Altbau r, Neubau r', '0/0/0'],
])('%s with %s: %s', async (zb_typ, elemente, expected, numbers) => {
  await open({ zb_typ, elemente });
  expect([tree(), await status()]).toEqual([expected, numbers]);
});

it('rooms of a kind that the template lacks count with all of it, also after their blank rows are gone', async () => {
  await rows('UPDATE vrk_raumbuch SET tech_id = 40 WHERE geschoss > 0');
  await insert(db, 'vrk_aktivitaeten', { akt_id: 4 });
  await open({ zb_typ: 'raum', elemente: '["1","3"]', akt_id: 4 });
  await show('Raum 1');
  const [first, second] = walk.shown()!.fragen;
  first.punkte = 0;
  await walk.updateFrage(first);
  expect([tree().slice(-18), await status()]).toEqual(['Raum 1 y, Raum 3 r', '1/6/2']);

  await db.query({
    sql: 'DELETE FROM vrk_zustandsbewertung_questions WHERE punkte < 0',
    parameters: [],
  });
  await open();
  expect([tree().slice(-18), await status()]).toEqual(['Raum 1 y, Raum 3 r', '1/6/2']);
  await show('Raum 1');
  await walk.deactivatefrage(walk.shown()!.fragen.find(({ id }) => id === second.id)!);
  expect([tree().slice(-18), await status()]).toEqual(['Raum 1 y, Raum 3 r', '1/5/2']);
  await steps.changekat(3, 31);
  await show('Raum 1');
  await rateAll({ punkte: 2 });
  expect(tree()).toBe('Altbau g, Neubau r, EG g, OG r, Raum 1 g, Raum 3 r');
  expect([await status(), await status('vrk_aktivitaeten')]).toEqual(['2/5/2', '2/5/2']);
});

it.each([
  ['raum', 'Raum 1', { raum_id: 1 }],
  ['anlage', 'Kessel', { anlage_id: 1 }],
])('an unrated question of a %s with a measure still counts after a download', async (...args) => {
  const [zb_typ, name, at] = args;
  await open({ zb_typ, elemente: '["1"]' });
  await show(name);
  await rateAll({ punkte: 2 });
  await steps.changekat(3, 31);
  await show(name);
  const measure = { aid: ZB, mn_art: 'zb', quest_id: 9, ...at };
  await insert(db, 'vrk_massnahmen', measure, measure);
  await walk.updateStatus();
  const before = [tree(), await status()];
  expect(tree()).toContain(`${name} y`);

  await rows('DELETE FROM vrk_zustandsbewertung_questions WHERE punkte < 0');
  await db.query(restoreBlankAnswers([ZB]));
  await open();
  expect([tree(), await status()]).toEqual(before);
  await db.query(restoreBlankAnswers([ZB]));
  expect(await rows('SELECT 1 FROM vrk_zustandsbewertung_questions')).toHaveLength(3);
});

it('an installation is done though other categories were passed on the way to its own', async () => {
  await open({ zb_typ: 'anlage', elemente: '["2"]' });
  await show('Pumpe');
  await steps.changekat(3, 31);
  await show('Pumpe');
  expect([tree().slice(-7), await status()]).toEqual(['Pumpe r', '0/3/1']);
  await rateAll({ punkte: 2 });
  expect([tree().slice(-7), await status()]).toEqual(['Pumpe g', '1/1/1']);
});

it('a room is done with the questions of its own kind, and with all others that were begun', async () => {
  await open({ zb_typ: 'raum', elemente: '["1","3"]' });
  const state = async () => [tree().slice(-18), await status()];
  await show('Raum 1');
  await rateAll({ punkte: 2 });
  expect(await state()).toEqual(['Raum 1 g, Raum 3 r', '2/5/2']);
  await show('Raum 3');
  await rateAll({ punkte: 2 });
  expect(await state()).toEqual(['Raum 1 g, Raum 3 y', '4/5/2']);
  await steps.changekat(3, 31);
  await show('Raum 3');
  await rateAll({ punkte: 2 });
  expect(await state()).toEqual(['Raum 1 g, Raum 3 g', '5/5/2']);
});

it('a building counts with the whole template, but for what is hidden there', async () => {
  await open({ zb_typ: 'gebaeude', jein: 1 });
  await show('Neubau');
  await rateAll({ jein: 'nein' });
  expect([tree(), await status()]).toEqual(['Altbau r, Neubau y', '2/3/1']);
  await steps.changekat(3, 31);
  await show('Neubau');
  await rateAll({ jein: 'ja' });
  expect([tree(), await status()]).toEqual(['Altbau r, Neubau g', '3/3/1']);
  await walk.deactivatefrage(walk.shown()!.fragen[0]);
  expect([tree(), await status()]).toEqual(['Altbau r, Neubau g', '2/2/1']);
  expect(steps.lists[3]().map(({ cls }) => cls)).toEqual(['gc', 'rc']);
});

it('an object is rated as a whole', async () => {
  await open({ zb_typ: 'objekt' });
  await show('Kita');
  await rateAll({ punkte: 2 });
  expect(tree()).toBe('Kita y');
  expect(await rows('SELECT objekt_id, raum_id FROM vrk_zustandsbewertung_questions')).toEqual([
    { objekt_id: 3, raum_id: 0 },
    { objekt_id: 3, raum_id: 0 },
  ]);
});

it('an element that was only looked at stays one of the assessment', async () => {
  await open({ zb_typ: 'anlage', elemente: '["1","2"]' });
  await show('Kessel');
  await show('Pumpe');
  expect(await rows('SELECT anlage_id FROM vrk_zustandsbewertung_detail')).toEqual([
    { anlage_id: 1 },
    { anlage_id: 2 },
  ]);
  expect(await rows('SELECT DISTINCT anlage_id FROM vrk_zustandsbewertung_questions')).toEqual([
    { anlage_id: 2 },
  ]);
});

it('a hidden question keeps its measures', async () => {
  await open({ zb_typ: 'raum', elemente: '["1"]' });
  await insert(db, 'vrk_massnahmen', { aid: ZB, mn_art: 'zb', raum_id: 1, stufe: 30, quest_id: 5 });
  await show('Raum 1');
  const [frage] = walk.shown()!.fragen;
  expect((await walk.attachedTo(frage)).massnahmen).toEqual([]);
  await walk.deactivatefrage(frage);
  expect(await rows('SELECT quest_id FROM vrk_massnahmen')).toEqual([{ quest_id: 5 }]);
});
