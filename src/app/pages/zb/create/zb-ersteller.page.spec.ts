import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { A } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { Back } from '../../../services/back/back.service';
import { DbService } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { getlocalDate } from '../../../services/formats/dates';
import { ObjectCache } from '../../../services/places/objects';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ToolsService } from '../../../services/state/tools.service';
import { Unfinished } from '../../../services/unfinished/unfinished.service';
import { ZbErstellerPage } from './zb-ersteller.page';

let db: DbService;
let closed: unknown[];
let ref: DialogRef<unknown>;
let fixture: ComponentFixture<ZbErstellerPage>;
let dialog: ZbErstellerPage;

beforeEach(async () => {
  closed = [];
  ref = new DialogRef((result) => closed.push(result));
  TestBed.configureTestingModule({
    providers: [
      provideDatabase(),
      provideIonicAngular(),
      provideTranslateService(),
      { provide: DialogRef, useValue: ref },
    ],
  });
  db = TestBed.inject(DbService);
  TestBed.inject(ToolsService).isAdmin.set(true);
  await insert(
    db,
    'vrk_objekte',
    { id: 3, kurzname: "O'Hara", module: 'mangel,zustandsbewertung' },
    { id: 4, kurzname: 'Halle', module: 'mangel' },
  );
  await insert(
    db,
    'vrk_user',
    { id: 6, name: 'Kraft', vorname: 'Anna', status: 1 },
    { id: 7, name: 'Adam', vorname: '', status: 4 },
    { id: 8, name: 'Alt', vorname: 'Jo', status: 3 },
  );
  await insert(
    db,
    'vrk_audittemplate',
    { id: 1, name: 'Räume', modul: 'zustandsbewertung', data: '[{"id":5}]', quest_first: '{}' },
    { id: 2, name: 'Rundgang', modul: 'quickcheck' },
  );
  const levels = { stufen_value: '["red"]', stufen_maxpoints: 12 };
  await insert(db, 'vrk_variants_stufen', { ...levels, stufen_id: 1 }, { ...levels, stufen_id: 2 });
  await insert(
    db,
    'vrk_variants',
    { id: 1, name: 'Standard', maxpoints: 5, stufen_id: 1 },
    { id: 2, name: 'Schule', maxpoints: 6, stufen_id: 2, stufen_noten: 1 },
    { id: 3, name: 'Anzahl', maxpoints: 500, stufen_id: 1 },
    { id: 4, name: 'Ohne Stufen', maxpoints: 5, stufen_id: 9 },
  );
  await insert(db, 'vrk_spezifikationen', {
    id: 9,
    name: 'Anlass',
    typ: 'text',
    speztyp: 'zustandsbewertung',
  });
  await TestBed.inject(ObjectCache).getObjekteArray();

  fixture = TestBed.createComponent(ZbErstellerPage);
  dialog = fixture.componentInstance;
  fixture.autoDetectChanges();
  await vi.waitFor(() => expect(dialog['variantChoices']()).not.toEqual([]));
  await vi.waitFor(() => expect(dialog['spezChild']().spez()).toHaveLength(1));
});

const ENTERED = {
  zb_admin: 6,
  objekt_id: 3,
  zb_bezeichnung: "Räume 'Nord'",
  template_id: 1,
  variante: '0',
};

const assessments = async () =>
  (await db.query(qb.selectFrom('vrk_zustandsbewertung').selectAll())).rows;
const values = async () =>
  (await db.query(qb.selectFrom('vrk_spezifikation_value_zb').select(['target_id', 'value']))).rows;

it('offers what the account can assess, and names what is missing', () => {
  expect(dialog['objekte']()).toEqual([{ id: 3, name: "O'Hara" }]);
  expect(dialog['templates']()).toMatchObject([{ id: 1 }]);
  expect(dialog['admins']().map(({ name }) => name)).toEqual(['Adam', 'Kraft, Anna']);
  expect(dialog['variantChoices']()).toEqual([
    { id: '0', name: 'GENERAL.GENERAL.yesno' },
    { id: '2', name: 'GENERAL.GENERAL.grades: 6, Schule' },
    { id: '1', name: 'GENERAL.GENERAL.points: 5, Standard' },
  ]);
  dialog['patch']({ ...ENTERED, zb_bezeichnung: ' ', variante: '' });
  expect(dialog['missing']()).toBe('ZB.designation, GENERAL.FM.variant');
  dialog['patch'](ENTERED);
  expect(dialog['missing']()).toBe('');
});

