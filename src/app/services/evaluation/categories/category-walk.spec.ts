import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';

import { testDatabase } from '../../../../testing/database';
import { provideFiles } from '../../../../testing/files';
import { insert } from '../../../../testing/rows';
import type { DbService } from '../../db/db.service';
import type { NewRow, TableName } from '../../db/schema';
import { qb } from '../../db/statements';
import { makeAnswers } from '../answers/answers';
import { notePhotosThere } from '../answers/photos-there';
import type { Frage } from '../answers/question';
import { addDuplicate, nameCategory } from './category-changes';
import type { CategoryCheck } from './category-check';
import { CategoryWalk } from './category-walk';
import { hideCategory } from './hide-category';

const CHECK = 8;
const GENERAL: CategoryCheck = {
  typ: 'qs',
  check: CHECK,
  objekt_id: 3,
  akt_id: 4,
  auditart: 1,
  rule: { jein: false, qsfotobemerkungverpflichten: true, frageergebnisfail: [0] },
};
const QUESTIONNAIRE: CategoryCheck = {
  ...GENERAL,
  typ: 'fk',
  akt_id: 0,
  rule: { ...GENERAL.rule, qsfotobemerkungverpflichten: false, frageergebnisfail: [] },
};

let db: DbService;
let walk: CategoryWalk;

/** Category 30 asks 5 and 7, 31 asks 9 and needs a photo; 6 is for kind 2, and 8 for any kind. */
async function insertCheck(given: Partial<NewRow<'vrk_audits'>> = {}): Promise<void> {
  await insert(
    db,
    'vrk_categories',
    { id: 1, level: 1, name: 'Dienste', pos: 1 },
    { id: 20, level: 2, ref: 1, name: 'Reinigung', pos: 1 },
    { id: 30, level: 3, ref: 20, name: 'Personal', pos: 1 },
    { id: 31, level: 3, ref: 20, name: 'Nachweise', pos: 2 },
  );
  const question = (id: number, ref: number) => ({ id, ref, pos: id, name: `Frage ${id}` });
  await insert(
    db,
    'vrk_questions',
    question(5, 30),
    { ...question(6, 30), art: 2 },
    question(7, 30),
    { ...question(8, 30), fotopflicht: 1 },
    { ...question(9, 31), fotopflicht: 1 },
  );
  const level = (id: number | string, level: number, fragen = 0) => ({ id, level, fragen });
  const cat_last = JSON.stringify([
    level(1, 1),
    level('20', 2),
    { ...level('30', 3, 2), gewichtung: '1' },
    level(31, 3, 1),
  ]);
  const quest_last = JSON.stringify({ 1: [{ id: '5' }, { id: 7, x: 1 }, { id: 9 }] });
  await insert(db, 'vrk_aktivitaeten', { akt_id: 4 });
  await insert(db, 'vrk_audits', {
    id: CHECK,
    name: 'Jahresprüfung',
    objekt_id: 3,
    cat_last,
    quest_last,
    quest_hide: '[]',
    cat_lastfk: cat_last,
    quest_lastfk: quest_last,
    ...given,
  });
}

