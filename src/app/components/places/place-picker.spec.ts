import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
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
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 3, objekt_id: 1, bezeichnung: 'Halle' });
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
  show({ objekte: [], levels: ['etage_id', 'raum_id'], makes: true });
});

function show(inputs: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
}

async function at(etage_id: number, raum_id: number, level: 'etage_id' | 'raum_id' = 'raum_id') {
  show({ place: { objekt_id: 1, geb_id: 2, etage_id, raum_id } });
  await fixture.whenStable();
  return picker['choices']()[level].map(({ name, detail = '' }) => `${name} ${detail}`.trim());
}

it('where rooms can be made, those of all floors are offered first, and bring theirs', async () => {
  expect(await at(0, 0)).toEqual(['Flur EG', 'Flur OG']);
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

it('offers a place in another building as long as it is chosen, and names the building', async () => {
  expect(await at(13, 23, 'etage_id')).toEqual(['EG', 'OG', 'Turm', 'Halle, UG']);
  expect(await at(13, 23)).toEqual(['Halle, U.01']);
  expect(await at(13, 0, 'etage_id')).toContain('Halle, UG');
  expect(await at(10, 0, 'etage_id')).not.toContain('Halle, UG');
  // equipment offers rooms alone
  show({ levels: ['objekt_id', 'geb_id', 'raum_id'], makes: false });
  await at(13, 23);
  expect(fixture.nativeElement.textContent).toContain('Halle, U.01');
});

it('a look at an object or a building that the device does not know leaves it there', async () => {
  show({ levels: ['objekt_id', 'geb_id', 'raum_id'], makes: false });
  const place = { objekt_id: 99, geb_id: 98, etage_id: 0, raum_id: 97 };
  show({ place });
  await fixture.whenStable();
  // "OK" without a tap on another row
  vi.spyOn(TestBed.inject(DialogService), 'openDialog').mockImplementation(async (_, inputs) => ({
    elementid: (inputs as { scopevariable: number }).scopevariable,
  }));
  const fields = fixture.debugElement.queryAll(By.directive(SelectComponent));
  expect(fields).toHaveLength(2);
  for (const { componentInstance } of fields) await componentInstance.selectElement();
  expect(picker.place()).toEqual(place);
});
