import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';

import de from '../../../../assets/i18n/de.json';
import { provideDatabase } from '../../../../testing/database';
import { A } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { DateTimePickerComponent } from '../../../components/datum/datetimepicker.component';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { DbService } from '../../../services/db/db.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ToolsService } from '../../../services/state/tools.service';
import { MstTicketEditPage } from './ticket-form.page';
import { localTickets } from './ticket-row';

const CONFIG = {
  ticketkats: '[{"id":"61","name":"Schlüssel"},{"id":"62","name":"Umzug"}]',
  arTicketBearbeiter: `[{"id":"3","name":"Albrecht","objekt_id":"4"},
    {"id":"3","name":"Albrecht","objekt_id":"5"},{"id":"8","name":"Voß","objekt_id":"5"}]`,
};

let db: DbService;
let fixture: ComponentFixture<MstTicketEditPage>;
/** When asked, the user gives up what was typed. */
let agrees: boolean;
let asked: number;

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
  tools.userId.set(1);
  tools.config.set(Object.entries(CONFIG).map(([key, value]) => ({ key, value })));
  [agrees, asked] = [true, 0];
  vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockImplementation(async () => {
    asked++;
    return agrees;
  });
  await insert(db, 'vrk_prioritaeten', { id: 7, typ: 4, name: 'Hoch', text: 'heute', standard: 1 });
  await insert(
    db,
    'vrk_ticket_katalog',
    { id: 1, kat_id: 61, standardtext: 'Schlüssel verloren' },
    { id: 2, kat_id: 61, standardtext: 'Schlüssel abgebrochen' },
    { id: 3, kat_id: 62, standardtext: 'Tisch umstellen' },
  );
});

async function open(inputs: Record<string, string | number>) {
  fixture = TestBed.createComponent(MstTicketEditPage);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  fixture.autoDetectChanges();
  const form = fixture.componentInstance;
  await vi.waitFor(() => expect(form['record']()).toBeTruthy());
  await fixture.whenStable();
  return form;
}

const stored = async () =>
  (await db.query({ sql: 'SELECT * FROM vrk_ticket', parameters: [] })).rows;

it.each([
  ['Objekt', 'objekt', 'Objekt'],
  ['Gebaeude', 'gebaeude', 'Gebäude'],
  ['Raum', 'raum', 'Raum'],
  ['Anlage', 'anlage', 'Anlage'],
])('a new ticket on %s is stored with the handler that is shown', async (kind, typ, label) => {
  const form = await open({ typ: kind, mstname: 'x', selectedItem: 12, selectedObjekt_id: 4 });
  expect(form['missing']()).toBe('Beschreibung');
  expect(form['bearbeiter']().map(({ name }) => name)).toEqual(['Albrecht']);
  form['patch']({ beschreibung: 'Klemmt', zustaendigkeit: 3 });
  await form['save']();
  const ticket = { id: A, typ, target: 12, objekt_id: 4, ersteller: 1, zustaendigkeit: 3 };
  expect(await stored()).toMatchObject([{ ...ticket, ticket_prio: 7, ticket_source: 'intern' }]);
  const [row] = await localTickets(db, TestBed.inject(TranslateService));
  expect(row.lines.map(({ text }) => text)).toContain(label);
});

it('what is typed while a new ticket is being stored stays in its fields', async () => {
  await insert(db, 'vrk_spezifikationen', { id: 3, speztyp: 'ticket', name: 'x', typ: 'text' });
  const form = await open({ typ: 'Raum', selectedItem: 12, selectedObjekt_id: 4 });
  const spez = form['spezChild']();
  await vi.waitFor(() => expect(spez.spez()).toHaveLength(1));
  form['patch']({ beschreibung: 'Klemmt' });
  spez.spez()[0]!.value = 'ab 9';
  const save = spez.saveSpez.bind(spez);
  vi.spyOn(spez, 'saveSpez').mockImplementationOnce(async (...args) => {
    const done = await save(...args);
    spez.spez()[0]!.value = 'ab 9 Uhr';
    return done;
  });
  await form['save']();
  await vi.waitFor(() => expect(spez.spez()[0]?.value).toBe('ab 9 Uhr'));
  expect(form.dialog.unsaved()).toBe(true);
  await form['save']();
  expect(form.dialog.unsaved()).toBe(false);
});

it('a standard text takes the place of the description, of a typed one after a question', async () => {
  const form = await open({ typ: 'Raum', selectedItem: 12, selectedObjekt_id: 4 });
  const text = () => form['record']()!.beschreibung;
  form['patch']({ kat_id: 61 });
  expect(form['texts']().map(({ id }) => id)).toEqual([1, 2]);
  await form['getselectidst'](1);
  await form['getselectidst'](2);
  expect([text(), asked]).toEqual(['Schlüssel abgebrochen', 0]);
  form['patch']({ beschreibung: 'Der vom Keller' });
  agrees = false;
  await form['getselectidst'](1);
  expect([text(), asked]).toEqual(['Der vom Keller', 1]);
  agrees = true;
  await form['getselectidst'](1);
  expect(text()).toBe('Schlüssel verloren');
});

it('a ticket of the server keeps what the form does not show', async () => {
  const ticket = {
    id: A,
    online_id: 70,
    typ: 'raum',
    target: 9,
    objekt_id: 4,
    kat_id: 61,
    ticket_prio: 7,
    art: 2,
    frist: '2026-03-09',
    beschreibung: 'Schlüssel verloren',
    ticket_source: 'portal',
    melder_name: "O'Neill",
    ersteller: 5,
    // who isn't offered here any more
    zustaendigkeit: 8,
    bilderliste: '["a.jpg"]',
  };
  await insert(db, 'vrk_ticket', ticket);
  await insert(db, 'vrk_raumbuch', { id: 9, bezeichnung: 'Aula' });
  const form = await open({ ticketid: A });
  expect([form['titelstandort'](), form.dialog.unsaved()]).toEqual(['Aula', false]);
  const deadline = fixture.debugElement.query(By.directive(DateTimePickerComponent));
  deadline.componentInstance.take('2026-04-01T08:00:00');
  await form['save']();
  expect(await stored()).toMatchObject([{ ...ticket, frist: '2026-04-01 08:00:00' }]);
});
