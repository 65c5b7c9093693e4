import { Injector, runInInjectionContext } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { md5 } from 'js-md5';

import type { TrialServer } from '../../../../server/server';
import { addPhoto } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { Files } from '../../platform/files';
import { Store } from '../../platform/store';
import { DbService } from '../db/db.service';
import { PictureUpload } from '../pictures/picture-upload';
import { ObjectInfo } from '../places/collection/object-info';
import { UpdateRun } from '../places/sync/update-run.service';
import { ModuleUpload } from '../transfer/modules/module-upload.service';
import { UploadResults } from '../transfer/upload/upload-results';
import { ServerConnection } from './connection';
import { Locks } from './locks';
import { Requests } from './request';

let server: TrialServer;
beforeEach(async () => (server = await signedIn()));
afterEach(() => server.close());

it('renews the login token; only a refused password takes it away', async () => {
  const connection = TestBed.inject(ServerConnection);
  const store = TestBed.inject(Store);
  const first = store.get('token');
  await connection.getToken(server.url, 'krause', md5('werkstatt'));
  const second = store.get('token');
  expect(second).not.toBe(first);
  expect((await connection.checkConn()).id).toBe(1);

  server.fail('anmeldung', { kind: 'loginPage' });
  const unread = connection.getToken(server.url, 'neu', md5('werkstatt'));
  await expect(unread).rejects.toThrow('nicht lesbar');
  expect([store.get('token'), store.get('usr')]).toEqual([second, 'krause']);

  const refused = connection.getToken(server.url, 'demo', md5('falsch'));
  await expect(refused).rejects.toThrow('Passwort');
  expect([store.get('token'), store.get('usr')]).toEqual(['', 'demo']);
});

it('leaves somebody who has waited for one step in vain not as long with the next', async () => {
  const requests = TestBed.inject(Requests);
  const connection = TestBed.inject(ServerConnection);
  vi.spyOn(requests, 'json').mockRejectedValueOnce(requests.failure('stalled'));
  await expect(connection.checkConn()).rejects.toThrow('nicht erreichbar');
  server.fail('testConnection', { kind: 'noReply' });
  const start = Date.now();
  await expect(connection.checkConn()).rejects.toThrow('nicht erreichbar');
  expect(Date.now() - start).toBeLessThan(10_000);
});

it.each<[string, () => Promise<unknown>]>([
  ['a lock', () => TestBed.inject(Locks).lock('raeume', [1])],
  ['a check of locks', () => TestBed.inject(Locks).checkSperrung('objekt', [1])],
  ['a download', () => TestBed.inject(ObjectInfo).objekinfotherunterladen([1])],
  [
    'an upload of places',
    async () => {
      await insert(TestBed.inject(DbService), 'vrk_raumbuch', { id: 1, in_bearbeitung: 1 });
      await TestBed.inject(UpdateRun).DBUpdaten(new UploadResults());
    },
  ],
  ['an upload of faults', () => TestBed.inject(ModuleUpload).send('stoerungen', [1])],
  [
    'photos',
    async () => {
      const db = TestBed.inject(DbService);
      await addPhoto(db, TestBed.inject(Files), 'raeume', 1, { id: 1, tosend: 1 });
      await TestBed.inject(PictureUpload).bilderhochladen([1]);
    },
  ],
])('%s says that a new sign-in is needed, and where', async (_, road) => {
  server.fail('testConnection', { kind: 'unknownToken' });
  const connection = TestBed.inject(ServerConnection);
  expect(connection.needsSignIn()).toBe(false);
  await expect(road()).rejects.toThrow(/abgelaufen.* Öffnen Sie die Einstellungen/);
  expect(connection.needsSignIn()).toBe(true);
  const restarted = runInInjectionContext(TestBed.inject(Injector), () => new ServerConnection());
  expect(restarted.needsSignIn()).toBe(true);
  await connection.checkConn();
  expect(connection.needsSignIn()).toBe(false);
});
