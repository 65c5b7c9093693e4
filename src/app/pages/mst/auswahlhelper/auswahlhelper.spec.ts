/*
 * Runs the dialog as a user would, through its rendered fields and buttons, against a test
 * database that is filled anew for each test. A test opens the dialog, picks a kind, then takes
 * steps or scans a code, and looks at what came out. Results of the dialog gather in `closed` and
 * alert texts in `told`. The helpers wait for the fixture to settle, so they have to be awaited
 * one after the other.
 */
import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { provideScanner, type TestScanner } from '../../../../testing/scanner';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { Scanner } from '../../../platform/scanner';
import { DbService } from '../../../services/db/db.service';
import { PLACES } from '../../../services/elements/kinds';
import { ObjectCache } from '../../../services/places/objects';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { SharedService } from '../../../services/state/shared.service';
import { ToolsService } from '../../../services/state/tools.service';
import { AuswahlhelperModal } from './auswahlhelper.modal';

let fixture: ComponentFixture<AuswahlhelperModal>;
let closed: unknown[];
let told: string[];

/** Installation 41 is in no building, and its category was deleted. Faults can be reported in objects 1 and 2, defects in 1. */
beforeEach(async () => {
  // Both lists live outside the tests, so what an earlier test left must go.
  closed = [];
  told = [];
  TestBed.configureTestingModule({
    providers: [
      provideDatabase(),
      provideIonicAngular(),
      provideScanner(),
      provideTranslateService(),
      { provide: DialogRef, useValue: new DialogRef((result) => closed.push(result)) },
    ],
  });
  const alert = vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert');
  alert.mockImplementation(async (text) => void told.push(text));

  const db = TestBed.inject(DbService);
  await insert(
    db,
    'vrk_objekte',
    { id: 1, kurzname: 'Schule', module: 'anl-stoerung,mangel,ticket' },
    { id: 2, kurzname: 'Rathaus', module: 'anl-stoerung' },
    { id: 3, kurzname: 'Bauhof', module: 'servicecheck' },
  );
  // The dialog takes its objects from the shared state, not from the table, so their rows have to
  // be inserted before this call.
  await TestBed.inject(ObjectCache).getObjekteArray();
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 10, objekt_id: 1, bezeichnung: 'Altbau' });
  // Floor 20 lies in building 10, so rooms spread from this get their building by way of the
  // floor.
  const cellar = { objekt_id: 1, geschoss: 20 };
  // Rows 20 and 21 are floors, the second without a building; the others are rooms on them. Code
  // 'twice' is on the archived 29 and on 30, which is in use. Room 33 names a floor 99 and a
  // building 98 that have no rows.
  await insert(
    db,
    'vrk_raumbuch',
    { id: 20, objekt_id: 1, gebaeude: 10, bezeichnung: 'Keller', barcode: 'floor' },
    { id: 21, objekt_id: 1, bezeichnung: 'Nirgends' },
    { ...cellar, id: 29, bezeichnung: 'Lager alt', barcode: 'twice', archiviert: 1 },
    { ...cellar, id: 30, bezeichnung: 'Lager', barcode: 'twice' },
    { ...cellar, id: 31, bezeichnung: 'Gruft', barcode: 'archived', archiviert: 1 },
    { id: 32, objekt_id: 1, geschoss: 21, bezeichnung: 'Lose', barcode: 'in no building' },
    { id: 33, objekt_id: 1, geschoss: 99, gebaeude: 98, bezeichnung: 'Saal', barcode: 'moved' },
  );
  await insert(db, 'vrk_categories', { id: 5, name: 'Heizung' });
  // Installation 40 shares its code with component 50 below, to show which kind wins. Number 43
  // belongs to object 3, whose only module is none of those for faults, defects or tickets.
  await insert(
    db,
    'vrk_anlagen',
    { id: 40, objekt_id: 1, geb_id: 10, tech_id: 5, name: 'Kessel', barcode: 'both' },
    { id: 41, objekt_id: 1, tech_id: 99, name: 'Leitung', barcode: 'in no building' },
    { id: 42, objekt_id: 2, tech_id: 5, name: 'Uhr', barcode: 'elsewhere' },
    { id: 43, objekt_id: 3, tech_id: 5, name: 'Kran <1>', barcode: 'not offered' },
  );
  await insert(
    db,
    'vrk_anlagen_teile',
    { id: 50, anlage_id: 40, bezeichnung: 'Pumpe', barcode: 'both' },
    { id: 51, anlage_id: 40, bezeichnung: 'Brenner', barcode: 'part' },
  );
});

