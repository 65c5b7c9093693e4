import { effect, inject, Injectable, Injector } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Device } from '../../platform/device';
import { Store } from '../../platform/store';
import { DbService } from '../db/db.service';
import { escapeText } from '../formats/text';
import { log, logWhile } from '../log';
import { NO_VERSION, UserService } from '../server/user';
import { ConfigurationService } from '../state/configuration.service';
import { ToolsService } from '../state/tools.service';

/** From here on a window counts as wide, by its smaller side. */
const WIDE = 600;

/**
 * The first part of the start: tables, the signed-in account, the layout. The first pages are built
 * already.
 */
@Injectable({ providedIn: 'root' })
export class AppStart {
  readonly #configuration = inject(ConfigurationService);
  readonly #db = inject(DbService);
  readonly #device = inject(Device);
  readonly #injector = inject(Injector);
  readonly #store = inject(Store);
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);
  readonly #users = inject(UserService);

  /** Never fails. Don't let the first page wait for it: another window may hold the database. */
  async start(): Promise<void> {
    logWhile(() => this.#store.get('debug') === '1');
    this.#followScreen();
    try {
      this.#tools.version.set(await this.#device.version());
      const fitting = await this.#db.createMissing();
      await this.#dropOtherLogin().catch((error) => log('dropOtherLogin', error));
      this.#tools.update.set(await this.#updateState(fitting));
      await this.#loadUser();
    } catch (error) {
      log('start', error);
      this.#tools.meldung.set(
        `<b>${this.#translate.instant('GENERAL.ALERTS.error')}</b><br>${escapeText(error)}`,
      );
    }
  }

  /** Whoever is in a cellar can't download anything: he works on wherever the tables allow it. */
  async #updateState(fitting: boolean): Promise<'' | 'due' | 'needed'> {
    if (!(await this.#configuration.isUpdated())) return '';
    const { appv_version } = await this.#users.returnUser();
    if (fitting) return appv_version === NO_VERSION ? 'needed' : 'due';
    // at the next start all tables will be there, but some without their data
    await this.#users.saveVersion(NO_VERSION).catch((error) => log('saveVersion', error));
    return 'needed';
  }

  async #loadUser(): Promise<void> {
    const userId = await this.#configuration.returnUserId();
    this.#tools.userId.set(userId);
    if (userId > 0) {
      this.#tools.eingelogt.set(true);
      await this.#configuration.loadAccount();
    } else {
      this.#tools.meldung.set(await this.#whyNoMenu());
    }
  }

  async #whyNoMenu(): Promise<string> {
    if (await this.#users.lostUser()) return 'HOME.START.lost';
    const { username } = await this.#users.returnUser();
    // the first download was cut short
    return username ? 'HOME.START.nodata' : 'SERVICES.tools.message1';
  }

  /**
   * A browser writes settings later than the database: after a kill they can be those of the user before,
   * whose login would bring his account. Who is signed in keeps his own, also one that was refused.
   */
  async #dropOtherLogin(): Promise<void> {
    const { username, url, userid } = await this.#users.returnUser();
    const own = { usr: username, serverurl: url };
    const isOwn = Object.entries(own).every(
      ([key, value]) => (this.#store.get(key) || value) === value,
    );
    if (username && isOwn) return;
    for (const key of ['token', 'token2', 'refusedtoken'])
      if (this.#store.get(key)) await this.#store.set(key, '');
    // without a user they tell whose data this device has lost
    if (!username) return;
    for (const [key, value] of Object.entries({ ...own, userid: `${userid}` }))
      await this.#store.set(key, value);
  }

  /** A phone has the narrow layout only while it is held upright. */
  #followScreen(): void {
    const { width, height } = this.#device.size();
    if (Math.min(width, height) >= WIDE) return this.#setWidth(WIDE + 1);
    effect(
      () => {
        const upright = this.#device.orientation() === 'portrait-primary';
        const size = this.#device.size();
        this.#setWidth(upright ? Math.min(size.width, size.height) : WIDE + 1);
      },
      { injector: this.#injector },
    );
  }

  #setWidth(width: number): void {
    this.#tools.platformWidth.set(width);
    this.#tools.useBigclass.set(width > WIDE);
  }
}