/** What the question box does when it draws them. */
async function drawn(): Promise<readonly Frage[]> {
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
const check = async () => (await rows('vrk_audits'))[0];
const status = async () => {
  const { cta, total } = await check();
  return [cta, total];
};
const shown = () => `${walk.aktuell()?.name}${walk.aktuell()?.dname}`;
const fragen = () => walk.shown()!.fragen.map(({ id }) => id);

async function double(name: string): Promise<number> {
  const node = walk.aktuell()!;
  return walk.change(
    (tx) => addDuplicate(tx, CHECK, node.id, { name, fragen: walk.fragenOf(node) }),
    (id) => id,
  );
}

beforeEach(async () => {
  TestBed.configureTestingModule({
    providers: [CategoryWalk, provideFiles(), provideTranslateService()],
  });
  db = testDatabase();
  walk = TestBed.inject(CategoryWalk);
  await insertCheck();
});

it('counts each answer at once, up to the activity, and finds it again', async () => {
  await walk.open(GENERAL);
  expect(await status()).toEqual([0, 0]);
  const [first, second] = await drawn();
  expect([shown(), fragen(), await status()]).toEqual(['Personal', [5, 7], [0, 3]]);
  await rate(first, 1);
  await rate(second, 2);
  expect(walk.itemList().map(({ cls }) => cls[0])).toEqual(['y', 'y', 'g', 'r']);
  expect(await status()).toEqual([2, 3]);
  expect((await rows('vrk_aktivitaeten'))[0]).toMatchObject({ ctaf: 2, totf: 3, totu: 1 });
  second.nichtrelevant = 1;
  await rate(second, -1);
  expect(await status()).toEqual([1, 2]);

  await walk.changekat(3, 31);
  await walk.open(GENERAL);
  expect(shown()).toBe('Nachweise');
  expect(walk.fragenOf({ id: 30, komp: -1 })).toMatchObject([
    { punkte: 1, punkte2: 1 },
    { punkte: -1, punkte2: '', nichtrelevant: 1 },
  ]);
});

it('stores an answer where it was asked, before its rows are there and whatever is shown', async () => {
  await walk.open(GENERAL);
  const [frage] = walk.shown()!.fragen;
  const stored = rate(frage, 2);
  await walk.changekat(3, 31);
  await stored;
  await drawn();
  expect(await rows('vrk_audit_questions')).toMatchObject([
    { questid: 5, punkte: 2 },
    { questid: 9, punkte: -1 },
  ]);
});

it('marks what lacks a photo or a remark, also after that came', async () => {
  await walk.open(GENERAL);
  const [frage] = await drawn();
  await rate(frage, 0);
  expect((await rows('vrk_audit_questions'))[0]['fail']).toBe(1);
  Object.assign(frage, { bilder: 1, bemerkung: "Tür 'Nord'" });
  await walk.updateFrage(frage);
  expect((await rows('vrk_audit_questions'))[0]).toMatchObject({
    fail: 0,
    bemerkung: "Tür 'Nord'",
  });

  await walk.changekat(3, 31);
  const [photo] = await drawn();
  await rate(photo, 2);
  expect(photo.fail).toBe(1);
  // a hidden question must not hold the check back
  await walk.deactivatefrage(photo);
  await walk.deactivatefrage(photo);
  expect((await rows('vrk_audit_questions'))[2]).toMatchObject({ fail: 0, punkte: -1 });
});

it('asks for no second photo of an answer that came with one, but for its remark', async () => {
  const stufen = JSON.stringify([{ color: 'red', pflicht: 1 }, 'green']);
  await db.query(qb.updateTable('vrk_audits').set({ stufen }));
  const came = { auditid: CHECK, jein: '', bemerkung: 'Kalk' };
  await insert(
    db,
    'vrk_audit_questions',
    { ...came, questid: 5, punkte: 0 },
    { ...came, questid: 7, punkte: 1 },
    { ...came, questid: 9, punkte: 1 },
  );
  await notePhotosThere(db, [CHECK]);
  await walk.open(GENERAL);
  const [poor, good] = walk.fragenOf({ id: 30, komp: -1 });
  const [demanding] = walk.fragenOf({ id: 31, komp: -1 });
  const fails = async (frage: Frage, given: Partial<Frage>) => {
    Object.assign(frage, given);
    await walk.updateFrage(frage);
    return frage.fail;
  };
  expect(await fails(poor, { bemerkung: 'Kalk, Rost' })).toBe(0);
  expect(await fails(poor, { bemerkung: '' })).toBe(1);
  expect(await fails(good, { punkte: 0 })).toBe(1);
  expect(await fails(demanding, { punkte: 2 })).toBe(0);
  await walk.deactivatefrage(demanding);
  await walk.deactivatefrage(demanding);
  expect(await fails(demanding, { punkte: 2 })).toBe(1);
});

it('asks the whole questionnaire when only the answered questions came back', async () => {
  await insert(db, 'vrk_audit_questionsfk', { auditid: CHECK, questid: 7, punkte: 2 });
  await walk.open(QUESTIONNAIRE);
  const [frage, other] = await drawn();
  expect([frage.punkte, other.punkte]).toEqual([-1, 2]);
  await rate(frage, 1);
  expect(await rows('vrk_audit_questionsfk')).toMatchObject([
    { questid: 7, punkte: 2 },
    { questid: 5, punkte: 1 },
  ]);
  expect(await status()).toEqual([2, 3]);
  expect((await rows('vrk_aktivitaeten'))[0]['totf']).toBe(0);
});

it('hides a question of a duplicate there alone, with what hangs on it', async () => {
  await walk.open(GENERAL);
  await drawn();
  const komp = await double('Nacht');
  expect(komp).toBe(1000000);
  expect([shown(), fragen()]).toEqual(['Personal[Nacht]', [5, 7]]);
  const [frage] = await drawn();
  await rate(frage, 2);
  const measure = { aid: CHECK, mn_art: 'ServiceCheck', stufe: 30, quest_id: 5 };
  const photo = { tp: 'fragenbilder', objekt_id: CHECK, lokalid: 5, pfad: 'x' };
  await insert(
    db,
    'vrk_massnahmen',
    { ...measure, stufe_dup: komp },
    { ...measure, stufe_dup: -1 },
  );
  await insert(
    db,
    'bilder_protokoll',
    { ...photo, onlineid: komp, fname: 'a.jpg' },
    { ...photo, onlineid: -1, fname: 'b.jpg' },
  );
  expect(await walk.attachedTo(frage)).toMatchObject({
    massnahmen: [1],
    fotos: [{ fname: 'a.jpg' }],
  });
  await walk.deactivatefrage(frage);
  expect(await rows('vrk_massnahmen')).toMatchObject([{ stufe_dup: -1 }]);
  expect(await rows('bilder_protokoll')).toMatchObject([{ fname: 'b.jpg' }]);
  expect((await check())['quest_hide']).toBe(`["5_duplikat_${komp}_"]`);
  expect(await status()).toEqual([0, 4]);

  await walk.open(GENERAL);
  const [hidden, origin] = [komp, -1].map((each) => walk.fragenOf({ id: 30, komp: each })[0]);
  expect([hidden.disabled, hidden.punkte, origin.disabled]).toEqual([true, -1, false]);
});

it('a new duplicate starts with all questions on, whatever its category hides', async () => {
  await walk.open(GENERAL);
  const [frage] = await drawn();
  await walk.deactivatefrage(frage);
  await double('');
  expect(walk.shown()!.fragen).toMatchObject([
    { id: 5, disabled: false },
    { id: 7, disabled: false },
  ]);
});

it('a new duplicate has nothing of an earlier one with its id that the server still names', async () => {
  await db.query({
    sql: `UPDATE vrk_audits SET quest_hide = '["5_duplikat_1000000_","7_duplikat_12_"]'`,
    parameters: [],
  });
  await walk.open(GENERAL);
  expect(await double('Nacht')).toBe(1000000);
  expect(walk.shown()!.fragen).toMatchObject([{ disabled: false }, { disabled: false }]);
  expect((await check())['quest_hide']).toBe('["7_duplikat_12_"]');
});

it('exchanges a question in its category or in a duplicate, for one of the kind of the check', async () => {
  await walk.open(GENERAL);
  await drawn();
  const komp = await double('Nacht');
  const [frage] = await drawn();
  const offered = await walk.replacementsOf(frage);
  expect(offered.map(({ id }) => id)).toEqual([8]);
  await walk.exchange(frage, offered[0]);
  expect(frage).toMatchObject({ id: 8, name: 'Frage 8', fpf: 1, punkte: -1 });
  await rate(frage, 1);
  expect(
    JSON.parse((await rows('vrk_audit_questions_dup_cat'))[0]['quest_last'] as string),
  ).toEqual([
    { qid: '8', pflicht: '0', fotopflicht: '1', question: 'Frage 8' },
    { qid: '7', pflicht: '0', fotopflicht: '0', question: 'Frage 7' },
  ]);

  await walk.changekat(3, 30);
  const [, origin] = walk.shown()!.fragen;
  await walk.exchange(origin, (await walk.replacementsOf(origin))[0]);
  expect(JSON.parse((await check())['quest_last'] as string)).toEqual({
    1: [{ id: '5' }, { id: 8, x: 1 }, { id: 9 }],
  });
  await walk.open(GENERAL);
  const asked = (each: number) => walk.fragenOf({ id: 30, komp: each }).map(({ id }) => id);
  expect([asked(-1), asked(komp)]).toEqual([
    [5, 8],
    [8, 7],
  ]);
});

describe('hides', () => {
  const hide = () => walk.change((tx) => hideCategory(tx, CHECK, walk.itemList(), walk.aktuell()!));

  beforeEach(async () => {
    await walk.open(GENERAL);
    for (const frage of await drawn()) await rate(frage, 1);
    const komp = await double('Nacht');
    await drawn();
    const measure = { aid: CHECK, mn_art: 'ServiceCheck', stufe: 30, quest_id: 0 };
    await insert(
      db,
      'vrk_massnahmen',
      { ...measure, stufe_dup: komp },
      { ...measure, stufe_dup: -1 },
      { ...measure, stufe: 31, stufe_dup: -1 },
    );
    await insert(db, 'vrk_mangel', { qs_id: CHECK, tech_id: 30 }, { qs_id: CHECK, tech_id: 31 });
    await walk.change((tx) => nameCategory(tx, CHECK, 30, 'Tag'));
  });

  it('a duplicate, with the last one also the name that told its category from them', async () => {
    await double('Vertretung');
    await hide();
    expect(shown()).toBe('Personal[Tag]');
    await walk.changekat(3, 30, 1000000);
    await hide();
    expect(shown()).toBe('Personal');
    expect(await rows('vrk_audit_questions_dup')).toEqual([]);
    expect(await rows('vrk_audit_questions')).toHaveLength(2);
    expect(await rows('vrk_massnahmen')).toMatchObject([{ id: 2 }, { id: 3 }]);
    expect(await rows('vrk_mangel')).toHaveLength(2);
    expect([(await check())['dupname'], await status()]).toEqual(['[]', [2, 3]]);
  });

  it('a category with its duplicates and all that was entered there, and the one above with the last', async () => {
    await walk.changekat(3, 30);
    await hide();
    expect([shown(), await status()]).toEqual(['Nachweise', [0, 1]]);
    expect(JSON.parse((await check())['cat_last'] as string)).toHaveLength(3);
    expect(await rows('vrk_audit_questions')).toEqual([]);
    expect(await rows('vrk_audit_questions_dup_cat')).toEqual([]);
    expect(await rows('vrk_massnahmen')).toMatchObject([{ id: 3 }]);
    expect(await rows('vrk_mangel')).toMatchObject([{ tech_id: 31 }]);
    await hide();
    expect(JSON.parse((await check())['cat_last'] as string)).toMatchObject([{ id: 1 }]);
    expect([walk.aktuell(), walk.lists[3]()]).toEqual([undefined, []]);
  });

  it('nothing, when one step fails', async () => {
    await walk.changekat(3, 30);
    await db.query({
      sql: `CREATE TRIGGER full BEFORE UPDATE ON vrk_audits BEGIN SELECT raise(ABORT, 'full'); END`,
      parameters: [],
    });
    await expect(hide()).rejects.toThrow('full');
    expect([shown(), (await rows('vrk_massnahmen')).length]).toEqual(['Personal[Tag]', 3]);
    expect(await rows('vrk_audit_questions')).toHaveLength(2);
  });
});

it('shows again what is stored when an answer or a hidden question cannot be', async () => {
  await walk.open(GENERAL);
  const [frage] = await drawn();
  await rate(frage, 1);
  await db.query({
    sql: `CREATE TRIGGER full BEFORE UPDATE ON vrk_audit_questions
      BEGIN SELECT raise(ABORT, 'full'); END`,
    parameters: [],
  });
  await expect(rate(frage, 2)).rejects.toThrow('full');
  expect(frage.punkte).toBe(1);
  await expect(walk.deactivatefrage(frage)).rejects.toThrow('full');
  expect([frage.punkte, frage.disabled, (await check())['quest_hide']]).toEqual([1, false, '[]']);
});
