import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';

import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import type { DbService } from '../../../services/db/db.service';
import { createStatement } from '../../../services/db/schema';
import { qb } from '../../../services/db/statements';
import { readLevels } from '../../../services/evaluation/answers/levels';
import { type Frage, newFrage } from '../../../services/evaluation/answers/question';
import { type EvaluationKind, EVALUATIONS } from '../../../services/evaluation/checks/kinds';
import { FragenComponent } from './fragen.component';

let db: DbService;

beforeEach(() => {
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  db = testDatabase();
});

const questions = (komp = 9, more: Partial<Frage> = {}): Frage[] =>
  [5, 7].map((id) => newFrage({ id, name: `Q${id}`, ref: 30, komp, ...more }));

const ROOM = { typ: 'rb', katref: 30, itemtyp: 'raum_id', itemref: 64, itemkompref: 9 } as const;
const SCALE = ['red', { color: 'orange', pflicht: 1 }, 'green'];

async function open(inputs: object) {
  const fixture = TestBed.createComponent(FragenComponent);
  const box = fixture.nativeElement as HTMLElement;
  const reported: string[] = [];
  fixture.componentInstance.do.subscribe(({ funktion }) => reported.push(funktion));
  /** What the box reports because of it. */
  const after = async (step: () => unknown) => {
    reported.length = 0;
    step();
    await fixture.whenStable();
    // behind everything that the box asked of the database
    for (let i = 0; i < 3; i++) await db.transaction(async () => undefined);
    await fixture.whenStable();
    return [...reported];
  };
  const set = (changed: object) =>
    after(() => {
      for (const [name, value] of Object.entries(changed))
        fixture.componentRef.setInput(name, value);
    });
  const tap = (selector: string, nr = 0) =>
    after(() => box.querySelectorAll<HTMLElement>(selector)[nr].click());
  const names = () => [...box.querySelectorAll('h2')].map((h2) => h2.textContent);
  const first = await set({ check: 8, variant: SCALE, ...inputs });
  return { box, after, set, tap, names, first };
}

it('has the status counted after new rows and each new drawing, not after an answer', async () => {
  const fragen = questions();
  const { set, tap, after, names, first } = await open({ ...ROOM, fragen });
  expect(first).toEqual(['update', 'update']);
  expect(await tap('[role=checkbox]')).toEqual(['updateFrage']);
  expect(await set({ itemref: 65, fragen: questions() })).toEqual(['update', 'update']);
  expect(await set({ itemref: 64, fragen })).toEqual(['update']);
  expect(await after(() => Object.assign(fragen[0], { id: 6, name: 'Q6' }))).toEqual(['update']);
  expect(names()).toEqual(['Q6', 'Q7']);

  // Between two categories the page has none for a moment.
  expect(await set({ katref: 0 })).toEqual([]);
  expect(names()).toEqual(['Q6', 'Q7']);
});

it('shows what the page changes after a dialog', async () => {
  const fragen = questions();
  const { box, after } = await open({ ...ROOM, fragen });
  const badge = () => box.querySelector('.photo')!.textContent.trim();
  expect(badge()).toBe('');
  await after(() => (fragen[0].bilder = 3));
  expect(badge()).toBe('3');
});

it('takes an answer back with a second tap', async () => {
  const [frage] = questions(-1, { punkte: 1 });
  const qs = { typ: 'qs', katref: 30, fragen: [frage], relevant: true };
  const { set, tap } = await open({ ...qs, qsfotobemerkungverpflichten: true });
  await tap('.level', 1);
  expect([frage.punkte, frage.fail]).toEqual([-1, 0]);
  await tap('.level', 1);
  expect([frage.punkte, frage.fail]).toEqual([1, 1]);
  await tap('.relevant');
  expect([frage.punkte, frage.nichtrelevant]).toEqual([-1, 1]);
  await tap('.relevant');
  expect(frage.nichtrelevant).toBe(0);

  await set({ jein: true });
  await tap('.nein');
  expect(frage.jein).toBe('nein');
  await tap('.nein');
  expect([frage.jein, frage.punkte]).toEqual(['', -1]);
});

it('offers no level that the scale lacks, and keeps the points of the others', async () => {
  const [frage] = questions();
  const variant = readLevels('{"0":"red","2":"green"}');
  const { box, tap } = await open({ ...ROOM, fragen: [frage], variant });
  const levels = [...box.querySelectorAll('.scale [role=checkbox]')];
  expect(levels.map((level) => level.textContent!.trim())).toEqual(['0', '2']);
  await tap('.scale [role=checkbox]', 1);
  expect(frage.punkte).toBe(2);
});

