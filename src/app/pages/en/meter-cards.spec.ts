import type { Type } from '@angular/core';
import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { hiding } from '../../../testing/hiding';
import { A, insertPlaces } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { DbService } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { LabelPrinter } from '../../services/labels/label-printer.service';
import { storedMeter } from '../../services/meters/meters';
import { OverlaysService } from '../../services/screen/overlays.service';
import { leftForms } from '../../services/unfinished/left-forms';
import { Unfinished } from '../../services/unfinished/unfinished.service';
import { newMeter } from './en-data';
import { MeterFormComponent } from './meter-form.component';
import { MeterReadingComponent } from './meter-reading.component';

const LISTS = { lists: { objekte: [], kategorien: [], adressen: [] } };

let db: DbService;
let told: string[];

beforeEach(() => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideIonicAngular(), provideTranslateService(), LabelPrinter],
  });
  db = TestBed.inject(DbService);
  told = [];
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(overlays, 'presentAlert').mockImplementation(async (text) => void told.push(text));
  vi.spyOn(overlays, 'confirm').mockResolvedValue(true);
});

const sql = (text: string) => db.query({ sql: text, parameters: [] });
const breakAt = (step: string) =>
  sql(`CREATE TRIGGER stop BEFORE ${step} BEGIN SELECT raise(ABORT, 'full'); END`);

it('keeps a typed reading until it is stored, and deletes none of the server', async () => {
  const known = {
    id: '1',
    ev_datum: '2026-01-05 00:00:00',
    ev_zaehlerstand: '7,5',
    online_id: '1',
  };
  const verbrauch = JSON.stringify([{ ...known, ev_user: '4' }]);
  await insert(db, 'vrk_energie', { id: A, online_id: 9, verbrauch });
  const fixture = TestBed.createComponent(MeterReadingComponent);
  fixture.componentRef.setInput('opened', { meter: (await storedMeter(db, 'id', A))! });
  fixture.autoDetectChanges();
  const card = fixture.componentInstance;
  card['ablesungtext'].set('12.5');

  await breakAt('UPDATE ON vrk_energie');
  await card['addablesung']();
  expect(told).toEqual(['GENERAL.ALERTS.nosave: full']);
  expect([card['ablesungtext'](), card['rows']().length, card.unsaved()]).toEqual([
    '12.5',
    1,
    true,
  ]);

  await sql('DROP TRIGGER stop');
  await Promise.all([card['addablesung'](), card['addablesung']()]);
  const now = await storedMeter(db, 'id', A);
  expect(JSON.parse(now!.verbrauch!)).toMatchObject([{ ev_user: '4' }, { id: 2, dif: 5 }]);
  expect([card['rows']().map(({ stand }) => stand), card.unsaved()]).toEqual([
    ['12,50', '7,50'],
    false,
  ]);

  await card['delverbrauch'](1);
  await card['delverbrauch'](2);
  expect((await storedMeter(db, 'id', A))!.verbrauch).toBe(verbrauch);
});

it('stores a new meter once, with its fields or not at all', async () => {
  await insert(db, 'vrk_spezifikationen', {
    id: 7,
    name: 'Versorger',
    speztyp: 'energie',
    typ: 'text',
  });
  const fixture = TestBed.createComponent(MeterFormComponent);
  fixture.componentRef.setInput('lists', { objekte: [], kategorien: [], adressen: [] });
  fixture.componentRef.setInput('opened', { meter: newMeter('17', 1) });
  fixture.autoDetectChanges();
  const form = fixture.componentInstance;
  const fields = () => form['spezChild']()!.spez();
  await vi.waitFor(() => expect(fields()).toHaveLength(1));
  expect(form.unsaved()).toBe(false);
  fields()[0].value = 'Stadtwerke';
  form['patch']({ objekt_id: 3 });

  await breakAt('INSERT ON vrk_energie_spez');
  await form['saveElement']();
  expect(told).toEqual(['GENERAL.ALERTS.nosave: full']);
  expect([await storedMeter(db, 'barcode', '17'), form.unsaved()]).toEqual([undefined, true]);

  await sql('DROP TRIGGER stop');
  await Promise.all([form['saveElement'](), form['saveElement']()]);
  expect((await sql('SELECT id, e_faktor FROM vrk_energie')).rows).toEqual([
    { id: A, e_faktor: '1.00' },
  ]);
  const values = await sql("SELECT target_id FROM vrk_energie_spez WHERE value = 'Stadtwerke'");
  expect([values.rows, form.unsaved()]).toEqual([[{ target_id: A }], false]);
});

it('what is typed while a meter is being stored stays in its fields, and is still to be saved', async () => {
  const fixture = TestBed.createComponent(MeterFormComponent);
  fixture.componentRef.setInput('lists', { objekte: [], kategorien: [], adressen: [] });
  fixture.componentRef.setInput('opened', { meter: newMeter('17', 1) });
  fixture.autoDetectChanges();
  const form = fixture.componentInstance;
  form['patch']({ e_bezeichnung: 'Strom' });
  const transaction = db.transaction.bind(db);
  vi.spyOn(db, 'transaction').mockImplementationOnce(async (work) => {
    const done = await transaction(work);
    form['patch']({ e_bezeichnung: 'Strom Keller' });
    form['faktor'].set('40');
    return done;
  });
  await form['saveElement']();
  expect(form.unsaved()).toBe(true);
  await form['saveElement']();
  expect(form.unsaved()).toBe(false);
  expect((await sql('SELECT id, e_bezeichnung, e_faktor FROM vrk_energie')).rows).toEqual([
    { id: A, e_bezeichnung: 'Strom Keller', e_faktor: '40' },
  ]);
});

