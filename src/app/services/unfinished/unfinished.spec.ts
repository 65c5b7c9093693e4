import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../server/server';
import { hiding } from '../../../testing/hiding';
import { A, C, insertPlaces } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { Back } from '../back/back.service';
import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { NewIds } from '../places/sync/new-ids.service';
import { OverlaysService } from '../screen/overlays.service';
import { UploadRoad } from '../transfer/upload/upload-road.service';
import { endedForms } from './ended-forms';
import {
  type LeftForm,
  leftForms,
  type UnsavedForm,
  whereIn,
  withoutOpenForms,
} from './left-forms';
import { Unfinished } from './unfinished.service';

let server: TrialServer;
let db: DbService;
let unfinished: Unfinished;
let unsaved: boolean;
let hide: (hidden: boolean) => void;

const FAULT: UnsavedForm = {
  page: 'MstStoPage',
  kind: 'stoerungen',
  record_id: 0,
  name: 'Tür <b>klemmt</b>',
  opened: { typ: 'Raum' },
  where: whereIn({ objekt_id: A, geb_id: A, raum_id: A }),
  values: { beschreibung: 'Tür <b>klemmt</b>' },
};

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  await insertPlaces(db);
  hide = hiding();
  unfinished = TestBed.inject(Unfinished);
  await unfinished.start();
  unsaved = true;
});
afterEach(() => server.close());

const opened = (...forms: UnsavedForm[]) =>
  forms.forEach((form) => TestBed.inject(Back).add({ unsaved: () => unsaved, form: () => form }));

const stored = async () => {
  const { rows } = await db.query(qb.selectFrom('lokal_unfinished').select('name'));
  return rows.map(({ name }) => name);
};
const names = async () => (await leftForms(db)).map(({ name }) => name);

/** What the next start finds of these forms. */
async function ended(...forms: UnsavedForm[]): Promise<void> {
  opened(...forms);
  hide(true);
  await vi.waitFor(async () => expect(await stored()).toHaveLength(forms.length));
  await db.query({ sql: 'UPDATE lokal_unfinished SET hidden_at = 1', parameters: [] });
}

it('entries are stored soon after a touch and when the app is hidden, and only what nobody has saved', async () => {
  opened(FAULT);
  // a page that is loaded anew leaves no time for it
  document.dispatchEvent(new Event('input'));
  await vi.waitFor(async () => expect(await stored()).toEqual([FAULT.name]), 3000);
  // this run still has it
  expect(await unfinished.left()).toEqual([]);

  // the tap came before the screen went dark
  let end = () => {};
  const saved = unfinished.whileSaving(async () => {
    await db.query(withoutOpenForms);
    await new Promise<void>((resolve) => (end = resolve));
  });
  hide(true);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(await stored()).toEqual([]);
  // another form was saved
  end();
  await saved;
  await vi.waitFor(async () => expect(await stored()).toEqual([FAULT.name]));
  await unfinished.whileSaving(async () => (unsaved = false));
  await vi.waitFor(async () => expect(await stored()).toEqual([]));
});

it('the same form gets them back once, with the ids that places have by then', async () => {
  const room: UnsavedForm = {
    ...{ page: 'RListePage', kind: 'raeume', record_id: A, name: 'Flur', opened: {} },
    where: whereIn({ objekt_id: A, geb_id: A, geschoss: C }),
    fields: { 3: true },
    moved: true,
  };
  await ended(FAULT, room);
  const [rooms] = [{ kind: 'raeume', rows: [] } as const];
  const how = { tosend: false, deletespez: false };
  await TestBed.inject(NewIds).take(rooms, [{ altID: A, neuID: 77 }], how);
  await db.query({ sql: 'DELETE FROM vrk_raumbuch_gebaeude', parameters: [] });

  const taken: LeftForm[] = [];
  const resume = (form: UnsavedForm) =>
    unfinished.resume(form, ['objekt_id', 'raum_id'], (left) => taken.push(left));
  await resume(room);
  expect(taken).toEqual([]);
  await resume({ ...room, record_id: 77 });
  expect(taken).toMatchObject([{ fields: { 3: true }, moved: true, values: {} }]);
  expect(taken[0].where).toMatchObject({ objekt_id: A, gebaeude_id: 0, geschoss: C });

  await resume(FAULT);
  const same = { ...FAULT, where: whereIn({ objekt_id: A, raum_id: 77 }) };
  await resume({ ...same, opened: { typ: 'Raum', akt_id: 5 } });
  expect(taken).toHaveLength(1);
  await resume(same);
  expect(taken[1].values).toEqual(FAULT.values);
  expect(await names()).toEqual([]);
});

