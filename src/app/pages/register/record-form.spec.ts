/*
 * Drives the record form over a database that takes real SQL, and judges it mainly by the rows it
 * leaves there. The setup before each test stores a small tree of categories, two user-defined
 * fields and installation 5; `open` then renders the form on a new or stored record and returns
 * helpers that type, choose and save. Alerts land in `told`, and short SQL helpers read the tables
 * back. Configuration and rows have to be changed before `open` where the form should start from
 * them, as it reads the REGIS setting once, when it is created.
 */
import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { hiding } from '../../../testing/hiding';
import { insert } from '../../../testing/rows';
import { Codes } from '../../components/code/codes.service';
import { ChoiceFieldComponent } from '../../components/fields/choice-field.component';
import { loadCategories } from '../../components/places/category-tree';
import { DialogService } from '../../components/dialog/dialog.service';
import { SelectComponent } from '../../components/select/select.component';
import type { SpezEntry } from '../../components/spezifikationen/spez-entry';
import { Scanner } from '../../platform/scanner';
import { Back } from '../../services/back/back.service';
import { DbService } from '../../services/db/db.service';
import { ElementDeletion } from '../../services/elements/delete.service';
import { LabelPrinter } from '../../services/labels/label-printer.service';
import { ObjectCache } from '../../services/places/objects';
import { ChangeMarks } from '../../services/places/register/change-marks.service';
import { NewIds } from '../../services/places/sync/new-ids.service';
import { OverlaysService } from '../../services/screen/overlays.service';
import { ToolsService } from '../../services/state/tools.service';
import { storeForms } from '../../services/unfinished/left-forms';
import { Unfinished } from '../../services/unfinished/unfinished.service';
import { ANLAGE, BAUTEIL } from '../anlagen/kinds';
import { RAUM } from '../raeume/kinds';
import { RecordFieldComponent } from '../record/record-field.component';
import type { RecordKind } from '../record/record-kind';
import { newRecord, type OpenedRecord, openRecord } from './record-data';
import { RecordFormComponent } from './record-form.component';

/**
 * Rows that are made on the device get ids from here on, so `id >= NEW` tells them from the rows
 * inserted with small ids, such as installation 5.
 */
const NEW = 1000000;

let db: DbService;
/**
 * Texts of the alerts in the order they came up. Emptied before each test, so that a comparison
 * with the whole array also proves that there was no further alert.
 */
let told: string[];

beforeEach(async () => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideIonicAngular(), provideTranslateService(), LabelPrinter],
  });
  db = TestBed.inject(DbService);
  // With '1' the form parses this to 1 and treats REGIS codes as in use. A test that wants them
  // off replaces the list before it opens the form.
  TestBed.inject(ToolsService).config.set([{ key: 'regisaktiv', value: '1' }]);
  told = [];
  const overlays = TestBed.inject(OverlaysService);
  // Keeps the text and resolves at once, as if the user had closed the alert; a save that waits
  // for it goes on.
  vi.spyOn(overlays, 'presentAlert').mockImplementation(async (text) => void told.push(text));

  // Two levels: 43 and 44 are groups, 431 and 432 are categories that hang on group 43 by `ref`.
  // Which column names the user-defined fields depends on the kind: for 431 an installation gets
  // field 7 from `spezanlagen`, a component field 8 from `spez`.
  await insert(
    db,
    'vrk_categories',
    { id: 43, ref: 1, level: 2, name: '430 Lüftung' },
    { id: 44, ref: 1, level: 2, name: '440 Strom' },
    { id: 431, ref: 43, level: 3, name: '431 Anlagen', spezanlagen: '7', spez: '8' },
    { id: 432, ref: 43, level: 3, name: '432 Teilklima', spezanlagen: '7' },
  );
  await insert(
    db,
    'vrk_spezifikationen',
    { id: 7, name: 'Leistung', speztyp: 'anlage', typ: 'text' },
    { id: 8, name: 'Bauart', speztyp: 'anlage', typ: 'text' },
  );
  // The stored installation that many tests open. Its REGIS code is finer than its category, so a
  // code that was derived anew would show, and `in_bearbeitung` 0 lets a test see whether a save
  // has marked it.
  const other = { name: 'Zuluft', regisfacid: '432.10', tech_id: 432 };
  await insert(db, 'vrk_anlagen', { id: 5, ...other, barcode: 'A', in_bearbeitung: 0 });
});

