import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { colleague } from '../../../../../../e2e/colleague';
import type { TrialServer } from '../../../../../../server/server';
import { A, addPhoto } from '../../../../../testing/places';
import { insert } from '../../../../../testing/rows';
import { signedIn } from '../../../../../testing/server';
import { Files } from '../../../../platform/files';
import { Store } from '../../../../platform/store';
import { DbService } from '../../../../services/db/db.service';
import { qb } from '../../../../services/db/statements';
import { OverlaysService } from '../../../../services/screen/overlays.service';
import { Locks } from '../../../../services/server/locks';
import { UploadRoad } from '../../../../services/transfer/upload/upload-road.service';
import { Restore } from '../backups/restore.service';
import { SignOut } from './sign-out.service';

let server: TrialServer;
beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
});
afterEach(() => server.close());

it('asks in so many words before unsent work goes, then leaves only the event log', async () => {
  const db = TestBed.inject(DbService);
  const files = TestBed.inject(Files);
  const store = TestBed.inject(Store);
  const ask = vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValueOnce(false);
  const events = async () =>
    (await db.query(qb.selectFrom('vrk_protokoll').select('text'))).rows.map(({ text }) => text);

  await addPhoto(db, files, 'anlagen', A, { fname: 'new.jpg' });
  await addPhoto(db, files, 'etagen', A);
  await files.write('dataf.json', '[]');
  const form = { page: 'MstStoPage', kind: 'stoerungen', name: 'Tür klemmt', hidden_at: 1 };
  await insert(db, 'lokal_unfinished', { ...form, opened: '{}', entries: '{}' });
  const signOut = TestBed.inject(SignOut);
  await signOut.resetconfirm('logout');
  expect(ask.mock.lastCall![0]).toMatch(
    /noch nicht hochgeladen.*Fotos\s\(1\), Fotos von Etagen\s\(1\).*gehen dabei verloren.*Tür klemmt$/,
  );
  expect(await events()).toEqual([]);
  expect(await files.list('Tarvo/anlagen')).toHaveLength(1);

  await store.set('refusedtoken', store.get('token')!);
  ask.mockResolvedValueOnce(true);
  await signOut.resetconfirm('logout');
  expect(await events()).toEqual([
    'Der Benutzer hat sich abgemeldet',
    'Die Datenbank wurde zurückgesetzt',
  ]);
  expect([store.get('token'), store.get('refusedtoken')]).toEqual(['', '']);
  expect((await files.list('')).map(({ name }) => name)).toEqual(['Tarvo']);
  expect(await files.list('Tarvo/anlagen')).toEqual([]);

  ask.mockResolvedValueOnce(false);
  await signOut.resetconfirm('resetdb');
  expect(ask.mock.lastCall![0]).not.toContain('noch nicht hochgeladen');
});

it('leaves nothing locked for colleagues, but waits for no server that does not answer', async () => {
  const locks = TestBed.inject(Locks);
  const store = TestBed.inject(Store);
  const call = await colleague(server);
  const taken = () => call('checkSperrung', { data1: [7, 8] }, '&typ=sto');
  vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValue(true);
  // also those of a download that was given up
  await locks.lock('sto', [7]);
  const token = store.get('token')!;
  await TestBed.inject(SignOut).resetconfirm('logout');
  expect(await taken()).toEqual([]);

  await store.set('token', token);
  await locks.lock('sto', [8]);
  server.fail('testConnection', { kind: 'noReply' });
  await TestBed.inject(SignOut).resetconfirm('resetdb');
  expect(store.get('token')).toBe('');
  expect(await taken()).toHaveLength(1);
});

it('replaces nothing while an upload is under way, whose answer names what is here', async () => {
  const overlays = TestBed.inject(OverlaysService);
  const asked = [vi.spyOn(overlays, 'confirm'), vi.spyOn(overlays, 'choose')];
  const road = TestBed.inject(UploadRoad);
  let fail = (_: Error) => {};
  const load = vi.fn(() => new Promise<never>((_, reject) => (fail = reject)));
  const upload = road.go({ text: '', lock: 'sto', sends: async () => ({}), load });
  await vi.waitFor(() => expect(load).toHaveBeenCalled());
  expect(road.busy()).toBe(true);
  await TestBed.inject(SignOut).resetconfirm('resetdb');
  expect(await TestBed.inject(Restore).vollrestore(new Blob(['{}']))).toBe(false);
  for (const each of asked) expect(each).not.toHaveBeenCalled();
  fail(new Error('over'));
  await upload;
});
