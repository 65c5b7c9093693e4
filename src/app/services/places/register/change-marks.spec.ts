/*
 * Runs `ChangeMarks` against a trial server and a database with downloaded places, while a
 * colleague asks that server what is locked. The setup refills the shared variables before each
 * test. The tests then change something, wait for `lock()`, and compare three things: the server's
 * locks, the alerts shown, and the 'notLocked' notes left in the database.
 */
import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { colleague } from '../../../../../e2e/colleague';
import type { TrialServer } from '../../../../../server/server';
import { downloadPlaces, firstInstallation } from '../../../../testing/downloaded';
import { signedIn } from '../../../../testing/server';
import type { CodeKind } from '../../codes/stored-codes';
import { DbService } from '../../db/db.service';
import { takeAlong } from '../../elements/move';
import { noted } from '../../elements/notes';
import { OverlaysService } from '../../screen/overlays.service';
import { ChangeMarks } from './change-marks.service';

let server: TrialServer;
let db: DbService;
let changes: ChangeMarks;
let call: Awaited<ReturnType<typeof colleague>>;
let told: string[];
/** An installation in a room, and one of its components. */
let anlage: { id: number; raum_id: number; objekt_id: number; name: string };
let teil: number;

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  changes = TestBed.inject(ChangeMarks);
  call = await colleague(server);
  told = [];
  const overlays = TestBed.inject(OverlaysService);
  // Alerts are collected instead of shown, so a test can count them as well as read them.
  vi.spyOn(overlays, 'presentAlert').mockImplementation(async (text) => void told.push(text));
  await downloadPlaces(server, db);
  const first = firstInstallation(server);
  anlage = first.anlage as typeof anlage;
  teil = first.teile[0].id;
});
afterEach(() => server.close());

const sql = (text: string) => db.query({ sql: text, parameters: [] });
/** Does this user keep it from a colleague? */
const locked = async (typ: 'raeume' | 'anlagen', id: number) =>
  ((await call('checkSperrung', { data1: [id] }, `&typ=${typ}`)) as unknown[]).length > 0;
/**
 * Ids of the installations that are noted as possibly changed by somebody else before their lock.
 */
const unsure = async () => [...(await noted(db, 'notLocked', 'anlagen'))];

// The ids are functions because the table is built before `beforeEach` has set `anlage` and
// `teil`. A component has no lock of its own: its installation is locked.
it.each<[CodeKind, 'raeume' | 'anlagen', () => number, () => number]>([
  ['raeume', 'raeume', () => anlage.raum_id, () => anlage.raum_id],
  ['anlagen', 'anlagen', () => anlage.id, () => anlage.id],
  ['teile', 'anlagen', () => teil, () => anlage.id],
])('a change of a "%s" locks it among "%s"', async (typ, kind, changed, wanted) => {
  await changes.mark(typ, changed());
  // `mark` starts locking without waiting for it. This call joins that run or queues one behind
  // it, so awaiting it covers both.
  await changes.lock();
  expect(await locked(kind, wanted())).toBe(true);
  expect([told, await unsure()]).toEqual([[], []]);
  // the next one has nothing to ask
  const before = server.calls.length;
  await changes.mark(typ, changed());
  await changes.lock();
  // What is locked already drops out in `#noteUnlocked`, so no request is sent.
  expect(server.calls.length).toBe(before);
});

it('leaves alone what goes up with its object, or was never there', async () => {
  await sql(`UPDATE vrk_objekte SET in_bearbeitung = 1 WHERE id = ${anlage.objekt_id}`);
  await sql(`UPDATE vrk_raumbuch SET online_id = 0, in_bearbeitung = 1 WHERE id = ${teil}`);
  await changes.mark('anlagen', anlage.id);
  await changes.lock();
  expect(await locked('anlagen', anlage.id)).toBe(false);
});

it('tells once who has it already, and remembers that it was never safe', async () => {
  await call('blockMstIds', { data1: [anlage.id] }, '&typ=anlagen');
  for (let photo = 0; photo < 2; photo++) {
    await changes.mark('anlagen', anlage.id);
    await changes.lock();
  }
  expect(told).toEqual([expect.stringContaining(`Benutzer bearbeitet gerade: ${anlage.name}<br>`)]);
  // The note is removed only for ids that nobody else holds, so it outlasts both rounds.
  expect(await unsure()).toEqual([anlage.id]);

  await call('setAppNull', { data1: [anlage.id] }, '&typ=anlagen');
  await changes.lock();
  // The lock succeeds now, but the first request already took the id out of `#fresh`. The note
  // therefore stays: the colleague had it in between.
  expect([await locked('anlagen', anlage.id), await unsure()]).toEqual([true, [anlage.id]]);
});

it.each([
  ['checkSperrung', 'errorBefore'],
  ['blockMstIds', 'errorBefore'],
  ['blockMstIds', 'cutReply'],
] as const)('notes what a line that breaks at %s (%s) left open', async (name, kind) => {
  server.fail(name, { kind });
  // it breaks at the room already
  await sql(`UPDATE vrk_anlagen SET in_bearbeitung = 1 WHERE id = ${anlage.id}`);
  // `lock()` notes both kinds before it sends anything, so the installation gets its note although
  // the run ends at the room. The failure also clears `#fresh`, which keeps the next successful
  // lock from removing that note.
  await changes.mark('raeume', anlage.raum_id);
  // the next try works, but somebody else may have changed it until then
  await changes.lock();
  expect([await locked('anlagen', anlage.id), await unsure()]).toEqual([true, [anlage.id]]);
});

it('locks the installations that a room takes to another building, whose copies may be old', async () => {
  const { raum_id, id } = anlage;
  const move = `UPDATE vrk_raumbuch SET gebaeude = 9999, geschoss = 9999 WHERE id = ${raum_id}`;
  await db.transaction((tx) =>
    takeAlong(tx, 'raeume', raum_id, () => tx.query({ sql: move, parameters: [] })),
  );
  // Nothing called `mark` here: `lock()` finds the installation by what the move stored. Its note
  // was there before this call, or the successful lock would have removed it.
  await changes.lock();
  expect([await locked('anlagen', id), (await unsure()).includes(id)]).toEqual([true, true]);
});

it('notes what is changed while an earlier request still waits: the app may end before its answer', async () => {
  // The delay is longer than the one second that `vi.waitFor` allows by default, so a note that
  // waited for the answer would come too late.
  server.fail('checkSperrung', { kind: 'slow', ms: 1500 });
  await changes.mark('raeume', anlage.raum_id);
  await vi.waitFor(async () => expect((await noted(db, 'notLocked', 'raeume')).size).toBe(1));
  await changes.mark('anlagen', anlage.id);
  await vi.waitFor(async () => expect(await unsure()).toEqual([anlage.id]));
  await changes.lock();
  // The installation was noted before the first request about it and nobody else held it, so its
  // note goes once it is locked.
  expect([await locked('anlagen', anlage.id), await unsure()]).toEqual([true, []]);
});
