/*
 * Fills the object table, lets `ObjectCache` read it into the shared state, and checks which ids
 * each module then gets.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { DbService } from '../db/db.service';
import { ToolsService } from '../state/tools.service';
import { ObjectCache } from './objects';

let db: DbService;
beforeEach(() => {
  TestBed.configureTestingModule({ providers: [provideDatabase(), provideTranslateService()] });
  db = TestBed.inject(DbService);
});

it('offers the objects by name, in a module only those that the user may see there', async () => {
  const objects = TestBed.inject(ObjectCache);
  TestBed.inject(ToolsService).objekteRechte.set({ anlagen: [2], mangel: [] });
  // The names sort against the ids, so [2, 1] can only come from the order by `kurzname`.
  await insert(db, 'vrk_objekte', { id: 1, kurzname: 'Werk' }, { id: 2, kurzname: 'Amt' });
  await objects.getObjekteArray();
  const ids = (modul?: string) => objects.getObjekteRechte(modul).map(({ id }) => id);
  // An empty list of rights hides everything, while 'raumbuch', having no entry, shows all.
  expect(['*', 'anlagen', 'mangel', 'raumbuch'].map(ids)).toEqual([[2, 1], [2], [], [2, 1]]);
});
