import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../server/server';
import { A, B, C, insertPlaces } from '../../../testing/places';
import { signedIn } from '../../../testing/server';
import { DbService } from '../db/db.service';
import { PlaceSender } from '../places/sync/sender.service';
import { CheckDeletion } from '../transfer/evaluations/check-deletion.service';
import { ElementDeletion } from './delete.service';
import { addNotes, noted, type NotedKind } from './notes';

let server: TrialServer;
let db: DbService;
beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
});
afterEach(() => server.close());

it('follow their record to its new id, until the server has all of it', async () => {
  await insertPlaces(db);
  await db.query(addNotes('underway', 'raeume', [B]));
  // another kind, the same number
  await db.query(addNotes('underway', 'stoerungen', [B]));
  const upload = TestBed.inject(PlaceSender);
  await upload.send('objekte', [A]);
  await upload.send('raeume', [A, B, C], { mark: 1 });
  const { id } = server.rows('vrk_raumbuch').find(({ bezeichnung }) => bezeichnung === 'Heizung')!;
  expect(await noted(db, 'underway', 'raeume')).toEqual(new Set([id]));

  await upload.send('raeume', [id], { mark: 0 });
  expect((await noted(db, 'underway', 'raeume')).size).toBe(0);
  expect(await noted(db, 'underway', 'stoerungen')).toEqual(new Set([B]));
});

it.each<[NotedKind, (ids: number[]) => Promise<void>]>([
  ['raeume', (ids) => TestBed.inject(ElementDeletion).deletePlaces({ raeume: ids })],
  ['mangel', (ids) => TestBed.inject(ElementDeletion).deleteRecords('mangel', ids)],
  ['inventur', (ids) => TestBed.inject(ElementDeletion).deleteInventories(ids)],
  ['zustandsbewertung', (ids) => TestBed.inject(CheckDeletion).delZB(ids)],
])('go with a deleted record: %s', async (kind, remove) => {
  await db.query(addNotes('unclear', kind, [A, B]));
  await db.query(addNotes('unclear', kind, [B]));
  await remove([A]);
  expect(await noted(db, 'unclear', kind)).toEqual(new Set([B]));
});