/** Opens a card, and ends the app while it holds what `type` has typed. */
async function ended<C>(
  component: Type<C>,
  inputs: object,
  type: (card: C) => unknown,
): Promise<void> {
  const hide = hiding();
  await TestBed.inject(Unfinished).start();
  const fixture = await open(component, inputs);
  type(fixture.componentInstance);
  hide(true);
  const stored = () => sql('SELECT * FROM lokal_unfinished');
  await vi.waitFor(async () => expect((await stored()).rows).toHaveLength(1));
  // by another run
  await sql('UPDATE lokal_unfinished SET hidden_at = 1');
  fixture.destroy();
}

async function open<C>(component: Type<C>, inputs: object): Promise<ComponentFixture<C>> {
  const fixture = TestBed.createComponent(component);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  fixture.autoDetectChanges();
  await fixture.whenStable();
  return fixture;
}

const left = async () => (await leftForms(db)).length;

it('a reading that was typed when the app was ended is judged by what a colleague has read since', async () => {
  const reading = (id: number, ev_datum: string, ev_zaehlerstand: number) => ({
    ...{ id, ev_datum, ev_zaehlerstand, online_id: id },
  });
  const first = reading(1, '2026-01-05 00:00:00', 100);
  await insert(db, 'vrk_energie', { id: A, online_id: 9, verbrauch: JSON.stringify([first]) });
  const opened = async () => ({ opened: { meter: (await storedMeter(db, 'id', A))! } });
  await ended(MeterReadingComponent, await opened(), (card) => {
    card['ablesungtext'].set('120');
    card['ablesungdatum'].set('2026-01-07T08:00:00.000Z');
    card['bemerkung'].set('geschätzt');
  });

  const readings = JSON.stringify([first, reading(2, '2026-01-06 00:00:00', 130)]);
  await db.query(qb.updateTable('vrk_energie').set({ verbrauch: readings }));
  // what was typed for the meter itself is something else
  const form = await open(MeterFormComponent, { ...LISTS, ...(await opened()) });
  expect([form.componentInstance.unsaved(), await left()]).toEqual([false, 1]);
  form.destroy();

  const { componentInstance: card } = await open(MeterReadingComponent, await opened());
  await vi.waitFor(() => expect(card['ablesungtext']()).toBe('120'));
  await card['addablesung']();
  expect(told).toEqual(['ENERGIE.message12<br><br>ENERGIE.highest']);
  card['type']('140');
  await card['addablesung']();
  const stored = JSON.parse((await storedMeter(db, 'id', A))!.verbrauch!);
  expect(stored[2]).toMatchObject({
    ...{ ev_datum: '2026-01-07T08:00:00.000Z', ev_bemerkung: 'geschätzt', dif: 10 },
  });
  await vi.waitFor(async () => {
    const { rows } = await sql('SELECT * FROM lokal_unfinished');
    expect(rows).toEqual([]);
  });
});

it('a new meter that was typed when the app was ended is there again, but not in a room that is gone', async () => {
  await insertPlaces(db);
  const opened = () => ({ ...LISTS, opened: { meter: newMeter('17', 1) } });
  await ended(MeterFormComponent, opened(), (form) => {
    const place = { objekt_id: A, geb_id: A, raum_id: A };
    form['typ'].set('raum');
    form['patch']({ e_bezeichnung: 'Strom', barcode: '18', ...place });
    form['faktor'].set({ typed: '1.500', kind: 'decimal', meanings: ['1500', '1.5'] });
  });
  await sql(`DELETE FROM vrk_raumbuch WHERE id = ${A}`);

  const { componentInstance: form } = await open(MeterFormComponent, opened());
  await vi.waitFor(() => expect(form.unsaved()).toBe(true));
  expect(form['meter']()).toMatchObject({
    ...{ id: 0, barcode: '18', e_bezeichnung: 'Strom' },
    ...{ objekt_id: A, geb_id: A, raum_id: 0 },
  });
  expect(form['faktor']()).toMatchObject({ typed: '1.500' });
  expect(form['missing']()).toBe('GENERAL.FM.room');
});

it('shows the factor of a meter that only the server has as it is typed', () => {
  const fixture = TestBed.createComponent(MeterFormComponent);
  fixture.componentRef.setInput('lists', { objekte: [], kategorien: [], adressen: [] });
  const meter = { ...newMeter('17', 1), id: 9, online_id: 9, e_faktor: '1.250' };
  fixture.componentRef.setInput('opened', { meter, sent: true });
  fixture.autoDetectChanges();
  expect((fixture.nativeElement as Element).textContent).toContain('1,250');
});

const [HERE, MISSING, NONE] = ['Altbau', 'GENERAL.GENERAL.nothere', 'GENERAL.GENERAL.unassigned'];

it.each([
  ['a new room', { geb_id: A, raum_id: 7 }, [HERE, MISSING]],
  ['a room in a new building', { geb_id: 7, raum_id: A }, [MISSING, 'Flur']],
  ['a new installation', { geb_id: 7, anlage_id: 7 }, [MISSING, MISSING]],
  ['an installation in no building', { anlage_id: A }, [NONE, 'Kessel']],
])('says where a known meter is that others have put at %s', async (_, at, texts) => {
  await insertPlaces(db);
  await insert(db, 'vrk_energie', { id: A, online_id: 9, objekt_id: A, ...at });
  const fixture = TestBed.createComponent(MeterFormComponent);
  fixture.componentRef.setInput('opened', { meter: await storedMeter(db, 'id', A) });
  fixture.componentRef.setInput('lists', LISTS.lists);
  await fixture.whenStable();
  const shown = [...fixture.nativeElement.querySelectorAll('meter-place fixed-field strong')];
  expect(shown.map(({ textContent }) => textContent).slice(2)).toEqual(texts);
});
