import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../server/server';
import { A, addPhoto } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { Files } from '../../platform/files';
import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { Locks } from '../server/locks';
import { SharedService } from '../state/shared.service';
import { ToolsService } from '../state/tools.service';
import { ModuleStart } from './module-start.service';

let server: TrialServer;
let db: DbService;

beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
});
afterEach(() => server.close());

it('finds its folder again after the system has moved it, and loads the objects', async () => {
  await insert(db, 'lokal_users', { pfad: 'file:///old/Tarvo/' });
  await insert(db, 'vrk_objekte', { id: 1, kurzname: 'Amt' });
  await TestBed.inject(ModuleStart).start();
  const pfad = `${await TestBed.inject(Files).dataFolder()}Tarvo/`;
  expect(TestBed.inject(ToolsService).Tarvopfad()).toBe(pfad);
  const { rows } = await db.query(qb.selectFrom('lokal_users').select('pfad'));
  expect(rows).toEqual([{ pfad }]);
  expect(TestBed.inject(SharedService).objekte()).toMatchObject([{ id: 1, kurzname: 'Amt' }]);
});

it('brings photos to their records where the app ended before an upload could', async () => {
  await addPhoto(db, TestBed.inject(Files), 'raeume', A, { onlineid: 7 });
  await TestBed.inject(ModuleStart).start();
  const { rows } = await db.query(qb.selectFrom('bilder_protokoll').select('pfad'));
  expect(rows).toEqual([{ pfad: 'Tarvo/raeume/r7' }]);
});

it('gives others what a download had locked that the app did not survive', async () => {
  const locks = TestBed.inject(Locks);
  await locks.lock('sto', [7]);
  locks.stored('sto', [7]);
  const held = () =>
    (server.rows('server_locks' as never) as { user_id: number }[]).some(
      ({ user_id }) => user_id === 1,
    );
  expect(held()).toBe(true);
  await TestBed.inject(ModuleStart).start();
  await vi.waitFor(() => expect(held()).toBe(false));
});
