import { TestBed } from '@angular/core/testing';

import { testDatabase } from '../../../../../testing/database';
import { provideFiles } from '../../../../../testing/files';
import { A, addPhoto, addPhotoFile, B, C } from '../../../../../testing/places';
import { insert } from '../../../../../testing/rows';
import { Files } from '../../../../platform/files';
import type { DbService } from '../../../../services/db/db.service';
import { qb } from '../../../../services/db/statements';
import { getlastID } from '../../../../services/server/ids';
import { lastidsupdaten, raiseCounters } from './counters';

let db: DbService;
let files: Files;
beforeEach(() => {
  TestBed.configureTestingModule({ providers: [provideFiles()] });
  db = testDatabase();
  files = TestBed.inject(Files);
});

it('sets the counters to the highest ids that are there', async () => {
  await insert(db, 'vrk_zustandsbewertung', { zb_id: 7 }, { zb_id: 1000005 });
  const counters = { vrk_zustandsbewertung: 1000009, vrk_tx: 1000002 };
  for (const [tabelle, lastid] of Object.entries(counters))
    await insert(db, 'vrk_lastids', { tabelle, lastid });
  await lastidsupdaten(db, files);
  const { rows } = await db.query(qb.selectFrom('vrk_lastids').select('lastid'));
  expect(rows).toEqual([{ lastid: 1000005 }, { lastid: 1000002 }]);
});

it.each<[string, () => Promise<unknown>]>([
  ['a photo that waits', () => addPhoto(db, files, 'raeume', B, { onlineid: 77, tosend: 1 })],
  ['an installation', () => insert(db, 'vrk_anlagen', { id: 5, raum_id: B })],
  [
    'a quick check',
    () => insert(db, 'vrk_raumbuch_quickcheck', { typ: 'raum', elemente: `["7","${B}"]` }),
  ],
  ['a file that was left behind', () => addPhotoFile(files, 'raeume', B, 'sent.jpg')],
])('gives no new room the id that %s still names', async (_, name) => {
  await name();
  // after a repair, and after a download that brought no counters along
  await insert(db, 'vrk_lastids', { tabelle: 'vrk_raumbuch', lastid: A + 9 });
  await lastidsupdaten(db, files);
  expect(await getlastID(db, 'vrk_raumbuch')).toBe(C);
  await db.query(qb.deleteFrom('vrk_lastids'));
  await raiseCounters(db, files);
  expect(await getlastID(db, 'vrk_raumbuch')).toBe(C);
});