it('they outlive a new account database, and go with the account', async () => {
  await ended(FAULT);
  await db.resetDB(true);
  await db.createDB();
  expect(await names()).toEqual([FAULT.name]);
  await db.resetDBtotal();
  await db.createDB();
  expect(await names()).toEqual([]);
});

it('an upload that takes their record away asks first', async () => {
  await insert(db, 'vrk_stoerung', { id: 7, objekt_id: A });
  const defect: UnsavedForm = { ...FAULT, page: 'MstMglPage', kind: 'mangel', name: 'Riss' };
  const room: UnsavedForm = { ...FAULT, page: 'DaRaumePage', kind: 'raeume', name: 'Flur' };
  // it came with its assessment, and doesn't go up with it
  await insert(db, 'vrk_mangel', { id: 9, zb_id: 5 });
  const found = { ...defect, record_id: 9, name: 'Rost' };
  await ended({ ...FAULT, record_id: 7 }, { ...defect, opened: { ref_id: 5 } }, found, room);
  const asked: string[] = [];
  let answer = false;
  const ask = vi.spyOn(TestBed.inject(OverlaysService), 'confirm');
  ask.mockImplementation(async (text) => asked.push(text) > 0 && answer);
  const load = vi.fn().mockResolvedValue({
    pictures: [],
    records: async () => ({ count: 0, free: [] }),
  });
  const go = (lock: 'sto' | 'zb' | 'objekt', sent: object) =>
    TestBed.inject(UploadRoad).go({ text: '', lock, sends: async () => sent, load });

  await go('sto', { stoerungen: [8], objekte: [A], raeume: [A] });
  expect(asked).toEqual([]);
  expect(load).toHaveBeenCalledOnce();
  await go('sto', { stoerungen: [7] });
  expect(asked[0]).toContain('Störung: Tür &lt;b&gt;klemmt&lt;/b&gt;');
  expect(load).toHaveBeenCalledOnce();
  expect(await names()).toHaveLength(4);

  answer = true;
  await go('sto', { stoerungen: [7] });
  await go('zb', { zustandsbewertung: [5] });
  expect(await names()).toEqual(['Flur']);
  await go('objekt', { objekte: [A] });
  expect([asked.length, await names()]).toEqual([4, []]);
});

it('an upload asks for what was typed about a meter; with the whole stock only for what nobody can change then', async () => {
  const meter = { page: 'EnListePage', kind: 'energie', record_id: 7, opened: {} } as const;
  const form: UnsavedForm = { ...meter, name: 'Z-1', where: whereIn({}) };
  await ended(
    { ...form, part: 'reading' },
    { ...form, name: 'place', moved: true },
    { ...form, name: 'medium', values: { tech_id: 3 } },
  );
  const sends = async () => ({ energie: [7] });
  const asked = async () =>
    (await endedForms(db, { lock: 'energie', sends })).map(({ name }) => name);
  await insert(db, 'vrk_energie', { id: 7, online: 1 });
  expect(await asked()).toEqual(['Z-1', 'place', 'medium']);
  await insert(db, 'vrk_energie', { id: 8, online: 0 });
  expect(await asked()).toEqual(['place', 'medium']);
});
