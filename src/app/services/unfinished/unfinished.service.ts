import { effect, inject, Injectable, signal, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { debounceTime, filter, fromEvent, merge } from 'rxjs';

import { Device } from '../../platform/device';
import { Back } from '../back/back.service';
import { DbService } from '../db/db.service';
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
  takenOver,
  type Where,
} from './left-forms';

const NONE = '[]';
const IN_MENU = /^\/(tabs|home)?(\/|\?|$)/;

/** So long (ms) after the last touch entries are stored. */
const PAUSE = 1000;

/**
 * What is typed in a form must outlive the app, which the system may end at any moment: mostly while it is
 * hidden, but a page that is shown is also loaded anew, and no browser leaves it time to store anything
 * then. So the database holds the entries of all open forms. What an ended app has left stays there until
 * the same form opens, or the user throws it away.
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

  /** What the database holds of this run; nothing where that isn't known. */
  #stored?: string = NONE;
  #saves = 0;
  /** What the user goes on with, until its form was opened. */
  readonly chosen = signal<LeftForm | undefined>(undefined);

  /** The tables are there by now. The menu shows what is left; where another page opens first, an alert does. */
  async start(): Promise<void> {
    const touched = ['input', 'click'].map((type) => fromEvent(document, type, { capture: true }));
    const hidden = this.#device.active.pipe(filter((active) => !active));
    const paused = merge(...touched).pipe(debounceTime(PAUSE));
    // what was thrown away must not come back
    merge(paused, hidden, this.#back.closed).subscribe(() => void this.store());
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
      this.#stored = undefined;
      void this.store();
    }
  }

  /** What earlier runs have left. Where it can't be read, it stays for the next time. */
  left(): Promise<LeftForm[]> {
    return leftForms(this.#db).catch((error) => {
      log('unfinished', error);
      return [];
    });
  }

  /**
   * For each form that opens: `take` gets what it was left with. Of forms for new records it is one that was
   * begun for the same, in the same `given` places. What was sent at once may have arrived: `isThere` tells
   * that, and nothing is left to go on with then.
   */
  async resume(
    form: OpenForm,
    given: readonly (keyof Where)[],
    take: (left: LeftForm) => unknown,
    isThere: (left: LeftForm) => boolean = () => false,
  ): Promise<void> {
    const chosen = this.chosen();
    const same = (left: LeftForm) =>
      left.record_id === form.record_id &&
      (!!form.record_id ||
        (JSON.stringify(left.opened) === JSON.stringify(form.opened) &&
          given.every((column) => left.where[column] === form.where[column])));
    const all = (await this.left()).filter(
      ({ page, kind, part }) => page === form.page && kind === form.kind && part === form.part,
    );
    // several new ones may have been begun for the same
    const left = all.find(({ id }) => id === chosen?.id) ?? all.find(same);
    if (!left) return;
    const there = isThere(left);
    if (there) await discardForms(this.#db, [left]);
    else {
      take(left);
      this.#stored = undefined;
      await this.#db.query(takenOver(left));
    }
    const text = there ? 'UNFINISHED.there' : 'UNFINISHED.resumed';
    await this.#overlays.presentDone(this.#translate.instant(text));
  }

  /** Opens the page with the form; what leads there is in `onChosen`. */
  async goOn(left: LeftForm): Promise<void> {
    // what an earlier page handed over must not filter its list
    await this.#back.leaveFor(left.page, () => this.#navParams.ParamsReset());
    if (this.#router.url === `/${left.page}`) this.chosen.set(left);
  }

  /** At once what is open now: before a request that the app may not outlive, and after its answer. */
  async store(): Promise<void> {
    if (this.#saves) return;
    try {
      const forms = this.#back.unsaved();
      const entries = JSON.stringify(forms);
      if (entries === this.#stored) return;
      this.#stored = entries;
      for (const statement of storeForms(forms)) await this.#db.query(statement);
    } catch (error) {
      // the forms still hold it all
      this.#stored = undefined;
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