/**
 * Inputs are set before the first wait, so the first rendering already has them.
 */
async function open(inputs: object = {}): Promise<void> {
  fixture = TestBed.createComponent(AuswahlhelperModal);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  await fixture.whenStable();
}

const all = (selector: string) => fixture.debugElement.queryAll(By.css(selector));
/**
 * The first element whose text contains the given one wins. If there is none, the caller fails as
 * soon as it uses the result.
 */
const within = (selector: string, text: string) =>
  all(selector).find(({ nativeElement }) => nativeElement.textContent.includes(text))!;

/**
 * The handler is called directly, so this also presses a disabled button. That is how a test can
 * show that continuing without an element closes nothing.
 */
async function tap(text: string): Promise<void> {
  within('ion-button', text).triggerEventHandler('click');
  await fixture.whenStable();
}

/**
 * The value of a radio is the whole entry of `PLACES`, found here by its `mst`. The event carries
 * it in both places where a listener may look.
 */
async function kind(typ: string): Promise<void> {
  const value = Object.values(PLACES).find(({ mst }) => mst === typ);
  all('ion-radio-group')[0].triggerEventHandler('ionChange', {
    target: { value },
    detail: { value },
  });
  await fixture.whenStable();
}

/** The steps that can be taken: the names of their fields, and what these show. */
const steps = () =>
  all('choice-field, place-select').map(({ nativeElement }) =>
    [...nativeElement.querySelectorAll('h2, span')].map((each) => each.textContent.trim()),
  );

/**
 * No translations are loaded, so the page shows the keys themselves and the tests look for those.
 */
const OBJECT = 'GENERAL.FM.object';
const BUILDING = 'GENERAL.FM.building';
const ROOM = 'GENERAL.FM.room';
const UNIT = 'ANLAGEN.unit';
const COMPONENT = 'ANLAGEN.component';

/**
 * Fires the event of the field without opening its list, so the id need not be among the entries
 * shown. An id of 0 takes the choice back.
 */
async function choose(field: string, id: number): Promise<void> {
  within('choice-field, place-select', field).triggerEventHandler('chosen', id);
  await fixture.whenStable();
}

const CONTINUE = 'GENERAL.BUTTONS.continue';
const waits = (): boolean => within('ion-button', CONTINUE).componentInstance.disabled;

/**
 * The code has to be laid ready before the button is pressed. The lookup can outlast the wait in
 * `tap`, so this polls until the scanned view is there and the scan has either raised an alert or
 * enabled the button to continue.
 */
async function scan(code: string): Promise<void> {
  (TestBed.inject(Scanner) as TestScanner).next = code;
  await tap('GENERAL.SCANNER.scan');
  await vi.waitFor(() => {
    expect(all('fixed-field')).not.toHaveLength(0);
    expect(told.length > 0 || !waits()).toBe(true);
  });
}

// Each row has the kind, the steps with the ids to choose, and what must come back. Installation
// 41 is picked without a building step, since it lies in none.
it.each<[string, [string, number][], object]>([
  ['Objekt', [[OBJECT, 1]], { selectedItem: 1, mstname: 'Schule' }],
  [
    'Gebaeude',
    [
      [OBJECT, 1],
      [BUILDING, 10],
    ],
    { selectedItem: 10, mstname: 'Altbau' },
  ],
  [
    'Raum',
    [
      [OBJECT, 1],
      [BUILDING, 10],
      [ROOM, 30],
    ],
    { selectedItem: 30, mstname: 'Lager' },
  ],
  [
    'Anlage',
    [
      [OBJECT, 1],
      [UNIT, 41],
    ],
    { selectedItem: 41, mstname: 'Leitung' },
  ],
  [
    'Bauteil',
    [
      [OBJECT, 1],
      [BUILDING, 10],
      [UNIT, 40],
      [COMPONENT, 50],
    ],
    { selectedItem: 50, mstname: 'Pumpe' },
  ],
])('hands back what the last step chose: %s', async (typ, path, element) => {
  await open();
  await kind(typ);
  for (const [field, id] of path) {
    // Checked before each step, so an element chosen halfway, such as the building on the way to a
    // room, must not count.
    expect(waits()).toBe(true);
    await choose(field, id);
  }
  await tap(CONTINUE);
  // Neither a category nor its setting exists here, so both are 0 and compare as equal, which
  // gives 'gw'.
  const category = { mangeltech_id: 0, mangeltyp: 'gw' };
  expect(closed).toEqual([{ objekt_id: 1, typ, ...element, ...category }]);
});

