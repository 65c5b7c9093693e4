/*
 * Drives the quick entry of faults through its own methods, against a database and a trial server
 * that are set up anew for each test. A test puts a code into the scanner, lets the form scan and
 * save, and then compares the stored rows, the messages in `told` and the results in `closed`. The
 * form's protected members are reached by bracket access.
 */
import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../../server/server';
import { answering } from '../../../../testing/answers';
import { A } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { provideScanner, type TestScanner } from '../../../../testing/scanner';
import { signedIn } from '../../../../testing/server';
import { listening } from '../../../../testing/told';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { Scanner } from '../../../platform/scanner';
import { DbService } from '../../../services/db/db.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ToolsService } from '../../../services/state/tools.service';
import { SpracheingabePage } from './sto-quick.page';

/**
 * Both come back as numbers in the stored fault: 21 as `katmain` and 211 as `kat`.
 */
const CONFIG = {
  techstruktur_stoerungen_standardmain: '21',
  techstruktur_stoerungen_standard: '211',
};

let server: TrialServer;
let db: DbService;
let told: string[];
let closed: unknown[];
let form: SpracheingabePage;

beforeEach(async () => {
  closed = [];
  // An empty `closed` therefore means that the form is still open.
  const dialog = new DialogRef((result) => closed.push(result));
  TestBed.configureTestingModule({
    providers: [provideIonicAngular(), provideScanner(), { provide: DialogRef, useValue: dialog }],
  });
  server = await signedIn();
  db = TestBed.inject(DbService);
  const tools = TestBed.inject(ToolsService);
  // The stored fault has this id as `bearbeiter`, and the last test finds its fault on the server
  // by it.
  tools.userId.set(1);
  tools.config.set(Object.entries(CONFIG).map(([key, value]) => ({ key, value })));
  told = [];
  const overlays = TestBed.inject(OverlaysService);
  listening(told);
  // whoever sends again what may be there already is asked
  answering();
  vi.spyOn(overlays, 'confirm').mockResolvedValue(true);

  await insert(db, 'vrk_prioritaeten', { id: 7, typ: 1, standard: 1 });
  // Shares its code 111 with the room Keller, so only the chosen kind can decide between the two.
  await insert(db, 'vrk_anlagen', { id: 1, objekt_id: 4, name: 'Kessel', barcode: '111' });
  // Names no object itself: the 4 expected for it below is that of unit 1.
  await insert(db, 'vrk_anlagen_teile', {
    id: 2,
    anlage_id: 1,
    bezeichnung: 'Pumpe',
    barcode: '2',
  });
  await insert(
    db,
    'vrk_raumbuch',
    { id: 3, online_id: 3, objekt_id: 5, bezeichnung: 'Keller', barcode: '111' },
    { id: 4, online_id: 4, objekt_id: 5, bezeichnung: 'Lager', barcode: '3' },
  );

  const fixture = TestBed.createComponent(SpracheingabePage);
  fixture.componentRef.setInput('mststandardobjekt', 9);
  fixture.autoDetectChanges();
  await fixture.whenStable();
  form = fixture.componentInstance;
  // The apostrophe would end a string literal early if the text were written into the SQL instead
  // of bound.
  form['texteingabe'].set("Läuft nicht, sagt O'Neill");
});
afterEach(() => server.close());

const stored = async (columns = 'beschreibung') =>
  (await db.query({ sql: `SELECT ${columns} FROM vrk_stoerung`, parameters: [] })).rows;

/**
 * Kind and code have to be set before the call, since `scan` reads both while it runs.
 */
async function scan(typ: 'anlage' | 'raum', code: string): Promise<void> {
  form['elementtyp'].set(typ);
  (TestBed.inject(Scanner) as TestScanner).next = code;
  await form['scan']();
}

const nothing = { anlage_id: 0, teil_id: 0, raum_id: 0 };

