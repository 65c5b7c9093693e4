import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { DbService } from '../../services/db/db.service';
import { SuggestFieldComponent } from './suggest-field.component';

it('offers names by their beginning, but categories, which begin with a number, by any part', async () => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideIonicAngular(), provideTranslateService()],
  });
  const db = TestBed.inject(DbService);
  await insert(db, 'vrk_categories', { id: 1, name: '431 Lüftungsanlagen' });
  await insert(db, 'vrk_anlagen', { id: 1, name: 'Lüftung' }, { id: 2, name: 'Alte Lüftung' });
  const fixture = TestBed.createComponent(SuggestFieldComponent);
  const offered = async (typ: string) => {
    fixture.componentRef.setInput('typ', typ);
    await fixture.componentInstance['typed']('Lüft');
    return fixture.componentInstance['items']();
  };
  expect(await offered('cat')).toEqual(['431 Lüftungsanlagen']);
  expect(await offered('aname')).toEqual(['Lüftung']);
});
