import { TestBed } from '@angular/core/testing';

import { provideDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { Store } from '../../platform/store';
import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { UserService } from './user';

it('keeps one user, whose login token stays out of the database', async () => {
  TestBed.configureTestingModule({ providers: [provideDatabase()] });
  const db = TestBed.inject(DbService);
  const store = TestBed.inject(Store);
  const users = TestBed.inject(UserService);
  expect(await users.returnUser()).toMatchObject({ url: 'https://', userid: 0, accounts: [] });

  const old = { username: 'a', password: 'b', url: 'c' };
  await insert(db, 'lokal_users', old, old);
  await store.set('token', 'geheim');
  const user = {
    url: "https://d'arc.example",
    username: "O'Neill",
    email: 'x@example.org',
    accounts: [{ url: "https://d'arc.example", user: "O'Neill" }],
    appv_version: '1.0.0',
  };
  await users.saveUser(user);
  const { rows } = await db.query(qb.selectFrom('lokal_users').selectAll());
  expect(rows).toHaveLength(1);
  expect(JSON.stringify(rows)).not.toContain('geheim');
  expect(await users.returnUser()).toMatchObject({ ...user, password: 'geheim' });

  // a refused token signs nobody out
  await store.set('token', '');
  expect((await users.returnUser()).password).not.toBe('');
});
