import { TestBed } from '@angular/core/testing';

import type { Fault } from '../../../../server/faults';
import type { TrialServer } from '../../../../server/server';
import { signedIn } from '../../../testing/server';
import { fileForm, Http } from '../../platform/http';
import { Store } from '../../platform/store';
import { logWhile } from '../log';
import { Server, type ServerError } from './call';
import { ServerConnection } from './connection';
import { Locks } from './locks';

let server: TrialServer;
beforeEach(async () => (server = await signedIn()));
afterEach(() => server.close());

const failureOf = (call: Promise<unknown>) =>
  call.then(
    () => expect.fail('went well'),
    (error: ServerError) => error,
  );

it('tests the connection before each call, and asks nobody without a login', async () => {
  const locks = TestBed.inject(Locks);
  await locks.lock('akt', [3]);
  await locks.release('akt', [3]);
  expect(await locks.checkSperrung('akt', [3])).toEqual([]);
  const test = { call: 'testConnection', status: 200 };
  expect(server.calls.slice(1)).toEqual(
    ['blockMstIds', 'setAppNull', 'checkSperrung'].flatMap((call) => [test, { call, status: 200 }]),
  );

  await TestBed.inject(Store).set('token', '');
  const error = await failureOf(TestBed.inject(ServerConnection).checkConn());
  expect(error.message).toContain('Öffnen Sie die Einstellungen, um sich neu anzumelden');
  expect(server.calls).toHaveLength(7);
});

it('sends every value unchanged', async () => {
  const kette = 'a&token=x #1+1=2 %41 "Öl/Ä?"';
  await TestBed.inject(Server).call(
    'uploaddatei',
    { kette },
    { body: fileForm(new Blob(['x']), 'ä&b.jpg') },
  );
  expect(server.photos()).toMatchObject([{ kette, name: 'ä&b.jpg' }]);
});

const LOGIN_PAGE = 'Die Antwort des Servers war nicht lesbar. Verlangt das WLAN eine Anmeldung?';
const faults: [Fault['kind'], ServerError['kind'], string][] = [
  ['errorAfter', 'status', 'Interner Fehler'],
  ['loginPage', 'notJson', LOGIN_PAGE],
  ['emptyReply', 'incomplete', LOGIN_PAGE],
  ['cutReply', 'offline', 'Haben Sie Netz?'],
  ['unknownToken', 'refused', 'Ihre Anmeldung ist abgelaufen'],
];

it.each(faults)('%s is a failure that never names the login token', async (kind, as, text) => {
  const told = vi.spyOn(console, 'log').mockImplementation(() => undefined);
  logWhile(() => true);
  const token = TestBed.inject(Store).get('token')!;
  const calls = TestBed.inject(Server);
  const lists = ['spez'] as const;

  server.fail('getSpezDA', { kind });
  const inCall = await failureOf(
    calls.call<{ spez: [] }>('getSpezDA', {}, { body: { ids: [1] }, lists }),
  );
  expect(inCall).toMatchObject({ kind: as, message: expect.stringContaining(text) });

  server.fail('testConnection', { kind });
  const inTest = await failureOf(TestBed.inject(Locks).lock('objekt', [1]));
  const refused = kind === 'unknownToken';
  expect(inTest.message).toContain(refused ? text : 'Es gibt keine Verbindung mit dem Server');

  const all = [inCall, inTest].map((error) => `${error.stack} ${JSON.stringify(error)}`);
  expect(`${all} ${JSON.stringify(told.mock.calls)}`).not.toContain(token);
  logWhile(() => false);
  told.mockRestore();
});

it.each([
  ['\n<!DOCTYPE HTML PUBLIC "-//W3C//DTD HTML 4.01//EN">', 'notJson'],
  ['<html lang="de">', 'notJson'],
  ['<b>ok</b>', undefined],
])('where anything counts as an answer, a web page is none: %s', async (body, kind) => {
  vi.spyOn(TestBed.inject(Http), 'text').mockResolvedValue(body);
  const call = TestBed.inject(Server).call('uploaddatei', {}, { accepts: 'anything' });
  expect(await call.catch((error: ServerError) => error.kind)).toBe(kind);
});
