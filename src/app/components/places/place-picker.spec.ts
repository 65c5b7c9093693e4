import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { DbService } from '../../services/db/db.service';
import { PlacePickerComponent } from './place-picker.component';

it('where rooms can be made, those of all floors are offered first, and bring theirs', async () => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideIonicAngular(), provideTranslateService()],
  });
  await insert(
    TestBed.inject(DbService),
    'vrk_raumbuch',
    { id: 10, gebaeude: 2, bezeichnung: 'EG' },
    { id: 11, gebaeude: 2, bezeichnung: 'OG' },
    { id: 20, geschoss: 10, bezeichnung: 'Flur' },
    { id: 21, geschoss: 11, bezeichnung: 'Flur' },
    { id: 22, geschoss: 11, bezeichnung: 'Abgerissen', archiviert: 1 },
  );
  const fixture = TestBed.createComponent(PlacePickerComponent);
  const picker = fixture.componentInstance;
  const inputs = { objekte: [], levels: ['etage_id', 'raum_id'], makes: true };
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  const at = async (etage_id: number, raum_id: number) => {
    fixture.componentRef.setInput('place', { objekt_id: 1, geb_id: 2, etage_id, raum_id });
    await fixture.whenStable();
    return picker['choices']().raum_id.map(({ name, detail = '' }) => `${name} ${detail}`.trim());
  };

  expect(await at(0, 0)).toEqual(['Flur EG', 'Flur OG']);
  picker['take']('raum_id', 21);
  expect(picker.place()).toMatchObject({ etage_id: 11, raum_id: 21 });
  expect(await at(11, 21)).toEqual(['Flur']);
  picker['take']('raum_id', 0);
  expect(picker.place()).toMatchObject({ etage_id: 11, raum_id: 0 });
  // what is out of use stays where it is chosen
  expect(await at(11, 22)).toEqual(['Abgerissen', 'Flur']);
});