it.each([
  ['42', '42', 42],
  ['150', '100', 100],
  ['0100', '100', 100],
  ['', '', -1],
  ['12,5', '12,5'],
  ['-5', '-5'],
])('"%s" becomes "%s", and saves %s', async (typed, shown, saved?: number) => {
  const [frage] = questions(9, { punkte: 7, punkte2: 7 });
  const { box, after } = await open({ ...ROOM, fragen: [frage], fehlercheck: true });
  const field = box.querySelector('input')!;
  await after(() => {
    field.value = typed;
    field.dispatchEvent(new Event('input'));
  });
  expect(box.querySelector('.unsaved')).toBeTruthy();
  const refused = saved === undefined;
  const reported = await after(() => field.dispatchEvent(new Event('change')));
  expect(reported).toEqual(refused ? [] : ['updateFrage']);
  expect([field.value, frage.punkte]).toEqual([shown, saved ?? 7]);
  expect(!!box.querySelector('.unsaved')).toBe(refused);
  expect(box.textContent!.includes('HELPERS.QUESTIONS.whole')).toBe(refused);
});

it('takes a typed 0 that takes the place of the shown one', async () => {
  const [frage] = questions(9, { punkte2: 0 });
  const { box, after } = await open({ ...ROOM, fragen: [frage], fehlercheck: true });
  const field = box.querySelector('input')!;
  expect(await after(() => field.dispatchEvent(new Event('blur')))).toEqual([]);
  await after(() => field.dispatchEvent(new Event('input')));
  expect(await after(() => field.dispatchEvent(new Event('blur')))).toEqual(['updateFrage']);
  expect(frage.punkte).toBe(0);
});

it('saves a number for its own room when the next one comes or the app goes', async () => {
  const fragen = questions();
  const { box, after, set } = await open({ ...ROOM, fragen, fehlercheck: true });
  const field = box.querySelector('input')!;
  const enter = (text: string) =>
    after(() => {
      field.value = text;
      field.dispatchEvent(new Event('input'));
    });
  await enter('4');
  const hidden = () => document.dispatchEvent(new Event('visibilitychange'));
  expect(await after(hidden)).toEqual(['updateFrage']);
  await enter('5');
  expect(await set({ itemref: 65, fragen: questions() })).toContain('updateFrage');
  expect(fragen[0].punkte).toBe(5);
  expect(await after(() => field.dispatchEvent(new Event('change')))).toEqual([]);
});

it.each<[EvaluationKind, Partial<Frage>, string]>([
  ['qs', {}, 'bm photo mn tfrage deakt showtipp showkomm'],
  ['qs', { pf: 1 }, 'bm photo mn showtipp showkomm'],
  ['qs', { nichtrelevant: 1 }, 'bm photo mn showtipp showkomm'],
  ['qs', { disabled: true }, 'deakt'],
  ['fk', { kommentar: '' }, 'bm photo showtipp'],
  ['tb', {}, 'bm photo mn tfrage deakt showkomm'],
  ['qcn', {}, 'sto bm photo mn tfrage deakt showkomm'],
  ['zb', {}, 'bm mn deakt showkomm'],
])('%s with %o offers %s', async (typ, given, buttons) => {
  await insert(db, 'vrk_questions', { id: 5 });
  await insert(db, 'vrk_questions_tipps', { quest_id: 5 }, { quest_id: 5 });
  const fragen = questions(9, { kommentar: 'Sichtprüfung', ...given });
  const itemtyp = Object.keys(EVALUATIONS[typ].elements).at(-1);
  const { box } = await open({ ...ROOM, typ, itemtyp, fragen, sto: true });
  const shown = [...box.querySelector('.actions')!.children];
  expect(shown.map(({ classList }) => classList[1]).join(' ')).toBe(buttons);
});

it('shows no question whose answer would be written nowhere', async () => {
  await db.query(qb.schema.dropTable('vrk_reinigung_questions'));
  const { names, box, tap } = await open({ ...ROOM, fragen: questions() });
  expect(names()).toEqual(['HELPERS.QUESTIONS.failed']);
  expect(box.querySelector('section')).toBeNull();
  await db.query({ sql: createStatement('vrk_reinigung_questions'), parameters: [] });
  await tap('ion-button');
  expect(names()).toEqual(['Q5', 'Q7']);
});
