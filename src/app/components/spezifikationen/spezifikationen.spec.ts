import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import type { DbService } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import type { ElementKind } from '../../services/elements/kinds';
import { DialogService } from '../dialog/dialog.service';
import { SelectComponent } from '../select/select.component';
import { SpezcontentComponent } from './spezcontent.component';
import { SpezifikationenComponent } from './spezifikationen.component';

let db: DbService;

beforeEach(() => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular(), provideTranslateService()] });
  db = testDatabase();
});

/** One field for each number, in its own kind of input. */
function fields(speztyp: string, typs: Record<number, string>): Promise<void> {
  const each = Object.entries(typs).map(([id, typ]) => ({ id: +id, name: `F${id}`, typ, speztyp }));
  return insert(db, 'vrk_spezifikationen', ...each);
}

type Inputs = { typ: ElementKind; targetid: number; spezliste?: string };

function open(inputs: Inputs) {
  const fixture = TestBed.createComponent(SpezifikationenComponent);
  const list = fixture.componentInstance;
  const set = (changed: Partial<Inputs>) => {
    for (const [name, value] of Object.entries(changed)) fixture.componentRef.setInput(name, value);
    fixture.detectChanges();
  };
  set(inputs);
  const shows = (expected: Record<string, unknown>) =>
    vi.waitFor(() =>
      expect(Object.fromEntries(list.spez().map((s) => [s.name, s.value]))).toStrictEqual(expected),
    );
  const type = (id: number, value: string | boolean) =>
    (list.spez().find((s) => s.id === id)!.value = value);
  return { list, set, shows, type };
}

/** The stored values as "element/field: text". */
async function stored(table: 'vrk_spezifikation_value_mn' | 'vrk_spezifikation_value_raum') {
  const { rows } = await db.query(
    qb.selectFrom(table).selectAll().orderBy('target_id').orderBy('spez_id').orderBy('id'),
  );
  return rows.map((value) => `${value.target_id}/${value.spez_id}: ${value.value}`);
}

it.each<[typ: string, text: string, name: string, value: unknown, kept?: string | null]>([
  // The last one is what a new element gets of it.
  ['text', "Tür 'Nord'; x", 'F1', "Tür 'Nord'; x"],
  ['zahl', '007', 'F1', '007'],
  ['zahl', 'DN 80', 'F1', 'DN 80'],
  ['currency', '12,50 EUR', 'F1 (EUR)', '12.50'],
  ['currency', '1.234,50 EUR', 'F1 (EUR)', '1234.50'],
  ['currency', '1250,50', 'F1', '1250,50'],
  ['currency', 'ca. 500 Euro netto', 'F1', 'ca. 500 Euro netto'],
  ['currency', '3 Stück', 'F1', '3 Stück'],
  ['date', '2023-05-17', 'F1', '2023-05-17T00:00:00.000Z', '2023-05-17'],
  ['date', '0000-00-00', 'F1', '', '0000-00-00'],
  ['date', '12.05.2020', 'F1', '', '0000-00-00'],
  ['datetime', '2023-05-17 14:30:00', 'F1', '2023-05-17T14:30:00.000Z', '2023-05-17 14:30:00'],
  ['datetime', '', 'F1', '', '0000-00-00 00:00:00'],
  ['checkbox', '1', 'F1', true, '1'],
  ['checkbox', '0', 'F1', false, '0'],
  ['checkbox', 'ja', 'F1', undefined, null],
])('a "%s" field with "%s" shows and keeps it', async (typ, text, name, value, kept = value) => {
  await fields('massnahmen', { 1: typ });
  await insert(db, 'vrk_spezifikation_value_mn', { target_id: 7, spez_id: 1, value: text });
  const { list, shows } = open({ typ: 'massnahmen', targetid: 7 });
  await shows({ [name]: value });
  await list.saveSpez(7);
  expect(await stored('vrk_spezifikation_value_mn')).toEqual([`7/1: ${text}`]);
  await list.saveSpez(8);
  expect(await stored('vrk_spezifikation_value_mn')).toEqual(kept === null ? [] : [`8/1: ${kept}`]);
});

it('only what was entered takes the place of what is stored, also after a transaction that failed', async () => {
  await fields('massnahmen', { 1: 'currency', 2: 'text', 3: 'checkbox', 4: 'checkbox', 5: 'date' });
  const values = ['12,50 EUR', 'old', '1', 'ja', '2023-05-17'];
  const rows = values.map((value, i) => ({ target_id: 7, spez_id: i + 1, value }));
  await insert(db, 'vrk_spezifikation_value_mn', ...rows);
  const { list, shows, type } = open({ typ: 'massnahmen', targetid: 7 });
  const date = '2023-05-17T00:00:00.000Z';
  await shows({ 'F1 (EUR)': '12.50', F2: 'old', F3: true, F4: undefined, F5: date });
  type(2, '');
  type(3, false);
  type(5, '');
  const failing = db.transaction(async (tx) => {
    await list.saveSpez(7, tx);
    throw new Error('disk full');
  });
  await expect(failing).rejects.toThrow('disk full');
  expect(list.entered()).toEqual({ 2: '', 3: false, 5: '' });
  type(3, true);
  await list.saveSpez(7);
  const saved = ['7/1: 12,50 EUR', '7/2: ', '7/3: 1', '7/4: ja', '7/5: 0000-00-00'];
  expect(await stored('vrk_spezifikation_value_mn')).toEqual(saved);
});

