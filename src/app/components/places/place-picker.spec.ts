/*
 * Tests how the place picker offers floors and rooms and that merely opening its fields never
 * alters a place. The setup fills a database with two buildings' floors and rooms and creates the
 * picker; each test then sets a place, waits until the lists are read, and checks the choices, the
 * rendered texts or the resulting place. `fixture` and `picker` are shared and made anew for each
 * test.
 */
import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { A } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { DbService } from '../../services/db/db.service';
import { DialogService } from '../dialog/dialog.service';
import { SelectComponent } from '../select/select.component';
import { PlacePickerComponent } from './place-picker.component';

let fixture: ComponentFixture<PlacePickerComponent>;
let picker: PlacePickerComponent;

beforeEach(async () => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideIonicAngular(), provideTranslateService()],
  });
  const db = TestBed.inject(DbService);
  // Only building 3 gets a row here. Building 2 exists just as a number on its floors until a test
  // inserts it.
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 3, objekt_id: 1, bezeichnung: 'Halle' });
  // Floors and rooms share this table: a floor names its building in `gebaeude`, a room names its
  // floor in `geschoss`. Floor 12 and room 22 are out of use.
  await insert(
    db,
    'vrk_raumbuch',
    { id: 10, gebaeude: 2, bezeichnung: 'EG' },
    { id: 11, gebaeude: 2, bezeichnung: 'OG' },
    { id: 12, gebaeude: 2, bezeichnung: 'Turm', archiviert: 1 },
    { id: 13, gebaeude: 3, bezeichnung: 'UG' },
    { id: 20, geschoss: 10, bezeichnung: 'Flur' },
    { id: 21, geschoss: 11, bezeichnung: 'Flur' },
    { id: 22, geschoss: 11, bezeichnung: 'Abgerissen', archiviert: 1 },
    { id: 23, geschoss: 13, bezeichnung: 'U.01' },
    { id: 24, geschoss: 13, bezeichnung: 'U.02' },
  );
  fixture = TestBed.createComponent(PlacePickerComponent);
  picker = fixture.componentInstance;
  // `place` is a required model and still unset here, so a test has to set it before the picker
  // renders.
  show({ objekte: [], levels: ['etage_id', 'raum_id'], makes: true });
});

function show(inputs: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
}

/**
 * Puts the picker in building 2 and returns the choices of one level as "name detail". A room has
 * its floor as detail only while no floor is chosen.
 */
async function at(etage_id: number, raum_id: number, level: 'etage_id' | 'raum_id' = 'raum_id') {
  show({ place: { objekt_id: 1, geb_id: 2, etage_id, raum_id } });
  await fixture.whenStable();
  return picker['choices']()[level].map(({ name, detail = '' }) => `${name} ${detail}`.trim());
}

it('where rooms can be made, those of all floors are offered first, and bring theirs', async () => {
  expect(await at(0, 0)).toEqual(['Flur EG', 'Flur OG']);
  // Room 21 lies on floor 11, so choosing it alone has to set the floor too; clearing the room
  // below keeps that floor.
  picker['take']('raum_id', 21);
  expect(picker.place()).toMatchObject({ etage_id: 11, raum_id: 21 });
  expect(await at(11, 21)).toEqual(['Flur']);
  picker['take']('raum_id', 0);
  expect(picker.place()).toMatchObject({ etage_id: 11, raum_id: 0 });
  // what is out of use stays where it is chosen
  expect(await at(11, 22)).toEqual(['Abgerissen', 'Flur']);
});

it('leaves out floors that are out of use only where it has to, but for the chosen one', async () => {
  expect(await at(0, 0, 'etage_id')).toEqual(['EG', 'OG', 'Turm']);
  show({ usedFloors: true });
  expect(await at(11, 0, 'etage_id')).toEqual(['EG', 'OG']);
  expect(await at(12, 0, 'etage_id')).toEqual(['EG', 'OG', 'Turm']);
});

// Floor 13 and room 23 belong to building 3 while the place says building 2. The picker loads them
// separately and puts "Halle" in front; room 24 on the same floor is not offered.
it('offers a place in another building as long as it is chosen, and names the building', async () => {
  expect(await at(13, 23, 'etage_id')).toEqual(['EG', 'OG', 'Turm', 'Halle, UG']);
  expect(await at(13, 23)).toEqual(['Halle, U.01']);
  expect(await at(13, 0, 'etage_id')).toContain('Halle, UG');
  expect(await at(10, 0, 'etage_id')).not.toContain('Halle, UG');
  // equipment offers rooms alone
  show({ levels: ['objekt_id', 'geb_id', 'raum_id'], makes: false });
  // Without a level for floors the room is drawn by another component, so the rendered text is
  // checked instead of `choices`.
  await at(13, 23);
  expect(fixture.nativeElement.textContent).toContain('Halle, U.01');
});