it.each([
  ['yes or no', '0', { jein: 1, maxpoints: 1, stufen: '[]', noten: 0 }],
  ['points', '1', { jein: 0, maxpoints: 2.4, stufen: '["red"]', noten: 0 }],
  ['grades', '2', { jein: 0, maxpoints: 2.4, stufen: '["red"]', noten: 1 }],
])('makes one assessment of two taps, rated by %s', async (_, variante, rated) => {
  dialog['patch']({ ...ENTERED, variante, typ: dialog['typen'][2] });
  dialog['spezChild']().spez()[0].value = 'Begehung';
  await Promise.all([dialog['closeModal'](), dialog['closeModal']()]);
  expect(closed).toEqual([A]);
  expect(await assessments()).toMatchObject([
    {
      ...rated,
      zb_id: A,
      zb_admin: 6,
      zb_typ: 'raum',
      zb_bezeichnung: ENTERED.zb_bezeichnung,
      zb_datum: expect.stringContaining(`${getlocalDate().slice(0, 10)} `),
      objekt: "O'Hara",
      cat_first: '[{"id":5}]',
      quest_first: '{}',
      variante_id: Number(variante),
      elemente: '[]',
      online_id: 0,
    },
  ]);
  expect(await values()).toEqual([{ target_id: A, value: 'Begehung' }]);
});

it('what was typed when the app was ended is there again, but for choices that are gone', async () => {
  const rows = async () => (await db.query(qb.selectFrom('lokal_unfinished').selectAll())).rows;
  dialog['patch']({ ...ENTERED, typ: dialog['typen'][2] });
  dialog['spezChild']().spez()[0].value = 'Begehung';
  TestBed.inject(Back).add({ unsaved: () => ref.unsaved(), form: () => ref.form?.() });
  await TestBed.inject(Unfinished).store();
  expect(await rows()).toMatchObject([{ name: ENTERED.zb_bezeichnung, objekt_id: 3 }]);
  // by another run
  await db.query(qb.updateTable('lokal_unfinished').set({ hidden_at: 1 }));
  await db.query(qb.deleteFrom('vrk_objekte').where('id', '=', 3));
  await db.query(qb.updateTable('vrk_audittemplate').set({ id: 5 }).where('id', '=', 1));
  fixture.destroy();

  fixture = TestBed.createComponent(ZbErstellerPage);
  dialog = fixture.componentInstance;
  fixture.autoDetectChanges();
  await vi.waitFor(() => expect(dialog['spezChild']().spez()[0]?.value).toBe('Begehung'));
  const typ = dialog['typen'][2];
  expect(dialog['entered']()).toMatchObject({ ...ENTERED, objekt_id: 0, typ });
  expect(dialog['missing']()).toBe('GENERAL.FM.object, GENERAL.FM.template');
  dialog['patch']({ objekt_id: 3, template_id: 5 });
  await dialog['closeModal']();
  expect([await assessments(), await rows()]).toMatchObject([[{ zb_typ: 'raum' }], []]);
});

it('keeps everything when it could not be stored, and tells it; the next try makes one', async () => {
  const told = vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockResolvedValue();
  const sql = (text: string) => db.query({ sql: text, parameters: [] });
  expect(ref.unsaved()).toBe(false);
  dialog['spezChild']().spez()[0].value = 'Begehung';
  expect(ref.unsaved()).toBe(true);
  dialog['patch'](ENTERED);
  const table = 'vrk_spezifikation_value_zb';
  await sql(`CREATE TRIGGER stop BEFORE INSERT ON ${table} BEGIN SELECT raise(ABORT, 'full'); END`);
  await dialog['closeModal']();
  expect(told).toHaveBeenCalledWith(expect.stringContaining('full'));
  expect([closed, await assessments()]).toEqual([[], []]);
  expect(ref.unsaved()).toBe(true);
  await sql('DROP TRIGGER stop');
  await dialog['closeModal']();
  expect(await assessments()).toHaveLength(1);
  expect(await values()).toEqual([{ target_id: A, value: 'Begehung' }]);
});
