import type { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';

import de from '../../../assets/i18n/de.json';
import { provideDatabase } from '../../../testing/database';
import { A } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { DialogRef } from '../../components/dialog/dialog-ref';
import { DialogService } from '../../components/dialog/dialog.service';
import { AuswahlfeldhelperComponent } from '../../components/select/auswahlfeldhelper.component';
import { SelectComponent } from '../../components/select/select.component';
import { DbService } from '../../services/db/db.service';
import type { TableName } from '../../services/db/schema';
import { qb } from '../../services/db/statements';
import { ToolsService } from '../../services/state/tools.service';
import { EqEditPage } from '../eq/eq-form.page';
import { MstMglEditPage } from '../mst/mgl/mgl-form.page';
import { MnEditPage } from '../mst/mn/mn-form.page';
import { MstStoEditPage } from '../mst/sto/sto-form.page';
import { MstTicketEditPage } from '../mst/ticket/ticket-form.page';

let db: DbService;

beforeEach(async () => {
  TestBed.configureTestingModule({
    providers: [
      provideIonicAngular(),
      provideDatabase(),
      provideTranslateService({ lang: 'de' }),
      { provide: DialogRef, useValue: new DialogRef(() => undefined) },
    ],
  });
  TestBed.inject(TranslateService).setTranslation('de', de);
  db = TestBed.inject(DbService);
  const tools = TestBed.inject(ToolsService);
  tools.isAdmin.set(true);
  tools.users.set([{ id: 8, name: 'Voß, Ina' }]);
  const people = '[{"id":3,"name":"Albrecht","objekt_id":4},{"id":5,"name":"Kurz","objekt_id":9}]';
  tools.config.set([{ key: 'arTicketBearbeiter', value: people }]);
  await insert(db, 'vrk_massnahmen_katalog', { id: 5, stamm: 1, cat_id: 0, text: 'Reinigen' });
  await insert(db, 'vrk_adressen', { id: 6, firma: 'Winter', besch: ', ' });
});

const GONE = 'nicht mehr in der Liste';

async function open(form: Type<object>, input: string) {
  const fixture = TestBed.createComponent(form);
  fixture.componentRef.setInput(input, A);
  fixture.autoDetectChanges();
  const page = fixture.componentInstance as MstStoEditPage;
  await vi.waitFor(() => expect(page['record']()).toBeTruthy());
  await fixture.whenStable();
  return { fixture, page };
}

it.each<[string, Type<object>, TableName, string, object, string[]]>([
  [
    'a fault',
    MstStoEditPage,
    'vrk_stoerung',
    'stoid',
    { st_prioritaet: '77', status: 77, katmain: 77, kat: 78, bearbeiter: 77, st_erfasser: 'Ott' },
    [GONE, GONE, GONE, GONE, 'Ott'],
  ],
  [
    'a defect',
    MstMglEditPage,
    'vrk_mangel',
    'mglid',
    { status: 77, mangel_prio: 77, eskuser1: 77, mangeltech_id: 77 },
    [GONE, GONE],
  ],
  [
    'a ticket',
    MstTicketEditPage,
    'vrk_ticket',
    'ticketid',
    { ticket_prio: 77, status: 77, kat_id: 77, zustaendigkeit: 8, objekt_id: 4 },
    [GONE, GONE, GONE, 'keine Auswahl', 'Voß, Ina'],
  ],
  [
    'a measure',
    MnEditPage,
    'vrk_massnahmen',
    'mid',
    { ref: 77, prio: 77, auftraggeber: 77, beauftragter: 0, infoan: 77 },
    [GONE, GONE, 'Bearbeiter auswählen', GONE],
  ],
  ['equipment', EqEditPage, 'vrk_equipment', 'id', { zustaendiger: 77 }, ['unzugeordnet', GONE]],
])('%s keeps what is no longer on offer when its fields are looked at', async (...given) => {
  const [, form, table, input, row, texts] = given;
  await insert(db, table, { id: A, ...row } as never);
  // "OK" without a tap on another row
  const dialogs = vi.spyOn(TestBed.inject(DialogService), 'openDialog');
  dialogs.mockImplementation(async (_, inputs) => ({
    elementid: (inputs as { scopevariable: number }).scopevariable,
  }));
  const { fixture, page } = await open(form, input);
  const fields = fixture.debugElement.queryAll(By.directive(SelectComponent));
  const shown = () => fields.map(({ nativeElement }) => nativeElement.textContent.trim());
  expect(shown()).toEqual(texts);
  for (const { componentInstance } of fields) await componentInstance.selectElement();
  expect(page.dialog.unsaved()).toBe(false);
});

it('it can be chosen again after another one', async () => {
  await insert(db, 'vrk_stoerung', { id: A, bearbeiter: 77, adress_id: 77 });
  const { fixture, page } = await open(MstStoEditPage, 'stoid');
  page['patch']({ bearbeiter: 8, adress_id: 0 });
  await fixture.whenStable();
  const offered = (field: Type<{ items(): readonly object[] | null }>) =>
    fixture.debugElement.queryAll(By.directive(field)).at(-1)!.componentInstance.items();
  expect(offered(SelectComponent)).toMatchObject([{ id: 8 }, { id: 77, name: GONE }]);
  expect(offered(AuswahlfeldhelperComponent)).toMatchObject([{ id: 77, text: GONE }]);
});

it('a fault that goes back to somebody who is no user any more has his name again', async () => {
  await insert(db, 'vrk_stoerung', { id: A, bearbeiter: 77, st_erfasser: 'Ott', kat: 1 });
  const { fixture, page } = await open(MstStoEditPage, 'stoid');
  for (const id of [8, 77]) {
    fixture.debugElement
      .queryAll(By.directive(SelectComponent))
      .at(-1)!
      .componentInstance.do.emit(id);
    await fixture.whenStable();
    expect(await page['save']()).toBe(true);
    await fixture.whenStable();
  }
  const faults = qb.selectFrom('vrk_stoerung').select(['bearbeiter', 'st_erfasser']);
  expect((await db.query(faults)).rows).toEqual([{ bearbeiter: 77, st_erfasser: 'Ott' }]);
});

it('a company that nobody is offered has its name where a record has it', async () => {
  await insert(db, 'vrk_stoerung', { id: A, adress_id: 6 });
  const { fixture } = await open(MstStoEditPage, 'stoid');
  expect(fixture.nativeElement.querySelector('company-field').textContent).toContain('Winter');
});

it.each<[string, Type<object>, TableName, string, object, string]>([
  ['fault', MstStoEditPage, 'vrk_stoerung', 'stoid', { raum_id: 9 }, 'Störung in Schule'],
  ['defect', MstMglEditPage, 'vrk_mangel', 'mglid', { anlage_id: 9 }, 'Mangel in Schule'],
  ['ticket', MstTicketEditPage, 'vrk_ticket', 'ticketid', { typ: 'raum', target: 9 }, 'Schule'],
  ['measure', MnEditPage, 'vrk_massnahmen', 'mid', { raum_id: 9 }, 'zu Schule Typ Objekt'],
])('a %s on what the device does not know says in which object it is', async (...given) => {
  const [, form, table, input, row, text] = given;
  await insert(db, 'vrk_objekte', { id: 4, kurzname: 'Schule' });
  await insert(db, table, { id: A, objekt_id: 4, ...row } as never);
  const { fixture } = await open(form, input);
  const shown = fixture.nativeElement.querySelector('.fields').textContent.replace(/\s+/g, ' ');
  expect(shown.replace(/(Typ)\s*/, ' $1 ').replace(/\s+/g, ' ')).toContain(text);
});
