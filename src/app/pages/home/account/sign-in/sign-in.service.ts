import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { md5 } from 'js-md5';

import { environment } from '../../../../../environments/environment';
import { Store } from '../../../../platform/store';
import { DbService } from '../../../../services/db/db.service';
import { Protokoll } from '../../../../services/protokoll';
import { OverlaysService } from '../../../../services/screen/overlays.service';
import { CloudAccount } from '../../../../services/server/cloud';
import { ServerConnection, type SignInReply } from '../../../../services/server/connection';
import { DEMO_USER } from '../../../../services/server/demo-user';
import { Requests, type ServerError } from '../../../../services/server/request';
import { type Account, type User, UserService } from '../../../../services/server/user';
import { ConfigurationService } from '../../../../services/state/configuration.service';
import { ToolsService } from '../../../../services/state/tools.service';
import { checkData, lossOf } from '../download/unsent-work';
import { DeviceData } from '../sign-out/device-data.service';
import { storeAccounts } from './account-history';
import { validateURL } from './validators';

interface Credentials extends Account {
  password: string;
}

/** Makes an account of the server the one that this device works for. */
@Injectable({ providedIn: 'root' })
export class SignIn {
  readonly #cloud = inject(CloudAccount);
  readonly #configuration = inject(ConfigurationService);
  readonly #connection = inject(ServerConnection);
  readonly #data = inject(DeviceData);
  readonly #db = inject(DbService);
  readonly #overlays = inject(OverlaysService);
  readonly #protokoll = inject(Protokoll);
  readonly #requests = inject(Requests);
  readonly #store = inject(Store);
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);
  readonly #users = inject(UserService);

  /** An account was signed in here for the first time, and its user has not been greeted yet. */
  neuUser = false;

  /**
   * `accounts` are those that were used here before. Fails with a text for the user; false when he
   * thought better of it.
   */
  async saveUser(given: Credentials, accounts: readonly Account[]): Promise<boolean> {
    const typed = { ...given, url: given.url.trim() };
    const { url, user } = typed;
    // whether name and password are right only the server knows
    if (!validateURL(url)) throw this.#refusal('GENERAL.ALERTS.wrongurl');
    const reply = await this.#ask(typed);
    const last = await this.#users.returnUser();
    const again = last.username === user && last.url === url;
    if (!again && last.username && !(await this.#mayReplace(last))) return false;

    const known = accounts.some((each) => each.url === url && each.user === user);
    if (!known) this.neuUser = true;
    const history = known ? accounts : [...accounts, { url, user }];
    // The same user keeps what he has, should the download that follows fail. For another one the
    // data go before the login: what was the last user's must never be sent under the new one.
    if (again) await storeAccounts(this.#db, history);
    else await this.#replace(last, typed, history);

    const { token, id } = reply;
    // An older version of the app may have left a password in `pss`.
    // The token comes last: an app that is just starting drops one that goes with another user's name.
    const entries = { serverurl: url, userid: `${id}`, usr: user, pss: '', token };
    for (const [key, value] of Object.entries(entries)) await this.#store.set(key, value);
    await this.#cloud.signOut();
    await this.#cloud.getfirebase(reply);
    await this.#protokoll.log(`Der Benutzer hat sich im System ${url} angemeldet`);
    this.#tools.eingelogt.set(true);
    return true;
  }

  async #replace(last: User, { url, user }: Account, accounts: readonly Account[]): Promise<void> {
    if (last.username) await this.#data.makeRoom(last.username === DEMO_USER);
    // A sign-out may have been cut off before it came to the photos. Those that are left of a lost
    // database nobody has given up.
    else if (!(await this.#users.isNewDatabase())) await this.#data.removeFiles();
    // Should the app end here, the new user must not go on with the login of the last one.
    await this.#store.set('token', '');
    await this.#users.saveUser({
      url,
      username: user,
      email: environment.placeholderEmail,
      accounts: [...accounts],
      appv_version: await this.#configuration.getversion(),
    });
  }

  async #ask({ url, user, password }: Credentials): Promise<SignInReply> {
    const reply = await this.#connection.signIn(url, user, md5(password));
    if (reply.verified === 'ok') return reply;
    if (reply.verified === 'no') await this.#store.set('token', '');
    throw this.#refusal('HOME.ACCOUNT.message4', reply.message);
  }

  /** Work of the demo can't be uploaded. Any other work must reach its own account first, if it can. */
  async #mayReplace({ username }: User): Promise<boolean> {
    const demo = username === DEMO_USER;
    if (!demo && (await checkData(this.#db, { floorPhotos: false })))
      throw this.#refusal('HOME.ACCOUNT.info2');
    const why = demo ? 'HOME.ACCOUNT.demoleft' : undefined;
    const loss = await lossOf(this.#db, this.#translate, why);
    // what only came from the server comes again
    if (!loss) return true;
    return this.#overlays.confirm(
      loss,
      this.#translate.instant('GENERAL.ALERTS.attention'),
      this.#translate.instant('GENERAL.BUTTONS.delete'),
    );
  }

  #refusal(key: string, serverMessage = ''): ServerError {
    return this.#requests.failure('refused', serverMessage || this.#translate.instant(key));
  }
}
