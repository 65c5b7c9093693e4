import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';

import { testDatabase } from '../../../../testing/database';
import { provideFiles } from '../../../../testing/files';
import { insertQuickCheck } from '../../../../testing/quick-check';
import { insert } from '../../../../testing/rows';
import { Store } from '../../../platform/store';
import type { DbService } from '../../../services/db/db.service';
import type { NewRow, TableName } from '../../../services/db/schema';
import { qb } from '../../../services/db/statements';
import type { PlaceKind } from '../../../services/elements/kinds';
import { makeAnswers } from '../../../services/evaluation/answers/answers';
import type { Frage } from '../../../services/evaluation/answers/question';
import { ElementWalk } from '../../../services/evaluation/walk/element-walk';
import { NewIds } from '../../../services/places/sync/new-ids.service';
import { loadQS } from '../qs-check';
import { categoriesOf, type RatingKind, ratingOf } from './qs-ratings';

const QS = 5;
const RB = 70;
const TB = 71;
const TEXTS = { nobuilding: 'kein Gebäude', nocategory: 'keine Kategorie' };

let db: DbService;
let walk: ElementWalk;

beforeEach(async () => {
  TestBed.configureTestingModule({
    providers: [ElementWalk, provideFiles(), provideTranslateService()],
  });
  db = testDatabase();
  walk = TestBed.inject(ElementWalk);
  // for its rooms, installations and questions
  await insertQuickCheck(db);
  await insert(
    db,
    'vrk_anlagen_teile',
    { id: 1, anlage_id: 2, bezeichnung: 'Motor', tech_id: 99 },
    { id: 2, anlage_id: 1, bezeichnung: 'Brenner' },
  );
  await insert(db, 'vrk_raumbuch_bewertung', { id: RB, audit_id: QS });
  await insert(db, 'vrk_anlagen_bewertungen', { id: TB, audit_id: QS, typ: 'betrieb' });
  await insert(db, 'vrk_aktivitaeten', { akt_id: 4 });
  await insert(db, 'vrk_audits', {
    id: QS,
    objekt_id: 3,
    akt_id: 4,
    rb: 1,
    cat_last: JSON.stringify([
      { id: 1, level: 1, ref: 0 },
      { id: '20', level: 2, ref: '1' },
      { id: 30, level: 3, ref: 20 },
      { id: 31, level: 3, ref: 20 },
      { id: 2, level: 1, ref: 0 },
      { id: 40, level: 2, ref: 2 },
    ]),
    quest_last: '{"1":[{"id":"5"},{"id":7},{"id":9}]}',
  });
});

async function open(typ: RatingKind, given: Partial<NewRow<'vrk_audits'>> = {}): Promise<void> {
  await db.query(qb.updateTable('vrk_audits').set({ id: QS, ...given }));
  await walk.open((await ratingOf(db, typ, (await loadQS(db, QS))!, TEXTS))!);
}

/** Shows an element, whose rows the question box makes then. */
async function show(name: string): Promise<readonly Frage[]> {
  await walk.fragenladen(walk.itemList().find((node) => node.name === name)!);
  const { evaluated, fragen } = walk.shown()!;
  await makeAnswers(db, evaluated, fragen);
  await walk.updateStatus();
  return fragen;
}

const answer = (frage: Frage, given: Partial<Frage>) => {
  Object.assign(frage, given);
  return walk.updateFrage(frage);
};

const rows = async (table: TableName) =>
  (await db.query<Record<string, unknown>>({ sql: `SELECT * FROM ${table}`, parameters: [] })).rows;
const colours = () =>
  walk
    .itemList()
    .map(({ name, cls }) => `${name} ${cls[0]}`)
    .join(', ');

it.each<[RatingKind, expected: string]>([
  ['rb', 'Altbau 0, Neubau 0, EG 1, OG 2, Raum 1 11, Raum 2 11, Raum 3 12'],
  [
    'tb',
    'kein Gebäude 0, Altbau 0, Neubau 0, Büro 1, Büro 0, Kessel 1, Pumpe 2, Brenner 1, Motor 2',
  ],
])('%s: offers what lies in the categories of the check', async (typ, expected) => {
  await open(typ);
  const nodes = walk.itemList();
  expect(nodes.map(({ name, ref }) => `${name} ${ref}`).join(', ')).toBe(expected);
  expect(walk.shown()).toBeUndefined();
});

it.each<[RatingKind, begun: string, left: string]>([
  ['rb', 'Raum 1', 'Altbau, Neubau, EG, Raum 1'],
  ['tb', 'Motor', 'kein Gebäude, Altbau, Neubau, Büro, Pumpe, Motor'],
])('%s: shows what is out of use by now only where it was begun', async (typ, begun, left) => {
  await open(typ);
  await answer((await show(begun))[0], { punkte: 1 });
  await db.query(qb.updateTable('vrk_raumbuch').set({ archiviert: 1 }));
  await db.query(qb.updateTable('vrk_anlagen').set({ archiviert: 1 }));
  await open(typ);
  const names = walk.itemList().map(({ name }) => name);
  expect(names.join(', ')).toBe(left);
});

