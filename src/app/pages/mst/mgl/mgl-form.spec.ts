import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { provideFiles } from '../../../../testing/files';
import { A } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { DateTimePickerComponent } from '../../../components/datum/datetimepicker.component';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { DialogService } from '../../../components/dialog/dialog.service';
import { SpezifikationenComponent } from '../../../components/spezifikationen/spezifikationen.component';
import { DbService } from '../../../services/db/db.service';
import { ToolsService } from '../../../services/state/tools.service';
import { MstMglEditPage } from './mgl-form.page';

const CONFIG = {
  techstruktur_mangel: '30',
  techstruktur_mangelgw: '31',
  mangelkats: '[{"id":"31","name":"Gewährleistung"},{"id":"32","name":"Sonstige"}]',
  arMangelStatus: '[{"id":"0","name":"offen"},{"id":"4","name":"abgelehnt"}]',
  gew_raid: '14',
};

let db: DbService;

beforeEach(async () => {
  vi.useFakeTimers({ now: new Date(2027, 2, 20, 14, 30), toFake: ['Date'] });
  TestBed.configureTestingModule({
    providers: [
      provideDatabase(),
      provideFiles(),
      provideIonicAngular(),
      provideTranslateService(),
      { provide: DialogRef, useValue: new DialogRef(() => undefined) },
    ],
  });
  db = TestBed.inject(DbService);
  const tools = TestBed.inject(ToolsService);
  tools.userId.set(1);
  tools.config.set(Object.entries(CONFIG).map(([key, value]) => ({ key, value })));
  await insert(
    db,
    'vrk_categories',
    { id: 31, name: 'Gewährleistung', spezmangel: '5' },
    { id: 32, name: 'Sonstige', spezmangel: '6' },
  );
  const field = { speztyp: 'mangel', typ: 'text' };
  await insert(
    db,
    'vrk_spezifikationen',
    { ...field, id: 5, name: 'Vertrag' },
    { ...field, id: 6, name: 'Melder' },
  );
});
afterEach(() => vi.useRealTimers());

async function open(inputs: Record<string, string | number>) {
  const fixture = TestBed.createComponent(MstMglEditPage);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  fixture.autoDetectChanges();
  const form = fixture.componentInstance;
  await vi.waitFor(() => expect(form['record']()).toBeTruthy());
  await fixture.whenStable();
  const spez: SpezifikationenComponent = form['spezChild']();
  return {
    record: () => form['record']()!,
    missing: () => form['missing'](),
    patch: form['patch'].bind(form),
    save: () => form['save'](),
    photos: () => form['photoModal'](),
    plans: () => form['geb_id'](),
    choosesCategory: () => form['direkterMangel'](),
    /** Chooses the category, and types into the field that belongs to it. */
    categorize: async (mangeltech_id: number, field: string) => {
      form['patch']({ mangeltech_id });
      await vi.waitFor(() => expect(spez.spez().map(({ name }) => name)).toEqual([field]));
      spez.spez()[0].value = `zu ${field}`;
    },
    pick: async (name: string, date: string) => {
      const fields = fixture.debugElement.queryAll(By.directive(DateTimePickerComponent));
      const field = fields.find(({ componentInstance }) => componentInstance.field_id() === name);
      field!.componentInstance.take(date);
      await fixture.whenStable();
    },
  };
}

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
const stored = async () => (await sql('SELECT * FROM vrk_mangel'))[0];

const ROOM = { typ: 'Raum', mstname: 'Flur', selectedItem: 12, selectedObjekt_id: 4 };

it.each([
  [31, 'Vertrag', 'gw'],
  [32, 'Melder', 'normal'],
])('category %i decides the kind and the fields of a new defect', async (id, field, mangeltyp) => {
  const form = await open({ ...ROOM, mangeltyp: 'gw' });
  expect(form.missing()).toBe('MANGEL.typen, MANGEL.EDIT.description');
  form.patch({ bezeichnung: 'Riss' });
  await form.categorize(id, field);
  await form.save();
  expect(await stored()).toMatchObject({
    id: A,
    objekt_id: 4,
    raum_id: 12,
    bezeichnung: 'Riss',
    mangeltyp,
    mangeltech_id: id,
    ersteller_id: 1,
    datum_ma: '2027-03-20 14:30:00',
    datum: '2027-04-03 14:30:00',
  });
  expect(await sql("SELECT value FROM vrk_mangel_spez WHERE value != ''")).toEqual([
    { value: `zu ${field}` },
  ]);
  expect(form.choosesCategory()).toBe(false);
});

