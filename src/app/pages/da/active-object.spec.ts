import { TestBed } from '@angular/core/testing';

import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { Store } from '../../platform/store';
import type { DbService } from '../../services/db/db.service';
import { rememberObject } from '../../services/places/collection/last-choice';
import { ToolsService } from '../../services/state/tools.service';
import { activeObject, offeredObjects } from './active-object';

let db: DbService;
beforeEach(async () => {
  db = testDatabase();
  await insert(
    db,
    'vrk_objekte',
    { id: 1, kurzname: 'Turnhalle', in_bearbeitung: 1 },
    { id: 2, kurzname: 'anbau', in_bearbeitung: 1 },
    { id: 3, kurzname: 'Schule' },
  );
});

it('offers the objects that are out, by name', async () => {
  expect(await offeredObjects(db)).toEqual([
    { id: 2, name: 'anbau' },
    { id: 1, name: 'Turnhalle' },
  ]);
});

it.each([
  ['the one chosen last', { last: 1, wanted: 0, opened: 1 }],
  ['none when that is back on the server', { last: 3, wanted: 0, opened: 0 }],
  ['the one it is opened for', { last: 1, wanted: 2, opened: 2 }],
  ['the last one when that it is opened for is back', { last: 1, wanted: 3, opened: 1 }],
])('a page opens with %s, and so does the next one', async (_, { last, wanted, opened }) => {
  const store = TestBed.inject(Store);
  const tools = TestBed.inject(ToolsService);
  await rememberObject(store, tools, last);
  expect(await activeObject(db, store, tools, wanted)).toBe(opened);
  expect([tools.DefaultObjektId(), store.get('defaultobjektid')]).toEqual([opened, `${opened}`]);
});