/**
 * Renders the form and returns what a test may do with it. Members that aren't public are reached
 * by their name in brackets, which TypeScript lets through.
 */
async function open(kind: RecordKind, opened: OpenedRecord | undefined) {
  const fixture = TestBed.createComponent(RecordFormComponent);
  // No objects are on offer here, so a new record that gets no place keeps asking for one in
  // `missing`.
  const lists = { objekte: [], kategorien: await loadCategories(db, 1) };
  // These inputs are required, and `ngOnInit` already reads `opened`, so they have to be set
  // before the first change detection.
  for (const [name, value] of Object.entries({ page: 'AnListePage', kind, opened, lists }))
    fixture.componentRef.setInput(name, value);
  fixture.autoDetectChanges();
  const form = fixture.componentInstance;
  // Asked anew at each use, as the list changes when the category brings its fields.
  const fields = () => form['spezChild']().spez();
  return {
    record: form.record,
    text: () => fixture.nativeElement.textContent,
    missing: form['missing'],
    unsaved: form.unsaved,
    // Types into the inputs by column, as Ionic would report it. With an empty object it only
    // waits until the form has settled, which several tests use before they read something
    // computed. A column without a field on the form makes it throw.
    type: async (texts: Record<string, string>) => {
      await fixture.whenStable();
      const parts = fixture.debugElement.queryAll(By.directive(RecordFieldComponent));
      for (const [column, value] of Object.entries(texts)) {
        const part = parts.find((each) => each.componentInstance.field().column === column)!;
        part.nativeElement
          .querySelector('ion-input, ion-textarea')
          .dispatchEvent(new CustomEvent('ionInput', { detail: { value } }));
      }
    },
    /** Into the user-defined field, once the category has brought it. */
    typeField: async (id: number, value: SpezEntry['value']) => {
      // Fields of the category are loaded after the form is rendered, so it waits for this one and
      // then writes into the entry itself, past the input.
      await vi.waitFor(() => expect(fields().map((each) => each.id)).toContain(id));
      fields().find((each) => each.id === id)!.value = value;
    },
    // The name has to be in the record first: `adopt` looks up the category and then drops it
    // unless the record still has that very name.
    takeName: async (name: string) => {
      form['set'](kind.name, name);
      await form['adopt'](kind.name, name);
    },
    /** Group, category or REGIS code, as the user chooses it. */
    choose: async (what: string, id: number | string) => {
      // Choice fields come and go with the choice before them: the one for the category needs a
      // group. Hence the wait before the search, and again after the choice, so that the next call
      // finds its field.
      await fixture.whenStable();
      const field = fixture.debugElement
        .queryAll(By.directive(ChoiceFieldComponent))
        .find(({ componentInstance }) => componentInstance.name() === what);
      field!.componentInstance.take(id);
      await fixture.whenStable();
    },
    // Opens the selection of the field with this label and waits for its end. What the dialog
    // answers is up to the test.
    look: async (what: string) => {
      await fixture.whenStable();
      const fields = fixture.debugElement.queryAll(By.directive(SelectComponent));
      await fields
        .find((each) => each.componentInstance.label() === what)!
        .componentInstance.selectElement();
    },
    save: () => form['saveElement'](),
    place: form.place,
    // What the form would leave behind if the system ended the app now.
    left: () => form['unsavedForm'](),
  };
}

const sql = async (text: string) => (await db.query({ sql: text, parameters: [] })).rows;
/**
 * Only rows made during the test by their id; installation 5 never shows up here.
 */
const stored = (columns: string, table = 'vrk_anlagen') =>
  sql(`SELECT ${columns} FROM ${table} WHERE id >= ${NEW}`);
/**
 * Empty values are left out, so a field that nobody filled in doesn't count, whether it has a row
 * or not.
 */
const values = (kind: string) =>
  sql(`SELECT target_id, value FROM vrk_spezifikation_value_${kind} WHERE value != ''`);

