import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';

import { testDatabase } from '../../../testing/database';
import { provideFiles } from '../../../testing/files';
import { insertQuickCheck, QC } from '../../../testing/quick-check';
import { insert } from '../../../testing/rows';
import { Store } from '../../platform/store';
import type { DbService } from '../../services/db/db.service';
import type { NewRow, TableName } from '../../services/db/schema';
import { qb } from '../../services/db/statements';
import { makeAnswers } from '../../services/evaluation/answers/answers';
import type { Frage } from '../../services/evaluation/answers/question';
import { ElementWalk } from '../../services/evaluation/walk/element-walk';
import { NewIds } from '../../services/places/sync/new-ids.service';
import { loadQC, specialCheck } from './qc-check';

let db: DbService;
let walk: ElementWalk;

const TEXTS = { nobuilding: 'kein Gebäude', nocategory: 'keine Kategorie' };

async function open(given: Partial<NewRow<'vrk_raumbuch_quickcheck'>> = {}): Promise<void> {
  await insertQuickCheck(db, given);
  await walk.open(specialCheck((await loadQC(db, QC))!, TEXTS));
}

/** Shows a room, whose rows the question box makes then. */
async function show(name: string): Promise<readonly Frage[]> {
  await walk.fragenladen(walk.itemList().find((node) => node.name === name)!);
  const { evaluated, fragen } = walk.shown()!;
  await makeAnswers(db, evaluated, fragen);
  await walk.updateStatus();
  return fragen;
}

const rate = (frage: Frage, punkte: number) => {
  frage.punkte = punkte;
  return walk.updateFrage(frage);
};

const rows = async (table: TableName) =>
  (await db.query<Record<string, unknown>>({ sql: `SELECT * FROM ${table}`, parameters: [] })).rows;
const colours = () => walk.itemList().map(({ name, cls }) => `${name} ${cls[0]}`);
const status = async () => {
  await walk.updateStatus();
  const [{ ctaf, totf, totu }] = await rows('vrk_raumbuch_quickcheck');
  return [ctaf, totf, totu];
};

beforeEach(() => {
  TestBed.configureTestingModule({
    providers: [ElementWalk, provideFiles(), provideTranslateService()],
  });
  db = testDatabase();
  walk = TestBed.inject(ElementWalk);
});

it.each<[string, Partial<NewRow<'vrk_raumbuch_quickcheck'>>, string]>([
  ['all rooms of its categories', {}, 'Altbau Neubau EG OG Raum 1 Raum 2 Raum 3'],
  ['the rooms of its sample', { maxanzahl: 1, elemente: '["2"]' }, 'Altbau Neubau EG Raum 2'],
  ['installations', { typ: 'anlage' }, 'kein Gebäude Altbau Neubau Büro Büro Kessel Pumpe'],
  [
    'a sample of them',
    { typ: 'anlage', maxanzahl: 1, elemente: '[1]' },
    'Altbau Neubau Büro Kessel',
  ],
])('offers %s', async (_, given, expected) => {
  await open(given);
  expect(
    walk
      .itemList()
      .map(({ name }) => name)
      .join(' '),
  ).toBe(expected);
  expect(walk.shown()).toBeUndefined();
});

it('counts each answer at once, up to the activity of the check', async () => {
  await open({ akt_id: 4 });
  await insert(db, 'vrk_aktivitaeten', { akt_id: 4 });
  const [first, second] = await show('Raum 1');
  expect(await status()).toEqual([0, 2, 1]);
  await rate(first, 0);
  expect(colours()).toEqual([
    'Altbau y',
    'Neubau r',
    'EG y',
    'OG r',
    'Raum 1 y',
    'Raum 2 r',
    'Raum 3 r',
  ]);
  await rate(second, 2);
  expect(colours().slice(2, 6)).toEqual(['EG y', 'OG r', 'Raum 1 g', 'Raum 2 r']);
  await rate(second, -1);
  await walk.deactivatefrage(second);
  expect(colours()[4]).toBe('Raum 1 g');
  expect(await status()).toEqual([1, 1, 1]);
  expect((await rows('vrk_aktivitaeten'))[0]).toMatchObject({ ctaf: 1, totf: 1, totu: 1 });
});

