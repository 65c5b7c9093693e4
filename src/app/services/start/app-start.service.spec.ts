import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { Device } from '../../platform/device';
import { Store } from '../../platform/store';
import { openMemory } from '../../platform/sqlite/memory';
import { DATABASE, DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { ConfigurationService } from '../state/configuration.service';
import { ToolsService } from '../state/tools.service';
import { AppStart } from './app-start.service';

const orientation = signal<OrientationType>('portrait-primary');
let size: { width: number; height: number };

function setUp(database = provideDatabase()) {
  TestBed.configureTestingModule({
    providers: [
      database,
      provideTranslateService(),
      {
        provide: Device,
        useValue: {
          kind: 'android',
          orientation,
          size: () => size,
          version: async () => '1.0.1',
        },
      },
    ],
  });
  return {
    db: TestBed.inject(DbService),
    tools: TestBed.inject(ToolsService),
    start: () => TestBed.inject(AppStart).start(),
  };
}

beforeEach(() => {
  size = { width: 360, height: 640 };
  orientation.set('portrait-primary');
});

it('makes the tables of a new device and asks for the sign-in', async () => {
  const empty = async () => ({ connection: await openMemory(), lasting: true });
  const { db, tools, start } = setUp({ provide: DATABASE, useValue: empty });
  await start();
  const { rows } = await db.query(qb.selectFrom('vrk_standardbezeichnungen').selectAll());
  expect(rows).toEqual([]);
  expect(tools.meldung()).toBe('SERVICES.tools.message1');
  expect([tools.userId(), tools.eingelogt(), tools.anzahlupdate()]).toEqual([0, false, '']);
});

it('asks for the download again where the first one was cut short', async () => {
  const { db, tools, start } = setUp();
  await insert(db, 'lokal_users', { username: 'krause', appv_version: '1.0.1' });
  await start();
  expect([tools.eingelogt(), tools.meldung()]).toEqual([false, 'HOME.START.nodata']);
});

const url = 'https://one.example';
const krause = { usr: 'krause', serverurl: url };

it.each<[string, user: object | null, last: object, token: string]>([
  ['keeps his own', { userid: 7 }, {}, 'stored'],
  ['drops that of another user', { userid: 7 }, { usr: 'demo' }, ''],
  ['drops that for another server', { userid: 7 }, { serverurl: 'https://two.example' }, ''],
  ['drops it before his first download too', {}, { usr: 'demo' }, ''],
  ['drops it where nobody is signed in', null, {}, ''],
])('of a login that a killed browser has left it %s', async (_, user, last, token) => {
  const { db, start } = setUp();
  const store = TestBed.inject(Store);
  if (user) await insert(db, 'lokal_users', { username: 'krause', url, ...user });
  const secrets = { token: 'stored', token2: 'stored', refusedtoken: 'stored' };
  for (const [key, value] of Object.entries({ ...krause, ...last, ...secrets }))
    await store.set(key, value);
  await start();
  expect(Object.keys(secrets).map((key) => store.get(key))).toEqual([token, token, token]);
  expect(Object.keys(krause).map((key) => store.get(key))).toEqual(Object.values(krause));
});

it('loads the account of the signed-in user and tells of an update of the app', async () => {
  const { db, tools, start } = setUp();
  await insert(db, 'lokal_users', { userid: 7, pfad: '/old/Tarvo/', appv_version: '1.0.0' });
  await insert(db, 'vrk_config', { key: 'rechte', value: '{"qc":[3,4],"qs":[]}' });
  const names = [
    { name: 'b', vorname: 'B' },
    { name: 'Z', vorname: 'Y' },
    { name: 'Z', vorname: 'A' },
  ];
  await insert(db, 'vrk_user', ...names);
  tools.Tarvopfad.set('/new/Tarvo/');
  await start();
  expect([tools.userId(), tools.eingelogt(), tools.update()]).toEqual([7, true, 'due']);
  expect(tools.Tarvopfad()).toBe('/new/Tarvo/');
  expect(tools.objekteRechte()).toEqual({ qc: [3, 4], qs: [] });
  expect(tools.users().map(({ name }) => name)).toEqual(['Z, A', 'Z, Y', 'b, B']);
});

it.each([
  ['DROP TABLE vrk_ticket', 'needed'],
  ['ALTER TABLE vrk_ticket DROP COLUMN art', 'needed'],
  // no download would fill them
  ['DROP TABLE lokal_unfinished', 'due'],
  ['ALTER TABLE lokal_users DROP COLUMN module', 'due'],
])(
  'keeps the modules closed until the next download only where an update finds other tables: %s',
  async (sql, update) => {
    const { db, tools, start } = setUp();
    await insert(db, 'lokal_users', { userid: 7, appv_version: '1.0.0' });
    await db.query({ sql, parameters: [] });
    for (const _ of ['first start', 'next start']) {
      await start();
      expect(tools.update()).toBe(update);
    }
  },
);

it('says why when the database cannot be used', async () => {
  const broken = async () => Promise.reject(new Error('disk <full>'));
  const { tools, start } = setUp({ provide: DATABASE, useValue: broken });
  await start();
  expect(tools.meldung()).toContain('disk &lt;full&gt;');
});

it('keeps the rights when the new entry cannot be read, until they are cleared', () => {
  const { tools } = setUp();
  const configuration = TestBed.inject(ConfigurationService);
  for (const value of ['{"qc":[3]}', '{"qc":', 'null', '']) {
    tools.config.set([{ key: 'rechte', value }]);
    configuration.loadRechte();
    expect(tools.objekteRechte()).toEqual({ qc: [3] });
  }
  configuration.clearRechte();
  expect(tools.objekteRechte()).toEqual({});
});

it.each([
  [360, 640, [360, 601, 601]],
  [600, 1000, [601, 601, 601]],
])('lays out a window of %i by %i by how it is held', async (width, height, widths) => {
  size = { width, height };
  const { tools, start } = setUp();
  await start();
  const held: OrientationType[] = ['portrait-primary', 'landscape-primary', 'portrait-secondary'];
  const seen = held.map((position) => {
    orientation.set(position);
    TestBed.tick();
    return tools.platformWidth();
  });
  expect(seen).toEqual(widths);
});
