import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { A } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { DbService } from '../../services/db/db.service';
import { LabelPrinter } from '../../services/labels/label-printer.service';
import { storedMeter } from '../../services/meters/meters';
import { OverlaysService } from '../../services/screen/overlays.service';
import { newMeter } from './en-data';
import { MeterFormComponent } from './meter-form.component';
import { MeterReadingComponent } from './meter-reading.component';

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

it('shows the factor of a meter that only the server has as it is typed', () => {
  const fixture = TestBed.createComponent(MeterFormComponent);
  fixture.componentRef.setInput('lists', { objekte: [], kategorien: [], adressen: [] });
  const meter = { ...newMeter('17', 1), id: 9, online_id: 9, e_faktor: '1.250' };
  fixture.componentRef.setInput('opened', { meter, sent: true });
  fixture.autoDetectChanges();
  expect((fixture.nativeElement as Element).textContent).toContain('1,250');
});
