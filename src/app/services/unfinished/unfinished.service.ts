import { effect, inject, Injectable, signal, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';

import { Device } from '../../platform/device';
import { Back } from '../back/back.service';
import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { log } from '../log';
import { OverlaysService } from '../screen/overlays.service';
import { ParametersService } from '../state/parameters.service';
import {
  discardForms,
  formNames,
  type LeftForm,
  leftForms,
  type OpenForm,
  storeForms,
  type Where,
} from './left-forms';

const IN_MENU = /^\/(tabs|home)?(\/|\?|$)/;

/**
 * What is typed in a form must outlive the app, which the system may end while it is hidden. Until it is
 * shown again the database holds the entries of all open forms. What an ended app has left stays there
 * until the same form opens, or the user throws it away.
 */
@Injectable({ providedIn: 'root' })
export class Unfinished {
  readonly #back = inject(Back);
  readonly #db = inject(DbService);
  readonly #device = inject(Device);
  readonly #navParams = inject(ParametersService);
  readonly #overlays = inject(OverlaysService);
  readonly #router = inject(Router);
  readonly #translate = inject(TranslateService);

  #hidden = false;
  /** When the entries of this run were stored; 0: none are. */
  #storedAt = 0;
  #saves = 0;
  /** What the user goes on with, until its form was opened. */
  readonly chosen = signal<LeftForm | undefined>(undefined);

  /** The tables are there by now. The menu shows what is left; where another page opens first, an alert does. */
  async start(): Promise<void> {
    this.#device.active.subscribe((active) => {
      this.#hidden = !active;
      void this.#follow();
    });
    // the first page may be on its way
    const page = this.#router.currentNavigation()?.initialUrl ?? this.#router.url;
    const left = IN_MENU.test(`${page}`) ? [] : await this.left();
    if (!left.length) return;
    const text = (key: string): string => this.#translate.instant(`UNFINISHED.${key}`);
    const names = formNames(this.#translate, left);
    const answers = [text('later'), text('goon')];
    if ((await this.#overlays.choose(names, text('title'), answers)) !== 1) return;
    await (left.length > 1 ? this.#back.leaveFor('home') : this.goOn(left[0]));
  }

  /** Stored and left as entries too, a new record would be there twice. */
  async whileSaving<T>(save: () => Promise<T>): Promise<T> {
    this.#saves++;
    try {
      return await save();
    } finally {
      this.#saves--;
      void this.#follow();
    }
  }

  /** What earlier runs have left. */
  left(): Promise<LeftForm[]> {
    return leftForms(this.#db, this.#storedAt);
  }

  /**
   * For each form that opens: `take` gets what it was left with. Of forms for new records it is one that was
   * begun for the same, in the same `given` places.
   */
  async resume(
    form: OpenForm,
    given: readonly (keyof Where)[],
    take: (left: LeftForm) => unknown,
  ): Promise<void> {
    const chosen = this.chosen();
    const same = (left: LeftForm) =>
      left.page === form.page &&
      left.kind === form.kind &&
      (left.id === chosen?.id ||
        (left.record_id === form.record_id &&
          (!!form.record_id ||
            (JSON.stringify(left.opened) === JSON.stringify(form.opened) &&
              given.every((column) => left.where[column] === form.where[column])))));
    const left = (await this.left()).find(same);
    if (!left) return;
    take(left);
    // from now on it is the form that holds them
    await discardForms(this.#db, [left]);
    await this.#overlays.presentDone(this.#translate.instant('UNFINISHED.resumed'));
  }

  /** Opens the page with the form; what leads there is in `onChosen`. */
  async goOn(left: LeftForm): Promise<void> {
    // what an earlier page handed over must not filter its list
    await this.#back.leaveFor(left.page, () => this.#navParams.ParamsReset());
    if (this.#router.url === `/${left.page}`) this.chosen.set(left);
  }

  async #follow(): Promise<void> {
    if (this.#saves || (!this.#hidden && !this.#storedAt)) return;
    const forms = this.#hidden ? this.#back.unsaved() : [];
    const before = this.#storedAt;
    this.#storedAt = forms.length && Math.max(Date.now(), before + 1);
    try {
      if (forms.length) await this.#db.query(storeForms(forms, this.#storedAt));
      const old = qb.deleteFrom('lokal_unfinished').where('hidden_at', '=', before);
      if (before) await this.#db.query(old);
    } catch (error) {
      // nobody sees the app, and the forms still hold it all
      log('unfinished', error);
    }
  }
}

/** For the pages of forms: `open` opens the one whose entries the user goes on with. */
export function onChosen(open: (left: LeftForm) => unknown): void {
  const unfinished = inject(Unfinished);
  effect(() => {
    const left = unfinished.chosen();
    if (left)
      untracked(
        () => void Promise.resolve(open(left)).finally(() => unfinished.chosen.set(undefined)),
      );
  });
}
