import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../../../server/server';
import { environment } from '../../../../../environments/environment';
import { addPhoto } from '../../../../../testing/places';
import { signedIn } from '../../../../../testing/server';
import { CloudSignIn } from '../../../../platform/cloud-sign-in';
import { Files } from '../../../../platform/files';
import { Store } from '../../../../platform/store';
import { DbService } from '../../../../services/db/db.service';
import { insertMany, qb } from '../../../../services/db/statements';
import { OverlaysService } from '../../../../services/screen/overlays.service';
import { UserService } from '../../../../services/server/user';
import { SignIn } from './sign-in.service';

let server: TrialServer;
let db: DbService;
let users: UserService;
let signIn: SignIn;
let krause: { url: string; user: string; password: string };
let demo: typeof krause;

beforeEach(async () => {
  server = await signedIn();
  vi.spyOn(environment, 'serverUrls', 'get').mockReturnValue([server.url, `${server.url}/demoapp`]);
  krause = { url: server.url, user: 'krause', password: 'werkstatt' };
  demo = { url: `${server.url}/demoapp`, user: 'demo', password: 'demodemo' };
  db = TestBed.inject(DbService);
  users = TestBed.inject(UserService);
  signIn = TestBed.inject(SignIn);
  vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValue(true);
});
afterEach(async () => {
  vi.restoreAllMocks();
  await server.close();
});

/** As a download leaves the device, with a photo that waits for its upload. */
async function fill(userid: number): Promise<void> {
  await db.querybatch([
    insertMany('vrk_config', [{ key: 'sco', value: 'probe' }]),
    insertMany('bilder_protokoll', [{ id: 1 }]),
    qb.updateTable('lokal_users').set({ userid, module: 'anlagen' }),
  ]);
}

async function held() {
  const count = async (table: 'vrk_config' | 'bilder_protokoll') =>
    (await db.query(qb.selectFrom(table).selectAll())).rows.length;
  const { username, userid, accounts } = await users.returnUser();
  return {
    username,
    userid,
    history: accounts.map(({ user }) => user).join(),
    data: await count('vrk_config'),
    photos: await count('bilder_protokoll'),
  };
}

it('keeps what is on the device for the same account, and for nobody else', async () => {
  expect(await signIn.saveUser(krause, [])).toBe(true);
  expect(signIn.neuUser).toBe(true);
  await fill(1);
  const { accounts } = await users.returnUser();

  signIn.neuUser = false;
  await signIn.saveUser(krause, accounts);
  const before = { username: 'krause', userid: 1, history: 'krause', data: 1, photos: 1 };
  expect(await held()).toEqual(before);
  expect(signIn.neuUser).toBe(false);

  // the photo would never reach its server
  await expect(signIn.saveUser(demo, accounts)).rejects.toThrow(
    'Laden Sie zunächst Ihre Daten hoch',
  );
  expect(await held()).toEqual(before);
  // one of a floor wouldn't reach any
  await db.query(qb.updateTable('bilder_protokoll').set({ tp: 'etagen' }));
  await signIn.saveUser(demo, accounts);
  const { confirm } = TestBed.inject(OverlaysService);
  expect(vi.mocked(confirm).mock.lastCall![0]).toMatch(/Fotos von Etagen\s\(1\)/);
  const after = { username: 'demo', userid: 0, history: 'krause,demo', data: 0, photos: 0 };
  expect(await held()).toEqual(after);
});

it('drops what is left of the demo, if the user agrees', async () => {
  await signIn.saveUser(demo, []);
  await fill(2);
  const ask = vi.mocked(TestBed.inject(OverlaysService).confirm).mockResolvedValueOnce(false);
  expect(await signIn.saveUser(krause, [])).toBe(false);
  expect(await held()).toMatchObject({ username: 'demo', data: 1, photos: 1 });
  expect(await signIn.saveUser(krause, [])).toBe(true);
  expect(await held()).toMatchObject({ username: 'krause', data: 0, photos: 0 });
  expect(ask).toHaveBeenCalledTimes(2);
  expect(ask.mock.lastCall![0]).toMatch(/Demomodus.*\(1\)/);
});

it('signs nobody in without his data where the change of user was cut off', async () => {
  await signIn.saveUser(demo, []);
  await fill(2);
  vi.spyOn(TestBed.inject(Files), 'list').mockRejectedValueOnce(new Error('ended'));
  await expect(signIn.saveUser(krause, [])).rejects.toThrow('ended');
  expect(await held()).toMatchObject({ username: '', userid: 0, data: 0 });
});

it('finds no photo of a sign-out that was cut off, but keeps those of a lost database', async () => {
  const files = TestBed.inject(Files);
  const photos = async () => (await files.list('Tarvo/anlagen/a7')).length;
  await addPhoto(db, files, 'anlagen', 7);
  // this database has never seen anybody
  await signIn.saveUser(krause, []);
  expect(await photos()).toBe(1);
  await db.resetDBtotal();
  await db.createDB();
  await signIn.saveUser(demo, []);
  expect(await photos()).toBe(0);
});

it('has changed hands before it waits for the cloud, and goes on when that refuses', async () => {
  const store = TestBed.inject(Store);
  await signIn.saveUser(demo, []);
  await store.set('token2', 'of the last user');
  let signedIn: unknown;
  vi.spyOn(TestBed.inject(CloudSignIn), 'signOut').mockImplementation(async () => {
    signedIn = [(await held()).username, store.get('usr')];
    throw new Error('refused');
  });
  expect(await signIn.saveUser(krause, [])).toBe(true);
  expect(signedIn).toEqual(['krause', 'krause']);
  expect(store.get('token2')).toBe('');
});