it('a new measure takes its values along, and leaves downloaded ones waiting for theirs', async () => {
  await fields('massnahmen', { 1: 'text', 2: 'text', 3: 'checkbox' });
  await insert(
    db,
    'vrk_spezifikation_value_mn',
    { target_id: 0, spez_id: 1, online_id: 55, value: 'downloaded' },
    { target_id: 0, spez_id: 2, online_id: 0, value: 'given up earlier' },
  );
  const { list, shows, type } = open({ typ: 'massnahmen', targetid: 0 });
  await shows({ F1: '', F2: '', F3: undefined });
  expect(await stored('vrk_spezifikation_value_mn')).toEqual([
    '0/1: downloaded',
    '0/1: ',
    '0/2: ',
    '0/3: ',
  ]);
  type(2, 'typed');
  // A second tap before the first save has ended.
  await Promise.all([list.saveSpez(1000000), list.saveSpez(1000000)]);
  expect(await stored('vrk_spezifikation_value_mn')).toEqual([
    '0/1: downloaded',
    '1000000/1: ',
    '1000000/2: typed',
  ]);
});

it.each<[ElementKind, string, string, string[]]>([
  ['raeume', 'raum', '', []],
  ['anlagen', 'anlage', '', []],
  ['teile', 'anlage', ' 2,x', ['F2']],
  ['mangel', 'mangel', '', ['F1', 'F2']],
  ['mangel', 'mangel', '2,3', ['F2']],
  ['mangel', 'mangel', 'x) or (1=1', []],
  ['ticket', 'ticket', '2', ['F1', 'F2']],
])('of "%s" (%s) with the category\'s "%s" it shows %j', async (typ, speztyp, spezliste, names) => {
  await fields(speztyp, { 1: 'text', 2: 'text' });
  await fields('other', { 3: 'text' });
  await open({ typ, targetid: 0, spezliste }).shows(
    Object.fromEntries(names.map((name) => [name, ''])),
  );
});

it('shows the last of several records, and keeps what was typed when the category changes', async () => {
  await fields('raum', { 1: 'text', 2: 'text', 3: 'text' });
  const values = [7, 8, 9].map((target_id) => ({
    target_id,
    spez_id: 1,
    value: `of ${target_id}`,
  }));
  await insert(db, 'vrk_spezifikation_value_raum', ...values);
  const { list, set, shows, type } = open({ typ: 'raeume', targetid: 7, spezliste: '1,2' });
  set({ targetid: 8 });
  set({ targetid: 9 });
  await shows({ F1: 'of 9', F2: undefined });
  type(2, 'typed');
  set({ spezliste: '2,3' });
  await shows({ F2: 'typed', F3: undefined });
  await list.saveSpez(9);
  expect(await stored('vrk_spezifikation_value_raum')).toEqual([
    '7/1: of 7',
    '8/1: of 8',
    '9/1: of 9',
    '9/2: typed',
  ]);
});

it('a save that nobody waits for stores the record it was called for', async () => {
  await fields('raum', { 1: 'text' });
  await insert(db, 'vrk_spezifikation_value_raum', { target_id: 8, spez_id: 1, value: 'of 8' });
  const { list, set, shows, type } = open({ typ: 'raeume', targetid: 7, spezliste: '1' });
  await shows({ F1: undefined });
  type(1, 'of 7');
  const saved = list.saveSpez(7);
  type(1, 'typed later');
  set({ targetid: 8 });
  await saved;
  await shows({ F1: 'of 8' });
  const again = list.saveSpez(8);
  type(1, 'typed later');
  await again;
  expect(await stored('vrk_spezifikation_value_raum')).toEqual(['7/1: of 7', '8/1: of 8']);
  expect(list.changed()).toBe(true);
});

it('a save that fails leaves the stored values, and can be repeated', async () => {
  await fields('raum', { 1: 'text' });
  await insert(db, 'vrk_spezifikation_value_raum', { target_id: 7, spez_id: 1, value: 'old' });
  const { list, shows, type } = open({ typ: 'raeume', targetid: 7, spezliste: '1' });
  await shows({ F1: 'old' });
  type(1, 'new');
  const trigger = (sql: string) => db.query({ sql, parameters: [] });
  await trigger(`CREATE TRIGGER full BEFORE INSERT ON vrk_spezifikation_value_raum
    BEGIN SELECT RAISE(ABORT, 'disk full'); END`);
  await expect(list.saveSpez(7)).rejects.toThrow('disk full');
  expect(await stored('vrk_spezifikation_value_raum')).toEqual(['7/1: old']);
  await trigger('DROP TRIGGER full');
  await list.saveSpez(7);
  expect(await stored('vrk_spezifikation_value_raum')).toEqual(['7/1: new']);
});

it.each([
  ['user', '999', 'GENERAL.GENERAL.notlisted'],
  ['user', '0', 'GENERAL.GENERAL.noselection'],
  ['auswahl', undefined, 'GENERAL.GENERAL.noselection'],
  ['janein', 'ja', 'ja'],
  ['auswahl', 'Kohle', 'Kohle'],
])('a choice field (%s) keeps "%s" when it is looked at', async (typ, value, shown) => {
  const fixture = TestBed.createComponent(SpezcontentComponent);
  const spez = { id: 1, name: 'F1', typ, auswahl: 'Gas;Strom', value };
  fixture.componentRef.setInput('spez', spez);
  await fixture.whenStable();
  const field = fixture.debugElement.query(By.directive(SelectComponent));
  expect(field.nativeElement.textContent.trim()).toBe(shown);
  // "OK" without a tap on another row
  vi.spyOn(TestBed.inject(DialogService), 'openDialog').mockImplementation(async (_, inputs) => ({
    elementid: (inputs as { scopevariable: string }).scopevariable,
  }));
  await field.componentInstance.selectElement();
  expect(spez.value).toBe(value);
});