it('stores a new record with its own fields at once or not at all', async () => {
  const form = await open(ANLAGE, newRecord(ANLAGE, undefined, { tech_id: 431 }));
  await form.type({ name: "O'Neill", anzahl: '-2', jkosten: '1.250,50', baujahr: '' });
  await form.typeField(7, '12 kW');
  // Lets the record itself be written and fails only at its user-defined fields. If the two
  // weren't in one transaction, the record would stay behind without them.
  await sql(`CREATE TRIGGER stop BEFORE INSERT ON vrk_spezifikation_value_anlagen
    BEGIN SELECT raise(ABORT, 'full'); END`);
  await form.save();
  expect(told).toEqual(['GENERAL.ALERTS.nosave: full']);
  // Neither a row nor an id in the form: with an id left over, the next save would look for a
  // record that doesn't exist.
  expect([await stored('id'), form.record().id]).toEqual([[], 0]);

  await sql('DROP TRIGGER stop');
  // a double tap stores it once
  await Promise.all([form.save(), form.save()]);
  expect(form.record().id).toBe(NEW);
  // What was typed and what is stored differ: '-2' pieces become 1, '1.250,50' becomes 1250.5, and
  // an empty year becomes 0, which the form shows as empty again.
  expect(await stored('name, anzahl, jkosten, baujahr, ks, in_bearbeitung')).toEqual([
    { name: "O'Neill", anzahl: 1, jkosten: 1250.5, baujahr: 0, ks: 0, in_bearbeitung: 1 },
  ]);
  expect(await values('anlagen')).toEqual([{ target_id: NEW, value: '12 kW' }]);
  // the form shows what was stored
  expect(form.record()).toMatchObject({ anzahl: 1, jkosten: 1250.5, baujahr: '' });
  // A further save from the same form has to replace the value of the new record; a second row for
  // it would show in the list.
  await form.typeField(7, '15 kW');
  await form.save();
  expect(await values('anlagen')).toEqual([{ target_id: NEW, value: '15 kW' }]);
});

it('stores nothing while a number is none, or may be one of two', async () => {
  // Undefined stands for a question that the user closed without an answer. Nothing may be stored
  // then.
  const choose = vi.spyOn(TestBed.inject(OverlaysService), 'choose').mockResolvedValue(undefined);
  const form = await open(ANLAGE, await openRecord(db, ANLAGE, 5));
  // Installation 5 starts with `in_bearbeitung` 0 and gets 1 when it is stored, so an empty result
  // means that this save didn't go through.
  const saved = async (texts: Record<string, string>) => {
    await form.type(texts);
    await form.save();
    return sql('SELECT anzahl, baujahr, jkosten FROM vrk_anlagen WHERE in_bearbeitung = 1');
  };
  // Two entries can't be whole numbers, 'ca. 1998' and '1,5', and one alert names both.
  expect(await saved({ baujahr: 'ca. 1998', anzahl: '1,5', jkosten: '1.500' })).toEqual([]);
  expect(told).toEqual([
    expect.stringMatching(/^GENERAL.ALERTS.nosave:(<br>HELPERS.NUMBERS.whole){2}$/),
  ]);
  expect(await saved({ baujahr: '1998', anzahl: '1.500' })).toEqual([]);
  // The cost '1.500' can be read as 1,5 or as 1500, so the user is asked. The first choice is
  // skipped in the comparison.
  expect(choose.mock.lastCall?.[2].slice(1)).toEqual(['1,5', '1500']);
  choose.mockResolvedValue(1);
  // Nothing is typed again, as the entries are still in the form. Answer 1 picks '1,5' and the
  // cost becomes 1.5, while '1.500' as a count of pieces is stored as 1500.
  expect(await saved({})).toEqual([{ anzahl: 1500, baujahr: 1998, jkosten: 1.5 }]);
});

it.each([
  [12.345, 12.345],
  ['12.345', 12.345],
  ['12,5', 12.5],
  ['ca. 12', 'ca. 12'],
])('keeps a stored area of %o through every save', async (flaeche, kept) => {
  // A stored value isn't read like a typed one: the text '12.345' is 12.345 without a question,
  // and 'ca. 12' stays as it is instead of stopping the save.
  await insert(db, 'vrk_raumbuch', { id: 6, objekt_id: 1, tech_id: 1, flaeche });
  const form = await open(RAUM, await openRecord(db, RAUM, 6));
  await form.save();
  // The second save starts from what the first one put into the form, so a value that changes on
  // its way there and back would show now.
  await form.save();
  expect(await sql('SELECT flaeche FROM vrk_raumbuch')).toEqual([{ flaeche: kept }]);
});

