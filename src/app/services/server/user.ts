import { inject, Injectable } from '@angular/core';

import { Store } from '../../platform/store';
import { DbService } from '../db/db.service';
import type { Row } from '../db/schema';
import { qb } from '../db/statements';

/** An account that was used on this device. */
export interface Account {
  url: string;
  user: string;
}

export interface User extends Omit<Row<'lokal_users'>, 'accounts' | 'pfad'> {
  accounts: Account[];
}

type NewUser = Pick<User, 'url' | 'username' | 'accounts' | 'appv_version'> & {
  email: string;
};

/** Stands in the column `password`: the login token itself lies in the secure store. */
const TOKEN_IS_STORED = 'stored';

/** In place of the version that the account was downloaded with: no module works before the next one. */
export const NO_VERSION = '0.0.0';

const NOBODY: User = {
  username: '',
  password: '',
  url: 'https://',
  userid: 0,
  module: '',
  isadmin: 0,
  appv_id: 0,
  appv_version: '',
  email: '',
  accounts: [],
};

@Injectable({ providedIn: 'root' })
export class UserService {
  readonly #db = inject(DbService);
  readonly #store = inject(Store);

  /** The signed-in user; without one all is empty. `password` holds the login token. */
  async returnUser(): Promise<User> {
    const { rows } = await this.#db.query(
      qb
        .selectFrom('lokal_users')
        .select(['username', 'password', 'url', 'userid', 'module', 'isadmin'])
        .select(['appv_id', 'appv_version', 'email', 'accounts']),
    );
    if (!rows.length) return { ...NOBODY };
    const { password, accounts, ...user } = rows[0];
    return {
      ...user,
      // A refused token is gone from the store, but the user is still the one who signed in.
      password: (password && this.#store.get('token')) || password,
      accounts: accounts ? JSON.parse(accounts) : [],
    };
  }

  /**
   * Whose account was here before the device lost its database. The settings outlive it: a browser
   * clears the one away when the disk gets full, and not the others.
   */
  async lostUser(): Promise<Account | undefined> {
    const [user, url, downloaded] = ['usr', 'serverurl', 'dbupdate'].map((key) =>
      this.#store.get(key),
    );
    if (!user || !url || !downloaded) return undefined;
    const { username } = await this.returnUser();
    return username || !(await this.isNewDatabase()) ? undefined : { url, user };
  }

  /** Nobody has ever signed in with it: the event log outlives every sign-out. */
  async isNewDatabase(): Promise<boolean> {
    const { rows } = await this.#db.query(qb.selectFrom('vrk_protokoll').select('id').limit(1));
    return !rows.length;
  }

  /** The version of the app that the account was downloaded with. */
  async saveVersion(appv_version: string): Promise<void> {
    await this.#db.query(qb.updateTable('lokal_users').set({ appv_version }));
  }

  /** Replaces the user after a sign-in, whose token the store holds by then. */
  async saveUser({ accounts, ...user }: NewUser): Promise<void> {
    await this.#db.querybatch([
      qb.deleteFrom('lokal_users'),
      qb
        .insertInto('lokal_users')
        .values({ ...user, accounts: JSON.stringify(accounts), password: TOKEN_IS_STORED }),
    ]);
  }
}
