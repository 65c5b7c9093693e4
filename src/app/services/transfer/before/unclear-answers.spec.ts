/*
 * Runs real uploads against a trial server that can be told to fail, and checks which new records
 * count as unclear afterwards. Before each test the device gets one new room, one room the server
 * already knows and two new faults. The tests then set a fault, upload, and read the marks back
 * through `UnclearAnswers`.
 */
import { TestBed } from '@angular/core/testing';

import type { Fault } from '../../../../../server/faults';
import type { TrialServer } from '../../../../../server/server';
import { A, B } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { DbService } from '../../db/db.service';
import { ElementDeletion } from '../../elements/delete.service';
import { PlaceSender } from '../../places/sync/sender.service';
import { ModuleUpload } from '../modules/module-upload.service';
import { type RecordIds, UnclearAnswers } from './unclear-answers.service';

let server: TrialServer;
let db: DbService;
let unclear: UnclearAnswers;

beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
  unclear = TestBed.inject(UnclearAnswers);
  const { id: objekt_id } = server.rows('vrk_objekte')[0];
  await insert(db, 'vrk_objekte', { id: objekt_id, online_id: objekt_id });
  await insert(db, 'vrk_raumbuch', { id: A, objekt_id, bezeichnung: 'Keller' });
  await insert(db, 'vrk_raumbuch', { id: 7, online_id: 7, objekt_id, bezeichnung: 'Flur' });
  await insert(
    db,
    'vrk_stoerung',
    { id: A, beschreibung: 'Laut' },
    { id: B, beschreibung: 'Heiß' },
  );
});
afterEach(() => server.close());

/**
 * Rooms carry `bezeichnung` and faults `beschreibung`. The names come in the order of the kinds in
 * `records`, so rooms precede faults.
 */
const marked = async (records: RecordIds) =>
  (await unclear.among(records)).map(({ row }) => row['bezeichnung'] ?? row['beschreibung']);
/**
 * Room 7 has an `online_id`, so it must not turn up even though it is sent along.
 */
const ALL = { raeume: [A, 7], stoerungen: [A] };
/**
 * Rejections are swallowed so that the faults still go up after the rooms have failed.
 */
const upload = async () => {
  await TestBed.inject(PlaceSender)
    .send('raeume', [A, 7], { mark: 0 })
    .catch(() => undefined);
  await TestBed.inject(ModuleUpload)
    .send('stoerungen', [A, B])
    .catch(() => undefined);
};

it.each<[Fault['kind'], names: string[]]>([
  ['errorAfter', ['Keller', 'Laut']],
  ['cutRequest', ['Keller', 'Laut']],
  ['cutReply', ['Keller', 'Laut']],
  ['emptyReply', ['Keller', 'Laut']],
  // it was refused before the server stored anything
  ['unknownToken', []],
])('marks the new records that a request with %s may have left there', async (kind, names) => {
  for (const call of ['daUpload', 'uploadmst'] as const) server.fail(call, { kind });
  await upload();
  expect(await marked(ALL)).toEqual(names);

  // what was unclear once stays so until the server has named it
  for (const call of ['daUpload', 'uploadmst'] as const)
    server.fail(call, { kind: 'unknownToken' });
  // A refusal takes back only marks that this same attempt added; `mark` leaves out ids that were
  // marked before, so these stay.
  await upload();
  expect(await marked(ALL)).toEqual(names);
  await upload();
  expect(await marked(ALL)).toEqual([]);
  const { rows } = await db.query({
    sql: "SELECT * FROM lokal_notes WHERE note NOT LIKE 'server %'",
    parameters: [],
  });
  // The `sent …` versions must go together with the `unclear` note, for B too, which `ALL` leaves
  // out.
  expect(rows).toEqual([]);
});

it('has them on the device before the request leaves', async () => {
  server.fail('daUpload', { kind: 'slow', ms: 300 });
  const running = upload();
  await vi.waitFor(async () => {
    expect(await unclear.ids('raeume')).toEqual(new Set([A]));
  });
  expect(server.rows('vrk_raumbuch').map(({ bezeichnung }) => bezeichnung)).not.toContain('Keller');
  // Otherwise `afterEach` would close the server while the request is still running.
  await running;
});

it('marks what a reply left out, until it is deleted', async () => {
  server.fail('uploadmst', { kind: 'omits', id: B });
  await upload();
  const fault = { stoerungen: [B] };
  expect(await marked(fault)).toEqual(['Heiß']);
  await TestBed.inject(ElementDeletion).deleteRecords('stoerungen', [B]);
  expect(await marked(fault)).toEqual([]);
  // its id may be given again
  await insert(db, 'vrk_stoerung', { id: B, beschreibung: 'Kalt' });
  // The check before the insert can't show a leftover note, as the join finds no row for it; with
  // B back in the table, one would make 'Kalt' unclear.
  expect(await marked(fault)).toEqual([]);
});
