import { TestBed } from '@angular/core/testing';
import { md5 } from 'js-md5';

import type { TrialServer } from '../../../../server/server';
import { signedIn } from '../../../testing/server';
import { Store } from '../../platform/store';
import { ServerConnection } from './connection';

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