// Each row has the chosen kind, the code, the kind and name found, and the place stored. In the
// fourth, no unit or part carries code 3, so the search goes on to the other kinds, finds room 4
// and switches the form to `raum`. Saving then looks among rooms only and finds it again.
it.each([
  ['anlage', '111', 'anlage', 'Kessel', { ...nothing, objekt_id: 4, anlage_id: 1 }],
  ['anlage', '2', 'anlage', 'Pumpe', { ...nothing, objekt_id: 4, teil_id: 2 }],
  ['raum', '111', 'raum', 'Keller', { ...nothing, objekt_id: 5, raum_id: 3 }],
  ['anlage', '3', 'raum', 'Lager', { ...nothing, objekt_id: 5, raum_id: 4 }],
  ['raum', '2', 'anlage', 'Pumpe', { ...nothing, objekt_id: 4, teil_id: 2 }],
] as const)('a scan among %s of %s is a fault of %s %s', async (typ, code, kind, name, place) => {
  await scan(typ, code);
  expect([form['elementtyp'](), form['names']()]).toEqual([kind, { [kind]: name }]);
  await form['saveSP'](false);
  // The priority with id 7 is the standard one and is stored as text.
  const defaults = { bearbeiter: 1, katmain: 21, kat: 211, st_prioritaet: '7', st_melder2_id: '0' };
  expect(await stored('*')).toMatchObject([{ ...place, ...defaults, id: A }]);
  expect(closed).toEqual([{ result: 1 }]);
});

it('a code that leads nowhere stores nothing, and without an element the scan counts for nothing', async () => {
  await scan('anlage', 'unknown');
  await form['saveSP'](false);
  // Told twice, because saving looks the code up again after the scan has failed.
  expect(told).toEqual(Array(2).fill('Der Barcode wurde nicht gefunden'));
  expect([await stored(), closed, form.dialog.unsaved()]).toEqual([[], [], true]);
  // The unknown code is still held, but for `objekt` the form takes the standard object 9 without
  // looking any code up.
  form['elementtyp'].set('objekt');
  // The second call finds the first one still sending and returns, which leaves a single row.
  await Promise.all([form['saveSP'](false), form['saveSP'](false)]);
  expect(await stored('objekt_id, anlage_id')).toEqual([{ objekt_id: 9, anlage_id: 0 }]);
});

it('takes no more words once it is being stored: it closes after that', async () => {
  const saved = form['saveSP'](false);
  // Checked before the await, as the lock has to hold from the tap on and not just from the first
  // write.
  expect(form['sending'].active()).toBe(true);
  await saved;
});

it('a failed save is told, and the text stays', async () => {
  // Makes storing fail. The form then skips the upload, so just one message is expected.
  await db.query({ sql: 'DROP TABLE vrk_stoerung', parameters: [] });
  await form['saveSP'](true);
  expect(told).toEqual([expect.stringMatching(/^Die Information wurde nicht gespeichert: /)]);
  expect([closed, form.dialog.unsaved()]).toEqual([[], true]);
});

it('after a failed upload the next one sends the same fault, as it is by then', async () => {
  server.fail('uploadmst', { kind: 'errorBefore' });
  await form['saveSP'](true);
  // Still open because the device has the fault, yet nothing is unsaved: what was entered equals
  // what was stored.
  expect([closed, form.dialog.unsaved()]).toEqual([[], false]);
  expect(await stored('id')).toEqual([{ id: A }]);

  form['texteingabe'].set('Läuft wieder');
  // Moves the fault from object 9 to room 3 of object 5; the new place and text are laid over the
  // row kept under the same id.
  await scan('raum', '111');
  await form['saveSP'](true);
  // Once sent, the fault is gone from the device, and that lets the form close.
  expect([await stored(), closed]).toEqual([[], [{ result: 1 }]]);
  const sent = server.rows('vrk_stoerung').filter(({ create_user }) => create_user === 1);
  // The array must match in length too, so a second copy on the server would fail here.
  expect(sent).toMatchObject([{ beschreibung: 'Läuft wieder', objekt_id: 5, raum_id: 3 }]);
});
