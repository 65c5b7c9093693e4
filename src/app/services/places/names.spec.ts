/*
 * Renames a stored floor through `PlaceNames` with the user's answer mocked, and compares both the
 * returned flag and the rows in the test database.
 */
import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { Prompts } from '../screen/prompts.service';
import { PlaceNames } from './names.service';

it.each([
  ['another name', "Dach'geschoss", { renamed: true, stored: "Dach'geschoss" }],
  ['none, and keeps its own', '', { renamed: false, stored: 'DG' }],
  ['no answer', undefined, { renamed: false, stored: 'DG' }],
])('a floor gets %s', async (_, typed, expected) => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideIonicAngular(), provideTranslateService()],
  });
  // No dialog opens; `typed` is the answer. Both '' and undefined reach `rename` as undefined, so
  // it returns false before building an update.
  vi.spyOn(TestBed.inject(Prompts), 'presentPrompt').mockResolvedValue(typed);
  const db = TestBed.inject(DbService);
  // The second floor shows that the update is limited to the given id: it has to stay 'EG' in each
  // case.
  await insert(db, 'vrk_raumbuch', { id: 1, bezeichnung: 'DG' }, { id: 2, bezeichnung: 'EG' });

  const names = TestBed.inject(PlaceNames);
  const renamed = await names.rename('etagen', { id: 1, name: 'DG' });
  const { rows } = await db.query(qb.selectFrom('vrk_raumbuch').select('bezeichnung'));
  expect({ renamed, stored: rows[0].bezeichnung }).toEqual(expected);
  expect(rows[1].bezeichnung).toBe('EG');
});