it('knows no part without its row, and offers only its own categories for new rooms', async () => {
  await db.query(qb.deleteFrom('vrk_raumbuch_bewertung'));
  const check = (await loadQS(db, QS))!;
  expect(await ratingOf(db, 'rb', check, TEXTS)).toBeUndefined();
  expect(categoriesOf(check, 'rb')).toEqual([1, 20, 30, 31]);
  expect(categoriesOf(check, 'tb')).toEqual([]);
});

it('tells part, menu and activity how far it is; components count beside their installation', async () => {
  await open('tb');
  const [first, second] = await show('Pumpe');
  await answer(first, { punkte: 0 });
  await answer(second, { punkte: 2 });
  expect(colours()).toContain('kein Gebäude y, Altbau r, Neubau r, Büro r, Büro y');
  // it is asked what its installation is
  const [motor, hidden] = await show('Motor');
  await answer(motor, { punkte: 1 });
  await walk.deactivatefrage(hidden);
  expect(colours()).toContain('kein Gebäude g');
  const status = { ctaf: 3, totf: 3, totu: 2 };
  expect(await rows('vrk_anlagen_bewertungen')).toMatchObject([status]);
  expect(await rows('vrk_aktivitaeten')).toMatchObject([status]);
  const place = { aid: QS, bewertung_id: TB };
  expect(await rows('vrk_betrieb_questions')).toMatchObject([
    { ...place, anlage_id: 2, teil_id: 0, questid: 5, punkte: 0 },
    { ...place, anlage_id: 2, teil_id: 0, questid: 7, punkte: 2 },
    { ...place, anlage_id: 0, teil_id: 1, questid: 5, punkte: 1 },
    { ...place, anlage_id: 0, teil_id: 1, questid: 7, punkte: -1, hide: 1 },
  ]);
});

it('counts yes and no, whatever points the server has', async () => {
  await open('rb', { jein: 1 });
  const [first, second] = await show('Raum 1');
  await db.query(qb.updateTable('vrk_reinigung_questions').set({ punkte: 0 }));
  await walk.updateStatus();
  expect(colours()).toContain('Raum 1 r');
  await answer(first, { jein: 'ja' });
  await answer(second, { jein: 'nein' });
  expect(colours()).toContain('Raum 1 g');
});

it.each<[string, (fragen: readonly Frage[]) => unknown, stays: boolean]>([
  ['only looked at', () => undefined, false],
  ['with a main remark', () => walk.changebem(walk.shown()!.header, "Tür 'Nord'"), true],
  ['with a hidden question', ([frage]) => walk.deactivatefrage(frage), true],
  [
    'with an exchanged question',
    async ([frage]) => walk.exchange(frage, (await walk.replacementsOf(frage))[0]),
    true,
  ],
  [
    'with a measure',
    () => insert(db, 'vrk_massnahmen', { aid: QS, mn_art: 'Reinigung', raum_id: 1 }),
    true,
  ],
])('leaves a room %s', async (_, enter, stays) => {
  await open('rb');
  await enter(await show('Raum 1'));
  await show('Raum 3');
  const left = (await rows('vrk_reinigung_questions')).filter(({ raum_id }) => raum_id === 1);
  expect(left).toHaveLength(stays ? 2 : 0);
  const headers = await rows('vrk_raum_reinigung');
  expect(headers.map(({ raum_id }) => raum_id)).toEqual(stays ? [1, 3] : [3]);
});

it('keeps an exchanged question in the answers alone, and offers the old one again', async () => {
  await db.query(qb.updateTable('vrk_questions').set({ fotopflicht: 1 }).where('id', '=', 6));
  await open('rb');
  const [frage] = await show('Raum 1');
  expect(frage.fpf).toBe(0);
  await walk.exchange(frage, (await walk.replacementsOf(frage))[0]);
  expect(frage).toMatchObject({ id: 6, fpf: 1 });
  expect((await show('Raum 2')).map(({ id }) => id)).toEqual([5, 7]);
  const [again, other] = await show('Raum 1');
  expect([again.id, other.id]).toEqual([6, 7]);
  const [old] = await walk.replacementsOf(again);
  expect(old.id).toBe(5);
  await walk.exchange(again, old);
  expect((await show('Raum 1')).map(({ id }) => id)).toEqual([5, 7]);
});

// Installation 2 is the pump, component 2 the burner.
it.each<[PlaceKind, shown: string]>([
  ['anlagen', 'Brenner'],
  ['teile', 'Brenner'],
])('goes on with a component after %s got new ids', async (kind, shown) => {
  await open('tb');
  await answer((await show(shown))[0], { punkte: 1 });
  const table = kind === 'anlagen' ? 'vrk_anlagen' : 'vrk_anlagen_teile';
  const { rows: found } = await db.query(qb.selectFrom(table as 'vrk_anlagen').selectAll());
  const sent = found.filter(({ id }) => id === 2);
  const modes = { tosend: false };
  await TestBed.inject(NewIds).take({ kind, rows: sent }, [{ altID: 2, neuID: 77 }], modes);
  await open('tb');
  expect(walk.shown()!.node.name).toBe(shown);
  expect(walk.shown()!.fragen[0].punkte).toBe(1);
  expect(TestBed.inject(Store).get('lasttechnik')).toBe(kind === 'teile' ? '77' : '2');
});
