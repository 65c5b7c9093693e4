import { Injector, runInInjectionContext } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { colleague } from '../../../../e2e/colleague';
import type { TrialServer } from '../../../../server/server';
import { A, B } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { Store } from '../../platform/store';
import { DbService } from '../db/db.service';
import type { TableName } from '../db/schema';
import { addNotes } from '../elements/notes';
import { type LockKind, Locks } from './locks';

let server: TrialServer;
let db: DbService;
let locks: Locks;
let call: Awaited<ReturnType<typeof colleague>>;

beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
  locks = TestBed.inject(Locks);
  call = await colleague(server);
});
afterEach(() => server.close());

/** Those of 7 and 8 that a colleague can't have. */
const taken = async (typ: LockKind) =>
  ((await call('checkSperrung', { data1: [7, 8] }, `&typ=${typ}`)) as string[]).map(Number);
const startAgain = () =>
  (locks = runInInjectionContext(TestBed.inject(Injector), () => new Locks()));

it.each<[LockKind, TableName, of7: object, of8?: object]>([
  ['objekt', 'vrk_objekte', { id: 7, in_bearbeitung: 1 }, { id: 8 }],
  ['raeume', 'vrk_raumbuch', { id: 7, in_bearbeitung: 1 }, { id: 8 }],
  ['anlagen', 'vrk_anlagen', { id: 7, in_bearbeitung: 1 }, { id: 8 }],
  // its installation has gone up and lost the mark
  ['anlagen', 'vrk_anlagen_teile', { id: B, anlage_id: 7 }, { id: A, anlage_id: 8 }],
  ['sto', 'vrk_stoerung', { id: A, online_id: 7 }],
  ['eq', 'vrk_equipment', { id: 7, online_id: 7 }, { id: 8, online_id: 8, online: 0 }],
  ['akt', 'vrk_aktivitaeten', { akt_id: 7 }],
  ['inventur', 'vrk_equipment_inventur', { id: 7 }],
  ['qc', 'vrk_raumbuch_quickcheck', { id: 7, online_id: 7 }],
  // what was found in it still has to go up
  ['qs', 'vrk_audits', { id: A, online_id: -7 }],
])('keeps "%s" while %s needs it, and ends what is left over', async (typ, table, ...rows) => {
  for (const row of rows) await insert(db, table, row!);
  await db.query(addNotes('underway', 'teile', [B]));
  await locks.lock(typ, [7, 8]);
  startAgain();
  await locks.endLeft();
  expect(await taken(typ)).toEqual([7]);
  expect(await locks.held(typ, [7, 8])).toEqual(new Set([7]));
});

it('leaves a download alone that has yet to store what it locked', async () => {
  await locks.lock('sto', [7, 8]);
  await locks.endLeft();
  expect(await taken('sto')).toEqual([7, 8]);

  // it gave up on one, and the line broke
  server.fail('setAppNull', { kind: 'errorBefore' });
  await expect(locks.release('sto', [8])).rejects.toThrow();
  await insert(db, 'vrk_stoerung', { id: A, online_id: 7 });
  await locks.endLeft();
  expect(await taken('sto')).toEqual([7]);

  // it was deleted here
  await db.query({ sql: 'DELETE FROM vrk_stoerung', parameters: [] });
  const again = locks.endLeft();
  await locks.lock('sto', [7]);
  await again;
  expect([await taken('sto'), [...(await locks.held('sto', [7]))]]).toEqual([[7], [7]]);
});

it('keeps the lock of a room that somebody begins to change while it is about to end', async () => {
  await insert(db, 'vrk_raumbuch', { id: 7, online_id: 7 }, { id: 8, online_id: 8 });
  await locks.lock('raeume', [7, 8]);
  startAgain();
  const ask = locks.checkSperrung.bind(locks);
  vi.spyOn(locks, 'checkSperrung').mockImplementationOnce(async (typ, ids) => {
    const held = await ask(typ, ids);
    await db.query({
      sql: 'UPDATE vrk_raumbuch SET in_bearbeitung = 1 WHERE id = 7',
      parameters: [],
    });
    return held;
  });
  await locks.endLeft();
  expect(await taken('raeume')).toEqual([7]);
});

it('knows only the locks that the server has answered, and ends none of another user', async () => {
  server.fail('blockMstIds', { kind: 'cutReply' });
  await expect(locks.lock('mgl', [7])).rejects.toThrow();
  await locks.lock('mgl', [8]);
  expect(await locks.held('mgl', [7, 8])).toEqual(new Set([8]));

  const store = TestBed.inject(Store);
  const own = store.get('userid')!;
  await store.set('userid', '99');
  startAgain();
  await locks.endLeft();
  expect([await taken('mgl'), (await locks.held('mgl', [8])).size]).toEqual([[7, 8], 0]);
  await store.set('userid', own);
  await locks.endLeft();
  expect(await taken('mgl')).toEqual([]);
});
