import { TestBed } from '@angular/core/testing';

import type { Fault } from '../../../../server/faults';
import type { TrialServer } from '../../../../server/server';
import { A, B } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { DbService } from '../db/db.service';
import { ElementDeletion } from '../elements/delete.service';
import { ModuleUpload } from './module-upload.service';
import { MasterDataUpload } from '../places/sync/master-data.service';
import { UnclearAnswers } from './unclear-answers.service';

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

const ALL = { raeume: [A, 7], stoerungen: [A] };
const warning = async () => (await unclear.warning(ALL)).replace(/.*: /, '');
const upload = async () => {
  await TestBed.inject(MasterDataUpload)
    .direktraumbuchhochladen([A, 7])
    .catch(() => undefined);
  await TestBed.inject(ModuleUpload)
    .stohochladen([A, B])
    .catch(() => undefined);
};

it.each<[Fault['kind'], names: string]>([
  ['errorAfter', 'Raum Keller, Störung Laut'],
  ['cutRequest', 'Raum Keller, Störung Laut'],
  ['cutReply', 'Raum Keller, Störung Laut'],
  ['emptyReply', 'Raum Keller, Störung Laut'],
  // it was refused before the server stored anything
  ['unknownToken', ''],
])('names the new records that a request with %s may have left there', async (kind, names) => {
  for (const call of ['daUpload', 'uploadmst'] as const) server.fail(call, { kind });
  await upload();
  expect(await warning()).toBe(names);

  // what was unclear once stays so until the server has named it
  for (const call of ['daUpload', 'uploadmst'] as const)
    server.fail(call, { kind: 'unknownToken' });
  await upload();
  expect(await warning()).toBe(names);
  await upload();
  expect(await warning()).toBe('');
});

it('has them on the device before the request leaves', async () => {
  server.fail('daUpload', { kind: 'slow', ms: 300 });
  const running = upload();
  await vi.waitFor(async () => {
    expect(await unclear.ids('raeume')).toEqual(new Set([A]));
  });
  expect(server.rows('vrk_raumbuch').map(({ bezeichnung }) => bezeichnung)).not.toContain('Keller');
  await running;
});

it('names what a reply left out, until it is deleted', async () => {
  server.fail('uploadmst', { kind: 'omits', id: B });
  await upload();
  const fault = { stoerungen: [B] };
  expect(await unclear.warning(fault)).toContain('Heiß');
  await TestBed.inject(ElementDeletion).delStoerung([B], true);
  expect(await unclear.warning(fault)).toBe('');
  // its id may be given again
  await insert(db, 'vrk_stoerung', { id: B, beschreibung: 'Kalt' });
  expect(await unclear.warning(fault)).toBe('');
});
