import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { row } from '../../../testing/rows';
import { DbService } from '../db/db.service';
import { insertMany } from '../db/statements';
import { ToolsService } from '../tools/tools.service';
import { ObjectCache } from './objects';

let db: DbService;
beforeEach(() => {
  TestBed.configureTestingModule({ providers: [provideDatabase(), provideTranslateService()] });
  db = TestBed.inject(DbService);
});

it('offers the objects by name, in a module only those that the user may see there', async () => {
  const objects = TestBed.inject(ObjectCache);
  TestBed.inject(ToolsService).objekteRechte.set({ anlagen: [2], mangel: [] });
  const rows = ['Werk', 'Amt'].map((kurzname, i) => row('vrk_objekte', { id: i + 1, kurzname }));
  await db.querybatch([insertMany('vrk_objekte', rows)]);
  await objects.getObjekteArray();
  const ids = (modul?: string) => objects.getObjekteRechte(modul).map(({ id }) => id);
  expect(['*', 'anlagen', 'mangel', 'raumbuch'].map(ids)).toEqual([[2, 1], [2], [], [2, 1]]);
});