it('two quick taps show the second element, and an answer stays with the first', async () => {
  await open();
  const [frage] = await show('Raum 1');
  const [, , , , , b, c] = walk.itemList();
  frage.punkte = 1;
  await Promise.all([walk.updateFrage(frage), walk.fragenladen(b), walk.fragenladen(c)]);
  expect(walk.shown()!.node.name).toBe('Raum 3');
  expect(walk.shown()!.fragen.map(({ id }) => id)).toEqual([9]);
  expect(await rows('vrk_raumbuch_questions')).toMatchObject([
    { raum_id: 1, quest_id: 5, punkte: 1, tech_id: 30 },
    { raum_id: 1, quest_id: 7, punkte: -1 },
  ]);
  expect(TestBed.inject(Store).get('lastqcraum')).toBe('3');
  // nothing was made for the element in between
  expect(await rows('vrk_raumbuch_quickcheck_detail')).toHaveLength(2);
});

it.each<[string, (fragen: readonly Frage[]) => unknown, stays: boolean]>([
  ['only looked at', () => undefined, false],
  ['rated with 0', ([frage]) => rate(frage, 0), true],
  [
    'with a remark on a question',
    ([frage]) => ((frage.bemerkung = "Tür 'Nord'"), walk.updateFrage(frage)),
    true,
  ],
  ['with a main remark', () => walk.changebem(walk.shown()!.header, 'Leer'), true],
  ['with a hidden question', ([frage]) => walk.deactivatefrage(frage), true],
  [
    'with a question hidden and shown again',
    async ([frage]) => {
      await walk.deactivatefrage(frage);
      await walk.deactivatefrage(frage);
    },
    false,
  ],
  [
    'with an exchanged question',
    async ([frage]) => walk.exchange(frage, (await walk.replacementsOf(frage))[0]),
    true,
  ],
  [
    'with a measure',
    () => insert(db, 'vrk_massnahmen', { aid: QC, mn_art: 'QuickCheck', raum_id: 1 }),
    true,
  ],
])('leaves an element %s', async (_, enter, stays) => {
  await open();
  await enter(await show('Raum 1'));
  await show('Raum 2');
  const left = (await rows('vrk_raumbuch_questions')).filter(({ raum_id }) => raum_id === 1);
  expect(left).toHaveLength(stays ? 2 : 0);
  const headers = await rows('vrk_raumbuch_quickcheck_detail');
  expect(headers.some(({ raum_id }) => raum_id === 1)).toBe(stays);
});

it('counts all rooms of its sample from the first opening, and keeps those only looked at', async () => {
  await open({ maxanzahl: 2, elemente: '[1,2]' });
  const [{ ctaf, totf, totu }] = await rows('vrk_raumbuch_quickcheck');
  expect([ctaf, totf, totu]).toEqual([0, 4, 2]);
  await show('Raum 1');
  await show('Raum 2');
  await walk.lastItemReinigen();
  expect(await rows('vrk_raumbuch_questions')).toEqual([]);
  expect(await rows('vrk_raumbuch_quickcheck_detail')).toMatchObject([
    { raum_id: 1 },
    { raum_id: 2 },
  ]);
});

it('leaves out rooms that are out of use by now, unless somebody has begun with them', async () => {
  await open();
  await rate((await show('Raum 1'))[0], 1);
  await db.query({ sql: 'UPDATE vrk_raumbuch SET archiviert = 1 WHERE id < 3', parameters: [] });
  await walk.open(specialCheck((await loadQC(db, QC))!, TEXTS));
  expect(walk.itemList().map(({ name }) => name)).toEqual([
    ...['Altbau', 'Neubau', 'EG', 'OG', 'Raum 1', 'Raum 3'],
  ]);
});

it('is loading from the tap until the questions are there, or cannot be read', async () => {
  await open();
  const [, , , , , b, c] = walk.itemList();
  const both = Promise.all([walk.fragenladen(b), walk.fragenladen(c)]);
  expect(walk.loading()).toBe(true);
  await both;
  expect(walk.loading()).toBe(false);
  await db.query({ sql: 'DROP TABLE vrk_questions', parameters: [] });
  await expect(walk.fragenladen(b)).rejects.toThrow();
  expect(walk.loading()).toBe(false);
});

it('keeps the first answer to an element when it comes while the next one loads', async () => {
  await open();
  const [frage] = await show('Raum 1');
  const { header } = walk.shown()!;
  await Promise.all([walk.fragenladen(walk.itemList()[5]), rate(frage, 1)]);
  expect(walk.shown()!.node.name).toBe('Raum 2');
  expect((await rows('vrk_raumbuch_questions'))[0]).toMatchObject({ raum_id: 1, punkte: 1 });
  await walk.changebem(header, 'Leer');
  expect((await rows('vrk_raumbuch_quickcheck_detail')).map(({ bemerkung }) => bemerkung)).toEqual([
    'Leer',
    '',
  ]);
});