it.each([
  ['', {}, 'mglbilder', 4],
  ['a quick check', { ref_typ: 'qc_id', ref_id: 8 }, 'qcmglbilder', 8],
  ['an assessment', { ref_typ: 'zb_id', ref_id: 9 }, 'zbmglbilder', 9],
  ['an activity', { ref_typ: 'akt_id', ref_id: 7 }, 'mglbilder', 4],
])('a defect of %s keeps its parent, and its photos find it', async (_, ref, pfad, objekt_id) => {
  const form = await open({ ...ROOM, ...ref, mangeltyp: 'ih', mangeltech_id: 32 });
  form.patch({ bezeichnung: 'Riss' });
  await form.save();
  const none = { zb_id: 0, qs_id: 0, qc_id: 0, akt_id: 0 };
  const parent = 'ref_typ' in ref ? { [ref.ref_typ]: ref.ref_id } : {};
  expect(await stored()).toMatchObject({ ...none, ...parent, mangeltyp: 'ih' });
  const camera = vi.spyOn(TestBed.inject(DialogService), 'openDialog').mockResolvedValue(undefined);
  await form.photos();
  expect(camera.mock.lastCall?.[1]).toMatchObject({ pfad, objekt_id, id: A });
});

describe('of a stored defect', () => {
  const defect = {
    id: A,
    online_id: 70,
    objekt_id: 4,
    anlage_id: 3,
    bezeichnung: 'Laut',
    datum: '2027-03-09',
    mangeltyp: 'normal',
    mangeltech_id: 32,
    qc_id: 8,
  };
  beforeEach(() => insert(db, 'vrk_mangel', defect));

  it('the deadline follows a new date of the defect, until another one is picked', async () => {
    const form = await open({ mglid: A });
    await form.save();
    const { datum, ...same } = defect;
    expect(await stored()).toMatchObject({ ...same, datum: `${datum} 00:00:00` });
    await form.pick('datum', '2027-05-01T00:00:00.000Z');
    await form.save();
    expect(await stored()).toMatchObject({ datum: '2027-05-01 00:00:00' });
    await form.pick('datum_ma', '2027-03-25T10:00:00.000Z');
    await form.save();
    expect(await stored()).toMatchObject({
      datum_ma: '2027-03-25 10:00:00',
      datum: '2027-04-08 10:00:00',
      change: '2027-03-20 14:30:00',
    });
  });

  it('a rejection needs its reason, which goes with it', async () => {
    const form = await open({ mglid: A });
    form.patch({ status: 4 });
    expect(form.missing()).toBe('MANGEL.EDIT.reason');
    form.patch({ begruendung: "Müller's Sache" });
    await form.save();
    expect(await stored()).toMatchObject({ status: 4, begruendung: "Müller's Sache" });
    form.patch({ status: 0 });
    await form.save();
    expect(await stored()).toMatchObject({ status: 0, begruendung: '' });
  });

  it.each([
    ['gw', 32, 'normal'],
    ['normal', 31, 'gw'],
    ['ih', 31, 'ih'],
    ['zb', 32, 'zb'],
  ])('"%s" without its category gets %i, and is "%s" then', async (before, id, mangeltyp) => {
    await sql(`UPDATE vrk_mangel SET mangeltech_id = 0, mangeltyp = '${before}'`);
    const form = await open({ mglid: A });
    expect([form.missing(), form.choosesCategory()]).toEqual(['MANGEL.typen', true]);
    form.patch({ mangeltech_id: id });
    await form.save();
    expect(await stored()).toMatchObject({ mangeltech_id: id, mangeltyp });
  });
});

it.each([
  ['its building', { gebaeude_id: 10 }, 10],
  ['that of its installation', { anlage_id: 40 }, 11],
  ['that of its floor', { raum_id: 30 }, 12],
  ['none in one that the server does not know', { gebaeude_id: A }, 0],
  ['none for a component', { teil_id: 50 }, 0],
])('has plans of %s', async (_, place, building) => {
  await insert(db, 'vrk_anlagen', { id: 40, geb_id: 11 });
  await insert(db, 'vrk_raumbuch', { id: 20, gebaeude: 12 }, { id: 30, geschoss: 20, gebaeude: 0 });
  await insert(db, 'vrk_mangel', { id: A, objekt_id: 4, ...place });
  expect((await open({ mglid: A })).plans()).toBe(building);
});
