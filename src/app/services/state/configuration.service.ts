import { inject, Injectable } from '@angular/core';

import { Device } from '../../platform/device';
import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { log } from '../log';
import { type ConfigEntry, ToolsService, type UserEntry } from './tools.service';

/** Loads what the app knows about the account, its people and the signed-in user. */
@Injectable({ providedIn: 'root' })
export class ConfigurationService {
  readonly #db = inject(DbService);
  readonly #device = inject(Device);
  readonly #tools = inject(ToolsService);

  /** After the start and after every download of the database. */
  async loadAccount(): Promise<void> {
    const pfad = await this.getPfad();
    // The row may hold the folder of an earlier installation: what the app found out itself counts.
    this.#tools.Tarvopfad.update((current) => current || pfad);
    this.#tools.config.set(await this.getConf());
    this.loadRechte();
    this.#tools.users.set(await this.getUsers());
  }

  async getConf(): Promise<ConfigEntry[]> {
    return (await this.#db.query(qb.selectFrom('vrk_config').select(['key', 'value']))).rows;
  }

  /** Reads the loaded configuration only; empty for an unknown key. */
  getConfvalue(key: string): string {
    return this.#tools.config().find((entry) => entry.key === key)?.value ?? '';
  }

  /** Without a readable entry the earlier rights stay: `clearRechte` at every change of the user. */
  loadRechte(): void {
    const value = this.getConfvalue('rechte');
    if (!value) return;
    try {
      const rechte = Object.entries<number[]>(JSON.parse(value));
      this.#tools.objekteRechte.set(
        Object.fromEntries(rechte.map(([modul, ids]) => [modul, Object.values(ids)])),
      );
    } catch (error) {
      log('loadRechte', error);
    }
  }

  /** At sign-in and sign-out: the next user must not work with the rights of the one before. */
  clearRechte(): void {
    this.#tools.objekteRechte.set({});
  }

  async getUsers(): Promise<UserEntry[]> {
    const { rows } = await this.#db.query(
      qb
        .selectFrom('vrk_user')
        .select(['id', 'name', 'vorname'])
        .orderBy('name')
        .orderBy('vorname'),
    );
    return rows.map(({ id, name, vorname }) => ({ id, name: `${name}, ${vorname}` }));
  }

  async getPfad(): Promise<string> {
    return (await this.#user())?.pfad ?? '';
  }

  async returnUserId(): Promise<number> {
    return (await this.#user())?.userid ?? 0;
  }

  /** Is this another version of the app than the one that the user signed in with? */
  async isUpdated(): Promise<boolean> {
    const user = await this.#user();
    return !!user && user.appv_version !== this.#tools.version();
  }

  /** The app's version; the last one known when the device doesn't tell. */
  async getversion(): Promise<string> {
    try {
      this.#tools.version.set(await this.#device.version());
    } catch (error) {
      log('getversion', error);
    }
    return this.#tools.version();
  }

  async #user() {
    const { rows } = await this.#db.query(
      qb.selectFrom('lokal_users').select(['userid', 'pfad', 'appv_version']),
    );
    return rows.at(0);
  }
}
