import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { A } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { DbService } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { ObjectCache } from '../../../services/places/objects';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ToolsService } from '../../../services/state/tools.service';
import { YES_NO } from './create-check';
import { QsErstellerPage } from './qs-ersteller.page';

const CONFIG = {
  qstemplates: '1,2',
  showservicecheckart: '1',
  qsartdata: '[{"id":1,"name":"Reinigung"},{"id":2,"name":"Technik"}]',
  // ids may be texts
  qsartdatadetail: '[{"id":"1","subid":"7","name":"Glas"},{"id":1,"subid":8,"name":"Boden"}]',
  techstruktur_din277_id: '70',
  techstruktur_din276_id: '80',
};

let db: DbService;
let closed: unknown[];
let fixture: ComponentFixture<QsErstellerPage>;
let dialog: QsErstellerPage;

beforeEach(async () => {
  closed = [];
  TestBed.configureTestingModule({
    providers: [
      provideDatabase(),
      provideIonicAngular(),
      provideTranslateService(),
      { provide: DialogRef, useValue: new DialogRef((result) => closed.push(result)) },
    ],
  });
  db = TestBed.inject(DbService);
  const config = Object.entries(CONFIG).map(([key, value]) => ({ key, value }));
  TestBed.inject(ToolsService).config.set(config);
  await insert(db, 'vrk_objekte', { id: 3, kurzname: 'Schule', qs: 1 }, { id: 4, qs: 0 });
  await insert(
    db,
    'vrk_user',
    { id: 5, name: 'Voß', vorname: 'Katrin', status: 2 },
    { id: 6, name: 'Demir', vorname: '', status: 1 },
    { id: 7, name: 'Gast', vorname: 'Ein', status: 3 },
  );
  const template = { data: '[]', quest_first: '{}' };
  await insert(
    db,
    'vrk_audittemplate',
    { ...template, id: 1, name: 'Reinigung', data: '[{"id":70,"level":1}]' },
    { ...template, id: 2, name: 'Rundgang', modul: 'quickcheck' },
    { ...template, id: 3, name: 'Nicht freigeschaltet' },
  );
  await TestBed.inject(ObjectCache).getObjekteArray();
  fixture = TestBed.createComponent(QsErstellerPage);
  dialog = fixture.componentInstance;
  fixture.autoDetectChanges();
  await vi.waitFor(() => expect(dialog['templates']()).toBeDefined());
});

const fill = () =>
  dialog['enter']({ admin: 5, name: 'Prüfung', objekt_id: 3, atemp: 1, variant: YES_NO });
const checks = async () => (await db.query(qb.selectFrom('vrk_audits').selectAll())).rows;

it('offers what the account has enabled', () => {
  expect(dialog['objekte']()).toEqual([{ id: 3, name: 'Schule' }]);
  expect(dialog['templates']()).toMatchObject([{ id: 1, name: 'Reinigung' }]);
  expect(dialog['admins']().map(({ name }) => name)).toEqual(['Demir', 'Voß, Katrin']);
});

it('rates rooms where the template has categories of them, and the scale has levels', async () => {
  const toggles = () => [...fixture.nativeElement.querySelectorAll('ion-toggle')];
  fill();
  await fixture.whenStable();
  expect(toggles().map(({ disabled }) => disabled)).toEqual([false]);
  dialog['want'](dialog['parts']()[0], true);
  const variant = { stufen_noten: 0, stufen_maxpoints: 500, maxpoints: 500, name: 'Prozent' };
  dialog['variante'].set([{ ...variant, id: 3, stufen_value: '[]' }]);
  dialog['chooseVariant'](3);
  await fixture.whenStable();
  expect(toggles().map(({ disabled, checked }) => [disabled, checked])).toEqual([[true, false]]);
  await dialog['closeModal']();
  expect(await checks()).toMatchObject([{ rb: 0, bb: 0 }]);
});

it('takes the first kind of a group, and none that belongs to another', () => {
  const kind = () => dialog['entered']().auditart;
  dialog['changeart'](1);
  expect(kind()).toBe(7);
  dialog['changeart'](2);
  expect(kind()).toBe(0);
});

it('makes one check of two taps', async () => {
  expect(dialog.dialog.unsaved()).toBe(false);
  fill();
  expect([dialog['missing'](), dialog.dialog.unsaved()]).toEqual(['', true]);
  await Promise.all([dialog['closeModal'](), dialog['closeModal']()]);
  expect(closed).toEqual([A]);
  expect(await checks()).toHaveLength(1);
});

it('says what could not be stored, and stays open for another try', async () => {
  const told = vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockResolvedValue();
  fill();
  const sql = (text: string) => db.query({ sql: text, parameters: [] });
  await sql(
    `CREATE TRIGGER stop BEFORE INSERT ON vrk_pakete BEGIN SELECT raise(ABORT, 'full'); END`,
  );
  await dialog['closeModal']();
  expect(told).toHaveBeenCalledWith(expect.stringContaining('nosave'));
  expect(closed).toEqual([]);
  await sql('DROP TRIGGER stop');
  await dialog['closeModal']();
  expect(closed).toHaveLength(1);
  expect(await checks()).toHaveLength(1);
});