it('stores a new record once, however fast the button is tapped', async () => {
  const form = await open(ANLAGE, newRecord(ANLAGE, undefined, { tech_id: 431 }));
  await form.type({ name: 'Abluft' });
  // Both calls start before either has finished, so the second can't go by the id that the first
  // one brings.
  await Promise.all([form.save(), form.save()]);
  expect(await stored('name')).toEqual([{ name: 'Abluft' }]);
});

it("doesn't put the old code back when it is saved at once after a scan", async () => {
  const { record, save } = (await open(ANLAGE, await openRecord(db, ANLAGE, 5)))!;
  const scanner = TestBed.inject(Scanner);
  Object.defineProperty(scanner, 'available', { value: true });
  vi.spyOn(scanner, 'scan').mockResolvedValue('B');
  const changes = TestBed.inject(ChangeMarks);
  // The real method is bound before it is replaced, or the replacement would call itself.
  const mark = changes.mark.bind(changes);
  vi.spyOn(changes, 'mark').mockImplementation(async (...code) => {
    // Starts the save of the form, which was opened with code 'A', while the code is being changed
    // to 'B'. The save must not write 'A' over it.
    await Promise.all([mark(...code), save()]);
  });
  await TestBed.inject(Codes).replace('anlagen', record());
  expect(await sql('SELECT barcode FROM vrk_anlagen WHERE id = 5')).toEqual([{ barcode: 'B' }]);
});

it.each(['name', 'field'])(
  'the %s that is typed while a new record is being stored stays, and is still to be saved',
  async (where) => {
    const form = await open(ANLAGE, newRecord(ANLAGE, undefined, { tech_id: 431 }));
    const type = (text: string) =>
      where === 'name' ? form.type({ name: text }) : form.typeField(7, text);
    await type('Abluft');
    const transaction = db.transaction.bind(db);
    // Types between the commit and the moment the form learns of it. The row has 'Abluft' by then,
    // so the form may take only that as saved and has to keep 'Abluft Küche' as a change.
    vi.spyOn(db, 'transaction').mockImplementationOnce(async (work) => {
      const done = await transaction(work);
      await type('Abluft Küche');
      return done;
    });
    await form.save();
    // its fields follow to the new id
    await form.type({});
    expect(form.unsaved()).toBe(true);
    await form.save();
    expect(form.unsaved()).toBe(false);
    // Name and user-defined field are read under the same column name, so one check serves both
    // runs.
    const names = [...(await stored('name AS value')), ...(await values('anlagen'))];
    expect(names).toContainEqual(expect.objectContaining({ value: 'Abluft Küche' }));
  },
);

it.each([
  [ANLAGE, ''],
  [BAUTEIL, ''],
  [RAUM, 'RAEUME.name'],
])(
  'asks for nothing that it has closed where the server has nothing ($element)',
  async (kind, asks) => {
    // With an `online_id` the record is known to the server, but its name, place and category are
    // empty. Where a kind closes these once the server has the record, the user couldn't fill them
    // in, so they mustn't be asked for.
    await insert(db, kind.table as 'vrk_anlagen', { id: 6, online_id: 6 });
    const form = await open(kind, await openRecord(db, kind, 6));
    await form.type({});
    expect(form.missing()).toBe(asks);
  },
);

it('names an object that the user can choose for no other record', async () => {
  await insert(db, 'vrk_objekte', { id: 9, kurzname: 'Kita Am Anger' });
  await TestBed.inject(ObjectCache).getObjekteArray();
  // The list of objects that `open` passes is empty, so the name on the form can't come from the
  // choices.
  await sql('UPDATE vrk_anlagen SET objekt_id = 9');
  const form = await open(ANLAGE, await openRecord(db, ANLAGE, 5));
  await form.type({});
  expect(form.text()).toContain('Kita Am Anger');
});

