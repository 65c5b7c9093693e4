import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { OverlaysService } from '../tools/overlays.service';

/** Where the names are stored, and the keys of what the user reads: `add` and `edit` are titles. */
const PROMPTS = {
  gebaeude: {
    table: 'vrk_raumbuch_gebaeude',
    add: 'RAEUME.addbuildingtitle',
    edit: 'RAEUME.editbuilding',
    message: 'RAEUME.addbuildingmessage',
    placeholder: 'RAEUME.addbuildingplaceholder',
  },
  etagen: {
    table: 'vrk_raumbuch',
    add: 'RAEUME.addfloortitle',
    edit: 'RAEUME.editfloor',
    message: 'RAEUME.addfloormessage',
    placeholder: 'RAEUME.addfloorplaceholder',
  },
} as const;

type NamedPlace = keyof typeof PROMPTS;

/**
 * Asks for the names of places that have no form. An empty one is never stored: no list could show
 * the place, no search find it.
 */
@Injectable({ providedIn: 'root' })
export class PlaceNames {
  readonly #db = inject(DbService);
  readonly #overlays = inject(OverlaysService);
  readonly #translate = inject(TranslateService);

  /** For a new place. Completes with nothing when the user gives no name. */
  ask(place: NamedPlace): Promise<string | undefined> {
    return this.#prompt(place, 'add');
  }

  /** Completes with true once the stored place has another name. */
  async rename(
    place: NamedPlace,
    { id, bezeichnung }: { readonly id: number; readonly bezeichnung: string },
  ): Promise<boolean> {
    const name = await this.#prompt(place, 'edit', bezeichnung);
    if (!name || name === bezeichnung) return false;
    const { changes } = await this.#db.query(
      qb
        .updateTable(PROMPTS[place].table as 'vrk_raumbuch')
        .set({ bezeichnung: name })
        .where('id', '=', id),
    );
    if (!changes) throw new Error(this.#translate.instant('REGISTER.norecord'));
    return true;
  }

  async #prompt(
    place: NamedPlace,
    title: 'add' | 'edit',
    name?: string,
  ): Promise<string | undefined> {
    const { [title]: titel, message, placeholder } = PROMPTS[place];
    const text = (key: string): string => this.#translate.instant(key);
    const typed = await this.#overlays.presentPrompt(
      text(titel),
      text(message),
      text(placeholder),
      name,
    );
    return typed || undefined;
  }
}
