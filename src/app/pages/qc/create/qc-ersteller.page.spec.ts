/*
 * Opens the dialog for a new quick check on a test database and works on its signals directly,
 * mostly without touching the fields on the screen. The rows put in first decide what is offered:
 * objects, templates and variants that must not appear stand beside those that must. open waits
 * for the choices, fill enters a complete check, and closed collects what the dialog hands back.
 */
import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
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
import { QcErstellerPage } from './qc-ersteller.page';

let db: DbService;
let closed: unknown[];
let fixture: ComponentFixture<QcErstellerPage>;
let dialog: QcErstellerPage;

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
  const tools = TestBed.inject(ToolsService);
  tools.userId.set(6);
  // Has to be set before the dialog is created, which reads this setting once while it is built.
  tools.config.set([{ key: 'qc_fehler', value: '1' }]);
  // Object 4 is there to be left out, as its qc is 0.
  await insert(
    db,
    'vrk_objekte',
    { id: 3, kurzname: 'Schule', qc: 1 },
    { id: 4, kurzname: 'Halle', qc: 0 },
  );
  // The one room that can be drawn, so a larger sample still finds one, and none once the table is
  // emptied.
  await insert(db, 'vrk_raumbuch', { id: 11, objekt_id: 3, geschoss: 10, tech_id: 30 });
  // User 6 may use templates 1, 2 and 3. Of these 3 drops out for its modul, and 4 is missing from
  // the list. User 7 has none at all.
  await insert(db, 'vrk_user', { id: 6, qctemplates: '1,2,3' }, { id: 7, qctemplates: '' });
  const template = { modul: 'quickcheck', data: '[]', quest_first: '{}' };
  await insert(
    db,
    'vrk_audittemplate',
    { ...template, id: 1, name: 'Rundgang' },
    { ...template, id: 2, name: 'Hygiene', special: 1 },
    { ...template, id: 3, name: 'Audit', modul: 'servicecheck' },
    { ...template, id: 4, name: 'Anderer' },
  );
  await insert(
    db,
    'vrk_variants_stufen',
    { stufen_id: 1, stufen_value: '["red"]', stufen_maxpoints: 25 },
    { stufen_id: 2, stufen_value: '[]', stufen_maxpoints: 500 },
  );
  // Variant 3 isn't offered: it differs from the others by stufen_noten.
  await insert(
    db,
    'vrk_variants',
    { id: 1, name: 'Standard', maxpoints: 5, stufen_id: 1 },
    { id: 2, name: 'Zahl', maxpoints: 500, stufen_id: 2 },
    { id: 3, name: 'Noten', maxpoints: 6, stufen_id: 1, stufen_noten: 1 },
  );
  // Reads the objects into the cache, so it has to follow the inserts and come before the dialog
  // is opened.
  await TestBed.inject(ObjectCache).getObjekteArray();
});

async function open(): Promise<void> {
  fixture = TestBed.createComponent(QcErstellerPage);
  dialog = fixture.componentInstance;
  fixture.autoDetectChanges();
  // The variants are set last when the choices are loaded, so once they are there the templates
  // are too.
  await vi.waitFor(() => expect(dialog['variantChoices']()).not.toEqual([]));
}

/**
 * Sets just what is required. Template 2 is the special one, which is why the dialog later closes
 * with special true.
 */
function fill(variant = 1): void {
  dialog['checkname'].set("Rundgang 'Keller'");
  dialog['objekt_id'].set(3);
  dialog['template_id'].set(2);
  dialog['variante_id'].set(variant);
}

/**
 * Waits for the screen to follow the signals; the number of inputs then tells whether a count is
 * asked for.
 */
const inputs = async () => {
  await fixture.whenStable();
  return fixture.debugElement.queryAll(By.css('ion-input')).length;
};
const checks = async () =>
  (await db.query(qb.selectFrom('vrk_raumbuch_quickcheck').selectAll())).rows;

it('offers what the account and the user may check with', async () => {
  await open();
  expect(dialog['objekte']()).toEqual([{ id: 3, name: 'Schule' }]);
  // Ordered by name, so id 2 comes before id 1, and the special one is marked with (S).
  expect(dialog['templateChoices']()).toEqual([
    { id: 2, name: 'Hygiene (S)' },
    { id: 1, name: 'Rundgang' },
  ]);
  // No translations are loaded, so the keys themselves appear in the names. A variant that counts
  // failures shows neither its number nor its own name.
  expect(dialog['variantChoices']()).toEqual([
    { id: 1, name: 'GENERAL.GENERAL.points: 5, Standard' },
    { id: 2, name: 'GENERAL.GENERAL.failure' },
  ]);
  expect(dialog['locked']()).toBe('');
  // The user is read while the choices load, so the change takes effect with the next opening.
  TestBed.inject(ToolsService).userId.set(7);
  await open();
  expect(dialog['locked']()).toBe('MODALS.qcerstellen.notemplates');
});

it('asks for an acceptance number where failures in rooms are counted', async () => {
  await open();
  fill(1);
  expect(await inputs()).toBe(2);
  fill(2);
  expect(await inputs()).toBe(3);
  // Variant 2 is still chosen, but the field goes away because the check is now about
  // installations.
  dialog['typ'].set(dialog['typen'][1]);
  expect(await inputs()).toBe(2);
});

it('makes one check of two taps, and takes no sample once its box is empty again', async () => {
  await open();
  fill();
  dialog['randomauswahl'].set(true);
  expect(dialog['missing']()).toBe('MODALS.qcerstellen.numbertorandom');
  dialog['maxanzahl'].set('1');
  // The 1 stays in the hidden field. A stored maxanzahl of 0 shows that it was ignored, as room 11
  // could have been drawn.
  dialog['randomauswahl'].set(false);
  // The second call starts while the first is still storing; one result and one row are expected.
  await Promise.all([dialog['closeModal'](), dialog['closeModal']()]);
  const name = "Rundgang 'Keller'";
  expect(closed).toEqual([{ id: A, special: true }]);
  expect(await checks()).toMatchObject([{ bezeichnung: name, objekt: 'Schule', maxanzahl: 0 }]);
});

// The last value is both the number of times the dialog closed and the number of checks stored.
// Without vrk_lastids no id can be given out, so storing fails; without rooms the check is stored
// all the same, with an empty sample.
it.each([
  ['what could not be stored, and stays open', 'DROP TABLE vrk_lastids', 'nosave', 0],
  ['that nothing was there to draw from', 'DELETE FROM vrk_raumbuch', 'nosample', 1],
])('says %s', async (_, sql, text, count) => {
  const told = vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockResolvedValue();
  await open();
  fill();
  dialog['randomauswahl'].set(true);
  dialog['maxanzahl'].set('5');
  // Runs after the choices are loaded, so that it affects the storing and not the opening.
  await db.query({ sql, parameters: [] });
  await dialog['closeModal']();
  expect(told.mock.calls.map(([message]) => message)).toEqual([expect.stringContaining(text)]);
  expect([closed.length, (await checks()).length]).toEqual([count, count]);
});
