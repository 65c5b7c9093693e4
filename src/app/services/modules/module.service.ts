import { inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { environment } from '../../../environments/environment';
import { log } from '../log';
import { UserService } from '../server/user';
import { MODULE_GROUPS, type ModuleGroup } from './catalogue';

interface MenuItem {
  name: string;
  link: string;
}

/** A group of the catalogue with its texts in the current language and what the user gets of it. */
export interface MenuGroup extends ModuleGroup {
  items: readonly MenuItem[];
  /** The group has an entry for the user. */
  status: boolean;
}

@Injectable({ providedIn: 'root' })
export class ModuleService {
  readonly #users = inject(UserService);
  readonly #translate = inject(TranslateService);

  /** Ids of the user's modules; pages switch their links to other modules on by them. */
  readonly module = signal<readonly string[]>([]);

  async getModule(): Promise<{ groups: MenuGroup[]; moduls: readonly string[] }> {
    const user = await this.#users.returnUser().catch((error) => {
      log('Fehler in returnUser bei ModuleService :', error);
      throw error;
    });
    const moduls = user.module ? user.module.split(',') : [];
    if (moduls.length) this.module.set(moduls);

    const seesAll = user.username !== '' && environment.supportAccounts.includes(user.username);
    const groups = MODULE_GROUPS.map((group) => {
      const module = group.module.map((entry) => ({ ...entry, name: this.#text(entry.name) }));
      const items = module.filter(({ id }) => seesAll || moduls.includes(id));
      return { ...group, name: this.#text(group.name), module, items, status: items.length > 0 };
    });
    return { groups, moduls };
  }

  /** What leads to a module, by its key; without that module, whom to ask for it. */
  hintTo(id: string, hint: string): string {
    if (this.module().includes(id)) return this.#text(hint);
    const entries = MODULE_GROUPS.flatMap(({ module }) => module);
    const name = this.#text(entries.find((each) => each.id === id)?.name ?? id);
    return this.#text('GENERAL.ALERTS.needsmodule', { name });
  }

  #text(key: string, values?: object): string {
    return this.#translate.instant(key, values);
  }
}