// The last column lists the steps that remain. All rows start from a complete choice of component
// 50; changing the building, for example, drops the installation and with it the component step,
// while the installation is asked for again.
it.each<[string, () => Promise<void>, string[]]>([
  ['another kind', () => kind('Anlage'), [OBJECT]],
  ['another object', () => choose(OBJECT, 2), [OBJECT, BUILDING, UNIT]],
  ['another building', () => choose(BUILDING, 0), [OBJECT, BUILDING, UNIT]],
  ['no installation', () => choose(UNIT, 0), [OBJECT, BUILDING, UNIT]],
  ['a code that was cleared', () => scan('both').then(() => tap('clear')), [OBJECT]],
  ['that of another kind', () => scan('twice').then(() => tap('clear')), [OBJECT]],
])('%s clears the choices below it', async (_, change, left) => {
  await open();
  await kind('Bauteil');
  await choose(OBJECT, 1);
  await choose(BUILDING, 10);
  await choose(UNIT, 40);
  await choose(COMPONENT, 50);
  expect(waits()).toBe(false);
  await change();
  expect(steps().map(([name]) => name)).toEqual(left);
  expect(waits()).toBe(true);
});

it('asks for the building first where all installations lie in one', async () => {
  const db = TestBed.inject(DbService);
  await open();
  for (const typ of ['Anlage', 'Bauteil']) {
    // SQL reads this as `archiviert = (id = 41)`: row 41 gets 1 and the others 0. It also undoes
    // the archiving of all rows at the end of the previous round.
    await db.query({ sql: 'UPDATE vrk_anlagen SET archiviert = id = 41', parameters: [] });
    await kind(typ);
    await choose(OBJECT, 1);
    expect(steps().slice(1)).toEqual([[BUILDING, 'GENERAL.FM.selectbuilding']]);
    await choose(BUILDING, 10);
    expect(steps().slice(2)).toEqual([[UNIT, 'ANLAGEN.selectunit']]);

    // there is nothing to look for in the buildings
    await db.query({ sql: 'UPDATE vrk_anlagen SET archiviert = 1', parameters: [] });
    // Going to another object and back makes the dialog look at the rows again, which changed
    // behind its back.
    await choose(OBJECT, 2);
    await choose(OBJECT, 1);
    expect(steps().slice(1)).toEqual([
      [BUILDING, 'GENERAL.GENERAL.unassigned'],
      [UNIT, 'ANLAGEN.noinfo'],
    ]);
  }
});

it('starts with the object of the caller, where that is offered, and keeps it', async () => {
  // Defects need a module that object 1 has and object 2 lacks, so the second dialog starts
  // without a choice although it was given an id.
  await open({ typmst: 'mgl', objekt_id: 1 });
  await kind('Objekt');
  expect(steps()).toEqual([[OBJECT, 'Schule']]);
  await open({ typmst: 'mgl', objekt_id: 2 });
  await kind('Objekt');
  expect(steps()).toEqual([[OBJECT, 'GENERAL.FM.noselect']]);
});

// An expected object is merged over the defaults, an expected text is the alert. The chosen kind
// is searched first: 'both' gives installation 40 or component 50 accordingly. For a room, which
// has no such code, the installation comes before the component.
it.each<[string, string, string, object | string]>([
  ['Raum', 'twice', 'the one in use', { selectedItem: 30, mstname: 'Lager' }],
  ['Raum', 'archived', 'also an archived one', { selectedItem: 31, mstname: 'Gruft' }],
  [
    'Raum',
    'moved',
    'what stands on a floor that is not here',
    { selectedItem: 33, mstname: 'Saal' },
  ],
  ['Anlage', 'both', 'its own kind alone', { selectedItem: 40, mstname: 'Kessel' }],
  ['Bauteil', 'both', 'its own kind alone', { selectedItem: 50, mstname: 'Pumpe' }],
  ['Anlage', 'in no building', 'it', { selectedItem: 41, mstname: 'Leitung' }],
  ['Anlage', 'elsewhere', 'it', { objekt_id: 2, selectedItem: 42, mstname: 'Uhr' }],
  ['Raum', 'both', 'another kind', { typ: 'Anlage', selectedItem: 40, mstname: 'Kessel' }],
  ['Raum', 'part', 'another kind', { typ: 'Bauteil', selectedItem: 51, mstname: 'Brenner' }],
  ['Anlage', 'twice', 'another kind', { typ: 'Raum', selectedItem: 30, mstname: 'Lager' }],
  ['Anlage', 'nowhere', 'nothing', 'ANLAGEN.barcodenotfound'],
  ['Anlage', 'not offered', 'what cannot be used', 'MODALS.auswahlhelper.unusable'],
  ['Raum', 'floor', 'what cannot be used', 'MODALS.auswahlhelper.unusable'],
  ['Raum', 'in no building', 'what cannot be used', 'MODALS.auswahlhelper.unusable'],
])('%s by the code "%s": finds %s', async (typ, code, _, expected) => {
  await open();
  await kind(typ);
  // what was chosen before must not be handed back in its place
  await choose(OBJECT, 1);
  // Leaves a valid element selected in the steps, which a failed scan would hand back if it did
  // not replace it.
  await choose(BUILDING, 10);
  if (typ === 'Raum') await choose(ROOM, 30);
  else await choose(UNIT, 40);
  await scan(code);
  // The scanned view takes the place of the steps, even when nothing usable was found.
  expect(steps()).toEqual([]);
  expect(told).toEqual(typeof expected === 'string' ? [expected] : []);
  expect(waits()).toBe(typeof expected === 'string');
  await tap(CONTINUE);
  if (typeof expected === 'string') expect(closed).toEqual([]);
  else expect(closed).toEqual([expect.objectContaining({ objekt_id: 1, typ, ...expected })]);
});

