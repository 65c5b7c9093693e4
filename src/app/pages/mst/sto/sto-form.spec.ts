/*
 * Runs the real form against a test database and a trial server, and checks what ends up in the
 * rows, on the server and in the messages. `beforeEach` builds the same small world for each test:
 * two users, six categories, two priorities and one additional field. `open` makes a form from
 * inputs and returns handles to it, through which the tests type, save and send. `told` gathers
 * the messages and `closed` records whether the dialog has gone; both start afresh for each test.
 */
import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { ModalController, provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../../server/server';
import { A, addPhoto } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { listening } from '../../../../testing/told';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { ChoiceFieldComponent } from '../../../components/fields/choice-field.component';
import { Files } from '../../../platform/files';
import { DbService } from '../../../services/db/db.service';
import { ToolsService } from '../../../services/state/tools.service';
import { BeforeUpload } from '../../../services/transfer/before/before-upload.service';
import { storeForms } from '../../../services/unfinished/left-forms';
import { MstStoEditPage } from './sto-form.page';

/**
 * All values are texts, even ids and lists. A new fault begins with 21 and 211 unless a test sets
 * other defaults.
 */
const CONFIG = {
  techstruktur_stoerungen: '21,22,23,211,212,221',
  techstruktur_stoerungen_standardmain: '21',
  techstruktur_stoerungen_standard: '211',
  arStoStatus: '[{"id":"0","name":"offen"},{"id":"2","name":"erledigt"}]',
  arStoMelder: '[{"id":"3","name":"Albrecht"},{"id":"99","name":"Leitstelle"}]',
};

let server: TrialServer;
let db: DbService;
let told: string[];
let closed: boolean;

beforeEach(async () => {
  closed = false;
  const dialog = new DialogRef(() => (closed = true));
  // This has to come before the first `inject`, because TestBed can't be configured any more once
  // it has been instantiated.
  TestBed.configureTestingModule({
    providers: [provideIonicAngular(), { provide: DialogRef, useValue: dialog }],
  });
  server = await signedIn();
  db = TestBed.inject(DbService);
  const tools = TestBed.inject(ToolsService);
  // The signed-in user is also in the list below, which is where a new fault gets 'Krause,
  // Martina' from.
  tools.userId.set(1);
  tools.users.set([
    { id: 1, name: 'Krause, Martina' },
    { id: 3, name: 'Albrecht, Jonas' },
  ]);
  tools.config.set(Object.entries(CONFIG).map(([key, value]) => ({ key, value })));
  told = [];
  listening(told);

  const category = (id: number, ref: number, level: number) => ({ id, ref, level, name: `K${id}` });
  // The id without its last digit is the parent: 211 and 212 belong to 21, 221 to 22. Nothing
  // belongs to 23, which makes it the case of a main category without subcategories.
  await insert(
    db,
    'vrk_categories',
    ...[21, 22, 23].map((id) => category(id, 2, 2)),
    ...[211, 212, 221].map((id) => category(id, Math.floor(id / 10), 3)),
  );
  // Priority 7 is the default and gives two hours, 8 gives one. The deadlines expected below are
  // counted from these.
  const time = { typ: 1, reaktionseinheit: 'h' };
  await insert(
    db,
    'vrk_prioritaeten',
    { ...time, id: 7, name: 'Hoch', reaktionszeit: '2', standard: 1 },
    { ...time, id: 8, name: 'Sofort', reaktionszeit: '1' },
  );
  // The one additional field of a fault, which `typeField` fills.
  await insert(db, 'vrk_spezifikationen', {
    id: 5,
    name: 'Zugang',
    speztyp: 'stoerungen',
    typ: 'text',
  });
});
afterEach(() => {
  // One test fakes the date, which must not reach the next one even if that test fails halfway.
  vi.useRealTimers();
  return server.close();
});

/**
 * Opens a form and waits until it can be used. The bracket notation reaches protected members and
 * still has their names and types checked.
 */
async function open(inputs: Record<string, string | number>) {
  const fixture = TestBed.createComponent(MstStoEditPage);
  // The inputs are set before the first change detection, so the form never starts without them.
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  fixture.autoDetectChanges();
  const form = fixture.componentInstance;
  // A fault that is gone never gives a record but closes the dialog, so either of the two ends the
  // wait.
  await vi.waitFor(() => expect(closed || form['record']()).toBeTruthy());
  await fixture.whenStable();
  return {
    record: () => form['record']()!,
    missing: () => form['missing'](),
    unsaved: () => form.dialog.unsaved(),
    patch: form['patch'].bind(form),
    save: () => form['save'](),
    send: () => form['hochladen'](),
    isSending: () => form['sending'].active(),
    photograph: () => form['photoModal'](),
    takesInput: () => !fixture.nativeElement.querySelector('dialog-frame[inert]'),
    left: () => form.dialog.form!()!,
    // Presses the button that asks the server. A failed call brings a message and no heading, so
    // the wait accepts both.
    check: async () => {
      const element: HTMLElement = fixture.nativeElement;
      element.querySelector<HTMLElement>('.fields > ion-button')!.click();
      await vi.waitFor(() =>
        expect(told.length || element.querySelector('reported-records h2')).toBeTruthy(),
      );
      return element.querySelector<HTMLElement>('reported-records')!.textContent;
    },
    typeField: async (value: string) => {
      // The additional fields arrive after the record, so there may be nothing to type into yet.
      await vi.waitFor(() => expect(form['spezChild']().spez()).toHaveLength(1));
      form['spezChild']().spez()[0].value = value;
    },
    // Finds a field by its label and chooses through the component itself, so the change takes the
    // same way out of it as a tap on an entry. The wait lets it reach the record.
    choose: async (name: string, id: number) => {
      const fields = fixture.debugElement.queryAll(By.directive(ChoiceFieldComponent));
      const field = fields.find(({ componentInstance }) => componentInstance.name() === name);
      field!.componentInstance.take(id);
      await fixture.whenStable();
    },
  };
}

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;

const INSTALLATION = { typ: 'Anlage', mstname: 'Kessel', selectedItem: 12, selectedObjekt_id: 4 };

it('stores a new fault with its own fields at once or not at all, and once for two taps', async () => {
  const form = await open(INSTALLATION);
  expect([form.missing(), form.unsaved()]).toEqual(['Beschreibung', false]);
  // A blank is no description.
  form.patch({ beschreibung: ' ' });
  expect(form.missing()).toBe('Beschreibung');
  // The apostrophe would break a statement that had the text pasted into it.
  form.patch({ beschreibung: "Müller's Kessel" });
  await form.typeField('mit Schlüssel');
  // The fault's own row could be stored, but its additional field fails. Only a shared transaction
  // explains that no row is left afterwards.
  await sql(`CREATE TRIGGER stop BEFORE INSERT ON vrk_stoerungen_spez WHEN NEW.target_id > 0
    BEGIN SELECT raise(ABORT, 'full'); END`);
  await form.save();
  expect(told).toEqual(['Die Information wurde nicht gespeichert: full']);
  // The input still counts as unsaved, so it can be saved again after the failure.
  expect([await sql('SELECT id FROM vrk_stoerung'), form.unsaved()]).toEqual([[], true]);

  await sql('DROP TRIGGER stop');
  // The second call starts before the first has finished. The match below also checks the length,
  // so a second row would fail it.
  await Promise.all([form.save(), form.save()]);
  const stored = await sql('SELECT * FROM vrk_stoerung');
  expect(stored).toMatchObject([
    {
      id: A,
      online_id: 0,
      objekt_id: 4,
      anlage_id: 12,
      raum_id: 0,
      beschreibung: "Müller's Kessel",
      bearbeiter: 1,
      create_user: 1,
      st_melder: 'Krause, Martina',
      st_erfasser: 'Krause, Martina',
      st_prioritaet: '7',
      st_melder2_id: '0',
      katmain: 21,
      kat: 211,
    },
  ]);
  expect(await sql("SELECT target_id, value FROM vrk_stoerungen_spez WHERE value != ''")).toEqual([
    { target_id: A, value: 'mit Schlüssel' },
  ]);
  expect([form.record().id, form.unsaved()]).toEqual([A, false]);
});

it.each([
  ['of equipment', { akt_id: 5, beschreibung: 'Leiter: ' }, 'Beschreibung'],
  ['of a quick check', { ref_id: 6, quest_id: 9, beschreibung: 'Ist er dicht?' }, ''],
])('a fault %s starts with what was found out there', async (_, found, missing) => {
  // `typ` replaces the one of the installation, so item 12 is now a room and the installation
  // stays 0.
  const form = await open({ ...INSTALLATION, ...found, typ: 'Raum' });
  expect(form.record()).toMatchObject({ ...found, raum_id: 12, anlage_id: 0 });
  expect([form.missing(), form.unsaved(), form.left().values]).toMatchObject([missing, false, {}]);
  form.patch({ beschreibung: `${found.beschreibung}Sprosse lose` });
  expect([form.missing(), form.unsaved()]).toEqual(['', true]);
});

it('tells what the server has on an element, before an activity adds to it', async () => {
  // An open fault on an installation is taken from the server's own rows, so the expected text
  // follows from them.
  const known = server.rows('vrk_stoerung').find(({ anlage_id, status }) => anlage_id && !status)!;
  const on = (typ: string, selectedItem: number) =>
    open({ ...INSTALLATION, typ, selectedItem, akt_id: 5 });
  const found = await (await on('Anlage', known.anlage_id!)).check();
  expect(found).toMatch(/^ ?Störungen in der Anlage/);
  expect(found).toContain(`Nr ${known.nr} - ${known.beschreibung}`);
  // No fault is on item 999. A building is called 'Objekt' in the answer.
  const none = await (await on('Gebaeude', 999)).check();
  expect(none?.trim()).toBe('Es gibt keine passende Störung im Objekt');
  // A failed call must not look like an answer without faults: the place of the answer stays empty
  // and the error is told.
  server.fail('checkMst', { kind: 'errorBefore' });
  expect((await (await on('Gebaeude', 999)).check())?.trim()).toBe('');
  expect(told).toEqual([expect.stringContaining('Interner Fehler')]);
});

it('a new fault that was typed when the app was ended is as old as it was, and so is its deadline', async () => {
  // Only the date stands still. Timers stay real, or `waitFor` would not get on. Month 0 is
  // January.
  vi.useFakeTimers({ now: new Date(2027, 0, 8, 15), toFake: ['Date'] });
  await insert(db, 'vrk_objekte', { id: 4 });
  await insert(db, 'vrk_anlagen', { id: 12 });
  const form = await open(INSTALLATION);
  form.patch({ beschreibung: 'Laut' });
  for (const statement of storeForms([form.left()])) await db.query(statement);
  await sql('UPDATE lokal_unfinished SET hidden_at = 1');
  // Nearly three days later. A fault begun afresh would now get the 11th as its creation date.
  vi.setSystemTime(new Date(2027, 0, 11, 7));
  const again = await open(INSTALLATION);
  // `open` returns as soon as there is a record, which may be before the typed text is back in it.
  await vi.waitFor(() => expect(again.record().beschreibung).toBe('Laut'));
  // The deadline is two hours after 15:00 on the first day, by the default priority 7.
  const [cdate, datum] = ['2027-01-08 15:00:00', '2027-01-08 17:00:00'];
  expect(again.record()).toMatchObject({ cdate, create_time: cdate, datum });
});

// Each row has the default main category, the default subcategory and the pair that the fault
// begins with; the last row also changes what is on offer. Unknown ids become 0 as long as there
// is something to choose, 23 stands for itself, and 211 is dropped under 23 because it belongs to
// 21.
it.each([
  ['a deleted subcategory', '21', '999', [21, 0]],
  ['deleted ones', '998', '999', [0, 0]],
  ['deleted ones, and nothing else is on offer', '998', '999', [998, 999], '997'],
  ['a main category without others', '23', '', [23, 23]],
  ['the subcategory of another one', '23', '211', [23, 23]],
])('a new fault begins well where the defaults are %s', async (_, main, sub, begun, offered?) => {
  const values = {
    ...CONFIG,
    techstruktur_stoerungen_standardmain: main,
    techstruktur_stoerungen_standard: sub,
    ...(offered && { techstruktur_stoerungen: offered }),
  };
  const config = Object.entries(values).map(([key, value]) => ({ key, value }));
  // Set before the form is opened, since the defaults are read while it opens.
  TestBed.inject(ToolsService).config.set(config);
  const form = await open(INSTALLATION);
  expect([form.record().katmain, form.record().kat]).toEqual(begun);
  expect(form.unsaved()).toBe(false);
});

describe('of a stored fault', () => {
  // The deadline deliberately differs from what priority 7 would give, 16:30 on the first day. A
  // deadline counted anew without need would therefore show.
  const fault = {
    id: A,
    online_id: 70,
    objekt_id: 4,
    teil_id: 3,
    beschreibung: 'Laut',
    cdate: '2026-03-01 14:30:00',
    datum: '2026-03-09 08:00:00',
    create_time: '2026-03-01 14:30:00',
    st_massnahme: 1,
    st_prioritaet: '7',
    katmain: 21,
    kat: 211,
    st_melder2: 'Frau Winter',
    st_melder2_id: '12',
    status: 2,
  };
  // Runs after the outer `beforeEach`, which has made the database.
  beforeEach(() => insert(db, 'vrk_stoerung', fault));

  it('what nobody has changed stays, the deadline until priority or creation date change', async () => {
    const form = await open({ stoid: A });
    expect(form.unsaved()).toBe(false);
    await form.save();
    expect(await sql('SELECT * FROM vrk_stoerung')).toMatchObject([fault]);
    // One hour after 14:30 makes 15:30, and the deadline of the 9th is gone.
    await form.choose('Priorität', 8);
    await form.save();
    expect(await sql('SELECT datum, st_prioritaet FROM vrk_stoerung')).toEqual([
      { datum: '2026-03-01 15:30:00', st_prioritaet: '8' },
    ]);
  });

  it('the subcategory goes with its main category, which stands for itself where it has none', async () => {
    const form = await open({ stoid: A });
    // 23 has no subcategories, so it is entered as its own and nothing is missing.
    await form.choose('Kategorie', 23);
    expect([form.record().kat, form.missing()]).toEqual([23, '']);
    await form.save();
    // as it comes back from the server
    await sql('UPDATE vrk_stoerung SET katmain = 2');
    // 2 is the parent of 23. On opening, the main category is found again from `kat`, not taken
    // from the row.
    expect((await open({ stoid: A })).record()).toMatchObject({ katmain: 23, kat: 23 });
    await form.choose('Kategorie', 0);
    expect(form.record().kat).toBe(0);
    // 22 has a subcategory to choose, so `kat` becomes 0 and the form asks for one.
    await form.choose('Kategorie', 22);
    expect([form.record().kat, form.missing()]).toEqual([0, 'Unterkategorie']);
    await form.choose('Unterkategorie', 221);
    await form.save();
    expect(await sql('SELECT katmain, kat FROM vrk_stoerung')).toEqual([{ katmain: 22, kat: 221 }]);
  });

  it('nothing is stored once it is gone, and that is told', async () => {
    const form = await open({ stoid: A });
    // The row disappears behind the open form, as when something else removes it meanwhile.
    await sql('DELETE FROM vrk_stoerung');
    form.patch({ beschreibung: 'Sehr laut' });
    expect(await form.save()).toBe(false);
    expect(told).toEqual([expect.stringMatching(/nicht gespeichert: Diesen Eintrag gibt es/)]);
    // Saving must not insert the fault again, and the typed text stays unsaved instead of being
    // taken for stored.
    expect([await sql('SELECT id FROM vrk_stoerung'), form.unsaved()]).toEqual([[], true]);
    await open({ stoid: A });
    expect([told[1], closed]).toEqual([expect.stringMatching(/^Diesen Eintrag gibt es/), true]);
  });
});

// Each row has the chosen id, the typed text and the stored text. A user's name is filled in from
// the id, 99 is on the configured list but no user and so stays without a name, and -1 needs an
// address typed in.
it.each([
  ['nobody', 0, '', ''],
  ['a user', 3, '', 'Albrecht, Jonas'],
  ['somebody who is no user', 99, '', ''],
  ['an e-mail address', -1, 'winter@schule.example', 'winter@schule.example'],
])('stores %s as the notifier of a new fault', async (_, id, st_melder2, stored) => {
  const form = await open(INSTALLATION);
  form.patch({ beschreibung: 'Laut' });
  if (id) await form.choose('Name Melder', id);
  expect(form.missing()).toBe(id < 0 ? 'E-Mail Melder' : '');
  form.patch({ st_melder2 });
  await form.save();
  // The second time the fault is already stored. It must neither add a row nor change the
  // notifier.
  await form.save();
  expect(await sql('SELECT st_melder2, st_melder2_id FROM vrk_stoerung')).toEqual([
    { st_melder2: stored, st_melder2_id: `${id}` },
  ]);
});

describe('sends the fault', () => {
  const onServer = () =>
    server.rows('vrk_stoerung').filter(({ beschreibung }) => beschreibung === 'Sehr laut');

  // Each row has the failing call and its kind, then whether the form closes, how many faults and
  // photos reach the server, and the message. Once the server has the fault, a lock or photo that
  // fails no longer keeps the form open.
  it.each([
    ['', undefined, [true, 1, 1], /^1 Eintrag ist hochgeladen.$/],
    ['without a network', ['*', 'cutRequest'], [false, 0, 0], /noch auf dem Gerät/],
    ['that the server leaves out', ['uploadmst', 'skips'], [false, 0, 0], /nicht alles/],
    ['though its lock stays', ['setAppNull', 'errorBefore'], [true, 1, 0], /Entsperrung/],
    ['though its photo stays', ['uploaddatei', 'errorBefore'], [true, 1, 0], /Bilder konnten/],
  ] as const)('%s', async (_, fault, [gone, faults, photos], text) => {
    await insert(db, 'vrk_stoerung', {
      id: A,
      objekt_id: 4,
      akt_id: 6,
      beschreibung: 'Laut',
      kat: 211,
      st_prioritaet: '7',
    });
    // The fault hangs on an activity, so its photo lies in the folder for those.
    await addPhoto(db, TestBed.inject(Files), 'aktstobilder', A);
    const form = await open({ stoid: A });
    form.patch({ beschreibung: 'Sehr laut' });
    if (fault) server.fail(fault[0], { kind: fault[1], id: A }, Infinity);
    await form.send();
    expect(told).toEqual([expect.stringMatching(text)]);
    expect([closed, onServer().length, server.photos().length]).toEqual([gone, faults, photos]);
    // The row leaves the device only together with the closing form; otherwise it has to stay for
    // another try.
    expect((await sql('SELECT id FROM vrk_stoerung')).length).toBe(gone ? 0 : 1);
    // Holds even after a failed upload, because the input is stored on the device before it is
    // sent.
    expect(form.unsaved()).toBe(false);
  });

  it('once for two taps, and takes no input until that is over', async () => {
    const fault = { id: A, online_id: 70, beschreibung: 'Laut', kat: 211, st_prioritaet: '7' };
    await insert(db, 'vrk_stoerung', fault);
    const form = await open({ stoid: A });
    const compares = vi.spyOn(TestBed.inject(BeforeUpload), 'settle');
    const first = form.send();
    // Waits until the first sending is under way; the short interval keeps it from being over
    // before the second tap.
    await vi.waitFor(() => expect(compares).toHaveBeenCalled(), { interval: 1 });
    await form.send();
    expect(form.isSending()).toBe(true);
    await first;
    // The spy lets the real method run. A second sending would have called it twice.
    expect([compares.mock.calls.length, form.isSending()]).toEqual([1, false]);
  });

  it('not while the camera is on its way, whose photo would belong to nothing', async () => {
    const fault = { id: A, online_id: 70, beschreibung: 'Laut', kat: 211, st_prioritaet: '7' };
    await insert(db, 'vrk_stoerung', fault);
    const form = await open({ stoid: A });
    const camera = vi.spyOn(TestBed.inject(ModalController), 'create');
    // The camera never finishes opening, so the form stays in that state for the whole test. The
    // call below can't be awaited for the same reason.
    camera.mockReturnValue(new Promise(() => {}));
    void form.photograph();
    await form.send();
    expect(camera).toHaveBeenCalled();
    expect(server.calls.filter(({ call }) => call === 'uploadmst')).toEqual([]);
  });

  it('closed to the very next tap, and to what is typed after it was stored', async () => {
    const fault = { id: A, online_id: 70, beschreibung: 'Laut', kat: 211, st_prioritaet: '7' };
    await insert(db, 'vrk_stoerung', fault);
    const form = await open({ stoid: A });
    const sent = form.send();
    // Checked without any wait in between: a form that closed itself only with the next rendering
    // would still take a tap here.
    expect(form.takesInput()).toBe(false);
    // Lets the sending end before `afterEach` closes the server.
    await sent;
  });
});
