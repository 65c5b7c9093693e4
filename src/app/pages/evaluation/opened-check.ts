import { computed, effect, inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Back } from '../../services/back/back.service';
import { type Db, DbService } from '../../services/db/db.service';
import { openedOf } from '../../services/elements/opened';
import type { CheckRecord } from '../../services/evaluation/checks/checks';
import { shownPart, Walk } from '../../services/evaluation/walk/walk';
import { escapeText } from '../../services/formats/text';
import { drawn } from '../../services/screen/drawn';
import { OverlaysService } from '../../services/screen/overlays.service';
import { onViewEntered } from '../../services/screen/view-entered';
import { sentChecks } from '../../services/transfer/evaluations/sent-checks';

/** What every evaluation page knows of its check. */
export interface Evaluable {
  readonly name: string;
  /** Whether the activity that it belongs to is confirmed; nothing without one on the device. */
  readonly confirmed?: boolean;
}

/** What is a kind of evaluation's own when its page opens. */
export interface Opening<Check extends Evaluable> {
  readonly record: CheckRecord;
  /** Nothing when the check is gone. */
  read(db: Db, id: number): Promise<Check | undefined>;
  /** Has the walk show it. */
  show(check: Check): Promise<unknown>;
  /** Stores whether its activity is confirmed. */
  confirm(db: DbService, check: Check, confirmed: boolean): Promise<unknown>;
}

/**
 * The check that an evaluation page has open, and whether its menu is. The page provides it; its frame
 * shows it.
 */
@Injectable()
export class OpenedCheck<Check extends Evaluable = Evaluable> {
  readonly #db = inject(DbService);
  readonly #overlays = inject(OverlaysService);
  readonly #steps = inject(Back);
  readonly #translate = inject(TranslateService);

  readonly #check = signal<Check | undefined>(undefined);
  readonly #bestaetigt = signal<boolean | undefined>(undefined);
  readonly #menuDrawn = signal(false);
  readonly check = this.#check.asReadonly();
  readonly bestaetigt = this.#bestaetigt.asReadonly();
  /** The questions come first. */
  readonly menuDrawn = this.#menuDrawn.asReadonly();
  /** On a phone, where it lies over the questions. */
  readonly menuOpen = signal(false);

  #opening!: Opening<Check>;
  /** Another page of this kind may show another one meanwhile. */
  #id?: number;

  constructor() {
    // an upload in a list over this page may have given its elements other ids
    onViewEntered(() => this.check() && this.#load());
    // whoever has chosen, made or exchanged something wants to see its questions
    const walk = inject<Walk>(Walk);
    const place = computed(() => shownPart(walk.shown()));
    effect(() => this.menuOpen.set(!place() && !!this.check()));
  }

  async open(opening: Opening<Check>): Promise<void> {
    this.#opening = opening;
    this.#overlays.dowait();
    await this.#load().finally(() => this.#overlays.stopwait());
  }

  /** The switch moves when it is stored. */
  async bestaetigen(bestaetigt: boolean): Promise<void> {
    const store = () => this.#opening.confirm(this.#db, this.#check()!, bestaetigt);
    if (await this.#overlays.storing(store)) this.#bestaetigt.set(bestaetigt);
  }

  async #load(): Promise<void> {
    const text = (key: string): string => this.#translate.instant(key);
    const { record, read, show } = this.#opening;
    try {
      const id = (this.#id ??= await openedOf(this.#db, record));
      const check = await read(this.#db, id);
      if (!check) throw new Error(text('CHECK.gone'));
      // an activity or the browser's history can still lead here: no answer would go up any more
      if ((await sentChecks(this.#db, record)).has(id)) throw new Error(text('CHECK.LIST.sent'));
      await show(check);
      this.#check.set(check);
      this.#bestaetigt.set(check.confirmed);
      await drawn();
      this.#menuDrawn.set(true);
    } catch (error) {
      await this.#overlays.presentAlert(escapeText(error));
      await this.#steps.leavePage();
    }
  }
}