// The three codes lead to installation 40 in building 10, installation 41 without a building, and
// room 33, whose building 98 has no row. The last also switches the kind.
it.each([
  ['both', 'Altbau'],
  ['in no building', 'GENERAL.GENERAL.unassigned'],
  ['moved', 'GENERAL.GENERAL.nothere'],
])('says in which building the code "%s" was found: %s', async (code, building) => {
  await open();
  await kind('Anlage');
  await scan(code);
  const shown = [...fixture.nativeElement.querySelectorAll('fixed-field strong')];
  expect(shown[2].textContent).toBe(building);
});

// Component 51 does carry this code, and a dialog for faults finds it; tickets do not offer
// components.
it('finds no code of a kind that is not offered', async () => {
  await open({ typmst: 'ticket' });
  await kind('Raum');
  await scan('part');
  expect(told).toEqual(['ANLAGEN.barcodenotfound']);
});

it('asks for the category of a defect, if the account wants one', async () => {
  const config = {
    techstruktur_mangel: '7',
    techstruktur_mangelgw: '8',
    mangelkats: '[{"id":"8","name":"Gewährleistung"},{"id":9,"name":"Sonstige"}]',
    stoobjektausblenden: '1',
  };
  const entries = Object.entries(config).map(([key, value]) => ({ key, value }));
  // Has to come before the dialog is opened, which reads the list of categories while it is
  // created.
  TestBed.inject(ToolsService).config.set(entries);
  await open({ typmst: 'mgl', objekt_id: 1 });
  // The setting hides the objects, so four kinds are left.
  expect(all('ion-radio')).toHaveLength(4);
  await kind('Gebaeude');
  await choose(BUILDING, 10);
  // The building is complete as an element, so it is the missing category that holds the button
  // back.
  expect(waits()).toBe(true);
  // Closing is only recorded here and the dialog stays, so the same one can answer twice. One
  // category id is text in the setting and the other a number; both must come out as numbers.
  for (const category of [8, 9]) {
    await choose('MANGEL.typen', category);
    await tap(CONTINUE);
  }
  expect(closed).toMatchObject([
    { mangeltech_id: 8, mangeltyp: 'gw' },
    { mangeltech_id: 9, mangeltyp: 'normal' },
  ]);
});

it('lets only administrators choose rooms and installations; others scan them', async () => {
  TestBed.inject(ToolsService).isAdmin.set(false);
  await open({ objekt_id: 1 });
  await kind('Anlage');
  // The field for installations is locked, yet the scan below selects number 40 all the same.
  expect(within('place-select', UNIT).query(By.css('button')).nativeElement.disabled).toBe(true);
  await scan('both');
  expect(waits()).toBe(false);
});

it('says why there is no object to choose, once they are read', async () => {
  const shared = TestBed.inject(SharedService);
  // Hides the list of alerts of the same name: in this test it is the text of the object field.
  const told = () => all('choice-field')[0].nativeElement.textContent;
  await open({ typmst: 'ticket' });
  await kind('Raum');
  expect(told()).not.toContain('GENERAL.ALERTS.noobjects');
  // Objects 2 and 3 remain, but neither has the module for tickets, so the field has nothing to
  // offer.
  shared.objekte.update((objekte) => objekte.filter(({ id }) => id > 1));
  await fixture.whenStable();
  expect(told()).toContain('GENERAL.ALERTS.noobjects');
});