it('hides a question with all that was entered for it, and no other one', async () => {
  await open();
  const [frage, other] = await show('Raum 1');
  const measure = { aid: QC, mn_art: 'QuickCheck', raum_id: 1 };
  await insert(
    db,
    'vrk_massnahmen',
    { ...measure, quest_id: 5 },
    { ...measure, quest_id: 7 },
    { ...measure, quest_id: 5, raum_id: 2 },
    // the server would keep it
    { ...measure, quest_id: 5, online_id: 60 },
  );
  await insert(db, 'vrk_stoerung', { ref_id: QC, raum_id: 1, quest_id: 5 });
  await rate(frage, 2);
  expect(await walk.attachedTo(frage)).toMatchObject({
    massnahmen: [1],
    kept: 1,
    stoerungen: [1],
  });
  await walk.deactivatefrage(frage);
  expect(frage).toMatchObject({ disabled: true, punkte: -1 });
  expect(await rows('vrk_massnahmen')).toMatchObject([{ id: 2 }, { id: 3 }, { id: 4 }]);
  expect(await rows('vrk_stoerung')).toEqual([]);
  expect((await rows('vrk_raumbuch_quickcheck_detail'))[0]['quest_hide']).toBe('["5"]');
  expect((await walk.attachedTo(other)).massnahmen).toEqual([2]);

  // after an upload and a download its blank row is gone
  await db.query({ sql: 'DELETE FROM vrk_raumbuch_questions WHERE quest_id = 5', parameters: [] });
  await show('Raum 2');
  expect((await show('Raum 1')).map(({ disabled }) => disabled)).toEqual([true, false]);
});

it('puts another question in the place of one, for this element alone', async () => {
  await open();
  const [frage] = await show('Raum 1');
  const offered = await walk.replacementsOf(frage);
  expect(offered.map(({ id }) => id)).toEqual([6]);
  await walk.exchange(frage, offered[0]);
  expect(frage).toMatchObject({ id: 6, name: 'Frage 6', punkte: -1 });
  await rate(frage, 1);
  expect(await walk.replacementsOf(frage)).toEqual([]);
  expect((await show('Raum 2')).map(({ id }) => id)).toEqual([5, 7]);
  expect((await show('Raum 1')).map(({ id, punkte }) => [id, punkte])).toEqual([
    [6, 1],
    [7, -1],
  ]);
});

it('is not done while questions are open whose blank rows stayed on the server', async () => {
  await open();
  const place = { quickcheck_id: QC, raum_id: 1, tech_id: 30, punkte: 2 };
  await insert(db, 'vrk_raumbuch_questions', { ...place, quest_id: 5 });
  await walk.open(specialCheck((await loadQC(db, QC))!, TEXTS));
  expect(colours()[4]).toBe('Raum 1 y');
  expect(await status()).toEqual([1, 2, 1]);
});

it('goes on with an element that got its id of the server meanwhile', async () => {
  await open();
  const [frage] = await show('Raum 1');
  await rate(frage, 1);
  const room = await db.query(qb.selectFrom('vrk_raumbuch').selectAll().where('id', '=', 1));
  await TestBed.inject(NewIds).take(
    { kind: 'raeume', rows: room.rows },
    [{ altID: 1, neuID: 77 }],
    { tosend: false },
  );
  await walk.open(specialCheck((await loadQC(db, QC))!, TEXTS));
  const { evaluated, fragen } = walk.shown()!;
  expect([evaluated.itemref, fragen[0].punkte]).toEqual([77, 1]);
  await rate(fragen[0], 2);
  await show('Raum 2');
  expect((await rows('vrk_raumbuch_questions'))[0]).toMatchObject({ raum_id: 77, punkte: 2 });
});

it('shows again what is stored when an answer cannot be', async () => {
  await open();
  const [frage] = await show('Raum 1');
  await rate(frage, 1);
  await db.query({
    sql: `CREATE TRIGGER full BEFORE UPDATE ON vrk_raumbuch_questions
      BEGIN SELECT raise(ABORT, 'full'); END`,
    parameters: [],
  });
  await expect(rate(frage, 2)).rejects.toThrow('full');
  expect(frage.punkte).toBe(1);
});
