import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { OverlaysService } from '../screen/overlays.service';
import { Prompts } from '../screen/prompts.service';

/** Where the names are stored, and the keys of what the user reads: `add` and `edit` are titles. */
const PROMPTS = {
  objekte: {
    table: 'vrk_objekte',
    columns: ['name', 'kurzname'],
    add: 'GENERAL.FM.addobject',
    edit: 'DA.OBJECTS.editobject',
    message: 'DA.OBJECTS.message8',
    placeholder: 'DA.OBJECTS.objectname',
  },
  gebaeude: {
    table: 'vrk_raumbuch_gebaeude',
    columns: ['bezeichnung'],
    add: 'RAEUME.addbuildingtitle',
    edit: 'RAEUME.editbuilding',
    message: 'RAEUME.addbuildingmessage',
    placeholder: 'RAEUME.addbuildingplaceholder',
  },
  etagen: {
    table: 'vrk_raumbuch',
    columns: ['bezeichnung'],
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
  readonly #prompts = inject(Prompts);
  readonly #translate = inject(TranslateService);

  /** For a new place. Completes with nothing when the user gives no name. */
  ask(place: NamedPlace): Promise<string | undefined> {
    return this.#prompt(place, 'add');
  }

  /** Completes with true once the stored place has another name. */
  async rename(
    place: NamedPlace,
    { id, name }: { readonly id: number; readonly name: string },
  ): Promise<boolean> {
    const typed = await this.#prompt(place, 'edit', name);
    if (!typed || typed === name) return false;
    const { table, columns } = PROMPTS[place];
    const update = qb
      .updateTable(table as 'vrk_objekte')
      .set(Object.fromEntries(columns.map((column) => [column, typed])))
      .where('id', '=', id);
    return this.#overlays.storing(async () => {
      const { changes } = await this.#db.query(update);
      if (!changes) throw new Error(this.#translate.instant('REGISTER.norecord'));
    });
  }

  async #prompt(
    place: NamedPlace,
    title: 'add' | 'edit',
    name?: string,
  ): Promise<string | undefined> {
    const { [title]: titel, message, placeholder } = PROMPTS[place];
    const text = (key: string): string => this.#translate.instant(key);
    const typed = await this.#prompts.presentPrompt(
      text(titel),
      text(message),
      text(placeholder),
      name,
    );
    return typed || undefined;
  }
}
