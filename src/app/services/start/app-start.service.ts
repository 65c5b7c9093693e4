import { effect, inject, Injectable, Injector } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Device } from '../../platform/device';
import { Store } from '../../platform/store';
import { DbService } from '../db/db.service';
import { escapeText } from '../formats/text';
import { log, logWhile } from '../log';
import { NO_VERSION, type User, UserService } from '../server/user';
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
    const user = await this.#users.returnUser();
    if (!user.username) return 'SERVICES.tools.message1';
    // the first download was cut short
    await this.#dropOtherLogin(user);
    return 'HOME.START.nodata';
  }

  /**
   * A browser writes settings later than the database: after a kill they can be those of the user before,
   * whose login would bring his account.
   */
  async #dropOtherLogin({ username, url }: User): Promise<void> {
    const others = Object.entries({ usr: username, serverurl: url }).filter(
      ([key, own]) => (this.#store.get(key) || own) !== own,
    );
    if (!others.length) return;
    await this.#store.set('token', '');
    for (const [key, own] of others) await this.#store.set(key, own);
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