it('says so when the record is gone by now', async () => {
  const form = await open(ANLAGE, await openRecord(db, ANLAGE, 5));
  // The row goes after the form was opened. Storing then yields no id, which the form turns into
  // an error and so into an alert.
  await sql('DELETE FROM vrk_anlagen');
  await form.save();
  expect(told).toEqual(['GENERAL.ALERTS.nosave: REGISTER.norecord']);
});

it('an installation keeps a cost centre that is no longer on offer when it is looked at', async () => {
  await sql('UPDATE vrk_anlagen SET ks = 77 WHERE id = 5');
  const form = await open(ANLAGE, await openRecord(db, ANLAGE, 5));
  // "OK" without a tap on another row
  vi.spyOn(TestBed.inject(DialogService), 'openDialog').mockImplementation(async (_, inputs) => ({
    elementid: (inputs as { scopevariable: number }).scopevariable,
  }));
  await form.look('ANLAGEN.costcentre');
  // The dialog hands back the value it was given, 77, though no cost centre on offer has it. It
  // must neither fall to 0 nor count as a change.
  expect([form.record()['ks'], form.unsaved()]).toEqual([77, false]);
});

it.each([
  [ANLAGE, 'vrk_anlagen', { objekt_id: 1, geb_id: 98, raum_id: 97 }],
  [ANLAGE, 'vrk_anlagen', { objekt_id: 1, geb_id: 0, raum_id: 8 }],
  [RAUM, 'vrk_raumbuch', { objekt_id: 1, gebaeude: 98, geschoss: 99 }],
] as const)(
  'a place that is newer than the device stays through a save ($element)',
  async (kind, table, place) => {
    // Room 8 names building 98 and floor 99, for which there are no rows. In the second case the
    // record has room 8 but building 0, and even that contradiction has to outlast a save of the
    // name.
    await insert(db, 'vrk_raumbuch', { id: 8, geschoss: 99, gebaeude: 98 });
    await insert(db, table, { id: 6, tech_id: 431, ...place });
    const form = await open(kind, await openRecord(db, kind, 6));
    await form.type({ [kind.name]: 'Neu' });
    await form.save();
    expect(await sql(`SELECT * FROM ${table} WHERE id = 6`)).toMatchObject([
      { ...place, [kind.name]: 'Neu' },
    ]);
  },
);

it('marks the installation of a component, which has fields of its own', async () => {
  // The component has the same category as installations may have, but gets field 8 from it, not
  // 7.
  const given = { anlage_id: 5, tech_id: 431 };
  const form = await open(BAUTEIL, newRecord(BAUTEIL, undefined, given));
  await form.type({ bezeichnung: 'Motor' });
  await form.typeField(8, 'Riemen');
  await form.save();
  expect(await stored('bezeichnung, anlage_id, tech_id', 'vrk_anlagen_teile')).toEqual([
    { bezeichnung: 'Motor', ...given },
  ]);
  expect(await values('bauteile')).toEqual([{ target_id: NEW, value: 'Riemen' }]);
  // The change is marked on installation 5, though its own columns weren't touched.
  expect(await sql('SELECT id FROM vrk_anlagen WHERE in_bearbeitung = 1')).toEqual([{ id: 5 }]);
});