/** "OK" in the dialog of each field, without a tap on another row. */
async function look(): Promise<void> {
  // The dialog is replaced by one that returns the value it was opened with, as if the user had
  // confirmed at once.
  vi.spyOn(TestBed.inject(DialogService), 'openDialog').mockImplementation(async (_, inputs) => ({
    elementid: (inputs as { scopevariable: number }).scopevariable,
  }));
  const fields = fixture.debugElement.queryAll(By.directive(SelectComponent));
  for (const { componentInstance } of fields) await componentInstance.selectElement();
}

/**
 * No translations are loaded, so the page shows the keys themselves.
 */
const [NONE, MISSING] = ['GENERAL.GENERAL.unassigned', 'GENERAL.GENERAL.nothere'];

// The numbers are building, floor and room; the texts are what the fields show in that order. For
// [2, 0, 777] the room has no known floor, so the picker holds -1 as floor and both read as
// missing. For [2, 0, 10] the room id is really a floor, so it moves up to the floor field and the
// room is unassigned. With neither floor nor room, the room field is not offered and only two
// texts remain.
it.each([
  ['nothing chosen', [2, 0, 0], ['Anbau', NONE]],
  ['a new room', [2, 0, 777], ['Anbau', MISSING, MISSING]],
  ['a room that was moved to a new floor', [2, 99, 25], ['Anbau', MISSING, 'U.05']],
  ['a room on a new floor of another building', [2, 99, 26], ['Anbau', MISSING, 'Halle, U.06']],
  ['a new floor', [2, 99, 0], ['Anbau', MISSING, NONE]],
  ['a new building', [98, 0, 777], [MISSING, MISSING, MISSING]],
  ['a room, and no building', [0, 13, 23], [NONE, 'Halle, UG', 'Halle, U.01']],
  ['a floor in place of a room', [2, 0, 10], ['Anbau', 'EG', NONE]],
  ['a room that was made here', [2, 10, A], ['Anbau', 'EG', 'Neu']],
])('says where %s is, and a look at it changes nothing', async (_, [geb_id, ...in_it], texts) => {
  const db = TestBed.inject(DbService);
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 2, objekt_id: 1, bezeichnung: 'Anbau' });
  await insert(
    db,
    'vrk_raumbuch',
    { id: 25, geschoss: 99, gebaeude: 2, bezeichnung: 'U.05' },
    { id: 26, geschoss: 99, gebaeude: 3, bezeichnung: 'U.06' },
    { id: A, geschoss: 10, bezeichnung: 'Neu' },
  );
  const place = { objekt_id: 1, geb_id, etage_id: in_it[0], raum_id: in_it[1] };
  // Fixed fields come first because they render the names as plain text to compare; unfixing them
  // afterwards brings the selects that `look` needs.
  show({ place, levels: ['geb_id', 'etage_id', 'raum_id'], makes: false, fixed: true });
  await fixture.whenStable();
  const shown = [...fixture.nativeElement.querySelectorAll('fixed-field strong')];
  expect(shown.map(({ textContent }) => textContent)).toEqual(texts);
  show({ fixed: false });
  await fixture.whenStable();
  await look();
  expect(picker.place()).toEqual(place);
});

it('a look at an object or a building that the device does not know leaves it there', async () => {
  show({ levels: ['objekt_id', 'geb_id', 'raum_id'], makes: false });
  const place = { objekt_id: 99, geb_id: 98, etage_id: 0, raum_id: 97 };
  show({ place });
  await fixture.whenStable();
  // These two are the object and the building.
  expect(fixture.debugElement.queryAll(By.directive(SelectComponent))).toHaveLength(2);
  // the room has a list of its own kind
  expect(fixture.nativeElement.textContent).toContain(MISSING);
  await look();
  expect(picker.place()).toEqual(place);
});

it('a look at a place before its lists are read leaves it there, and nothing says that there is none', async () => {
  const place = { objekt_id: 1, geb_id: 3, etage_id: 13, raum_id: 23 };
  show({ place, levels: ['geb_id', 'etage_id', 'raum_id'], makes: false });
  // Renders once without waiting, while the lists are still loading. Values not yet found show as
  // "…" then, and not as missing or unassigned.
  fixture.detectChanges();
  expect(fixture.nativeElement.textContent).not.toContain(NONE);
  await look();
  expect(picker.place()).toEqual(place);
  await fixture.whenStable();
  expect(fixture.nativeElement.textContent).toContain('U.01');
});