describe('category and REGIS code', () => {
  const [GROUP, CATEGORY] = ['GENERAL.GENERAL.category', 'GENERAL.GENERAL.category2'];
  // The row with the highest id: the new record if the test made one, else installation 5.
  const saved = () => sql('SELECT tech_id, regisfacid FROM vrk_anlagen ORDER BY id DESC LIMIT 1');

  it('stay as they are stored until the user chooses', async () => {
    const form = await open(ANLAGE, await openRecord(db, ANLAGE, 5));
    await form.type({ hersteller: 'Nord' });
    await form.save();
    expect(await saved()).toEqual([{ tech_id: 432, regisfacid: '432.10' }]);
    await form.choose(GROUP, 44);
    // Another group makes the old category and its code invalid, so both are emptied at once and
    // not only when the next category is chosen.
    expect(form.record()).toMatchObject({ tech_id: 0, regisfacid: '' });
    await form.choose(GROUP, 43);
    await form.choose(CATEGORY, 431);
    await form.save();
    // No code was picked along with category 431, so '431' is stored in place of none.
    expect(await saved()).toEqual([{ tech_id: 431, regisfacid: '431' }]);
  });

  it('are asked for step by step, as their fields appear', async () => {
    const form = await open(ANLAGE, newRecord(ANLAGE));
    await form.type({ name: 'Abluft' });
    // Only the group is asked for at first. The category follows once there is a group to choose
    // it from, and a name of mere blanks counts as none.
    expect(form.missing()).toBe(`GENERAL.FM.object, ${GROUP}`);
    await form.choose(GROUP, 43);
    expect(form.missing()).toBe(`GENERAL.FM.object, ${CATEGORY}`);
    await form.choose(CATEGORY, 431);
    await form.type({ name: ' ' });
    expect(form.missing()).toBe('GENERAL.FM.object, ANLAGEN.name');
    expect((await open(RAUM, newRecord(RAUM))).missing()).toBe(
      `GENERAL.FM.object, ${GROUP}, RAEUME.name`,
    );
  });

  it('keep a code that the account no longer uses', async () => {
    // Without the setting the form takes only the category from a choice and leaves the code
    // alone, which is why '432.10' stays beside category 431.
    TestBed.inject(ToolsService).config.set([]);
    // A record that the server knows may have its category closed; with 0 it can still be chosen.
    await sql('UPDATE vrk_anlagen SET online_id = 0');
    const form = await open(ANLAGE, await openRecord(db, ANLAGE, 5));
    await form.choose(CATEGORY, 431);
    await form.save();
    expect(await saved()).toEqual([{ tech_id: 431, regisfacid: '432.10' }]);
  });

  it('come with a name that another record has', async () => {
    const form = await open(ANLAGE, newRecord(ANLAGE));
    await form.takeName('Zuluft');
    await form.save();
    expect(await saved()).toEqual([{ tech_id: 432, regisfacid: '432.10' }]);
    await form.takeName('Abluft');
    // The record has an id by now, and from then on a name no longer brings a category.
    expect(form.record().tech_id).toBe(432);
  });
});

it('knows what only it holds, in fields of its own too', async () => {
  // A record without a code gets a new one as it is opened. That alone is no unsaved work, yet the
  // next save stores it.
  await sql("UPDATE vrk_anlagen SET barcode = ''");
  const form = await open(ANLAGE, await openRecord(db, ANLAGE, 5));
  expect(form.unsaved()).toBe(false);
  await form.typeField(7, '12 kW');
  expect(form.unsaved()).toBe(true);
  await form.save();
  expect(form.unsaved()).toBe(false);
  expect(await sql("SELECT id FROM vrk_anlagen WHERE barcode = ''")).toEqual([]);
});

it('what was typed when the app was ended lies over the record as it is by then', async () => {
  const hide = hiding();
  const unfinished = TestBed.inject(Unfinished);
  await unfinished.start();
  const form = await open(ANLAGE, await openRecord(db, ANLAGE, 5));
  await form.type({ hersteller: 'Nordluft', jkosten: '1.250' });
  await form.typeField(7, '12 kW');
  hide(true);
  const left = () => sql('SELECT * FROM lokal_unfinished');
  await vi.waitFor(async () => expect(await left()).toHaveLength(1));
  // it was an earlier run
  TestBed.inject(Back).unsaved = () => [];
  await sql('UPDATE lokal_unfinished SET hidden_at = 1');
  // The record changes in the meantime: `hersteller` was typed in the form as well, the other two
  // weren't. Only what was typed may lie over the new row.
  await sql("UPDATE vrk_anlagen SET bemerkung = 'neu', hersteller = 'alt', bilder = 3");

  const again = await open(ANLAGE, await openRecord(db, ANLAGE, 5));
  // The form doesn't wait for the old entries when it starts, so they appear a little later.
  await vi.waitFor(() => expect(again.record()['hersteller']).toBe('Nordluft'));
  expect(again.record()).toMatchObject({ bemerkung: 'neu', bilder: 3, tech_id: 432 });
  // '1.250' can be read in two ways and is kept as typed. It is emptied before the save, which
  // would have to ask about it.
  expect(again.record()['jkosten']).toMatchObject({ typed: '1.250' });
  expect([again.unsaved(), await unfinished.left()]).toEqual([true, []]);
  await again.type({ jkosten: '' });
  // the app ends right after the transaction
  vi.spyOn(unfinished, 'whileSaving').mockImplementation((save) => save());
  await again.save();
  expect(await left()).toEqual([]);
  expect(await values('anlagen')).toEqual([{ target_id: 5, value: '12 kW' }]);
  expect(await sql('SELECT hersteller, bemerkung FROM vrk_anlagen')).toEqual([
    { hersteller: 'Nordluft', bemerkung: 'neu' },
  ]);
});

describe('a new record that was typed when the app was ended', () => {
  // THEN is where the record was typed, in a building and on a floor that have ids of the device.
  // LATER is where the form is opened the next time, in another object.
  const [THEN, LATER] = [
    { objekt_id: 1, geb_id: 1000000, etage_id: 1000001, raum_id: 0 },
    { objekt_id: 2, geb_id: 3, etage_id: 4, raum_id: 0 },
  ];
  beforeEach(async () => {
    const { objekt_id, geb_id: gebaeude } = THEN;
    await insert(db, 'vrk_objekte', { id: objekt_id }, { id: 2 });
    await insert(db, 'vrk_raumbuch_gebaeude', { id: gebaeude, objekt_id }, { id: 3, objekt_id: 2 });
    const floor = { id: THEN.etage_id, objekt_id, gebaeude };
    // Floors and rooms share this table; the second row is a room, as `geschoss` points to its
    // floor.
    await insert(db, 'vrk_raumbuch', floor, { id: 1000002, objekt_id, geschoss: floor.id });
  });
  // Stands in for an app that was ended: the entries are written as they would be left behind,
  // without a save of the record.
  const ended = async (kind: RecordKind, opened: OpenedRecord, name: string) => {
    const form = await open(kind, opened);
    await form.type({ [kind.name]: name });
    for (const statement of storeForms([form.left()])) await db.query(statement);
    await sql('UPDATE lokal_unfinished SET hidden_at = 1');
  };

  it.each([
    ['', async () => undefined, THEN],
    [
      'under the ids of the server, once that has them',
      async () => {
        const how = { tosend: false };
        const [building, floor] = [
          { altID: 1000000, neuID: 60 },
          { altID: 1000001, neuID: 61 },
        ];
        // Building 1000000 becomes 60 and floor 1000001 becomes 61. The entries left behind hold
        // the old ids and have to come back with the new ones.
        await TestBed.inject(NewIds).take({ kind: 'gebaeude', rows: [] }, [building], how);
        await TestBed.inject(NewIds).take({ kind: 'raeume', rows: [] }, [floor], how);
      },
      { ...THEN, geb_id: 60, etage_id: 61 },
    ],
    [
      'as far as that is still there',
      () => TestBed.inject(ElementDeletion).deletePlaces({ gebaeude: [THEN.geb_id] }),
      { ...THEN, geb_id: 0, etage_id: 0 },
    ],
  ])('comes back where it was %s', async (_, meanwhile, place) => {
    await ended(RAUM, newRecord(RAUM, THEN, { tech_id: 431 }), 'Archiv');
    await meanwhile();
    const form = await open(RAUM, newRecord(RAUM, LATER, { tech_id: 432 }));
    await vi.waitFor(() => expect(form.record()['bezeichnung']).toBe('Archiv'));
    // The form was opened at LATER with category 432, but place and category of the earlier
    // entries win.
    expect([form.place(), form.record().tech_id]).toEqual([place, 431]);
  });

  it('takes no room along into the building where its installation is by now', async () => {
    const given = { anlage_id: 5, tech_id: 431 };
    await ended(BAUTEIL, newRecord(BAUTEIL, { ...THEN, raum_id: 1000002 }, given), 'Motor');
    // The installation now stands in building 3, while the entries name a room in building
    // 1000000. The typed name comes back, but the place stays that of the installation.
    const moved = { ...LATER, etage_id: 0 };
    const form = await open(BAUTEIL, newRecord(BAUTEIL, moved, given));
    await vi.waitFor(() => expect(form.record()['bezeichnung']).toBe('Motor'));
    expect(form.place()).toEqual(moved);
  });
});
