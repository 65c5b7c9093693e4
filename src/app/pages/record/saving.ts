import { inject, signal } from '@angular/core';

import { Codes } from '../../components/code/codes.service';
import { NumbersService } from '../../services/formats/numbers.service';
import { OverlaysService } from '../../services/screen/overlays.service';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';
import { Unfinished } from '../../services/unfinished/unfinished.service';
import type { SavedMessageComponent } from './saved-message.component';

/** What a form has to save. */
interface Entered {
  /** The record's own fields with numbers. They hold the one that was meant once it is stored. */
  readonly numbers: Parameters<NumbersService['settle']>[0];
  /** Key of what the bar says then. */
  readonly says?: string;
}

/** What somebody has changed since it was like `before`. */
export function changes<R extends object>(before: R, now: R): Partial<R> {
  const changed = Object.entries(now).filter(([name, value]) => value !== before[name as keyof R]);
  return Object.fromEntries(changed) as Partial<R>;
}

/** The record as it is `stored`, with what somebody has typed since he saved what was `entered`. */
export function withLater<R extends object>(stored: R, entered: R, now: R): R {
  return { ...stored, ...changes(entered, now) };
}

/** How every form saves. */
export class Saving {
  readonly #codes = inject(Codes);
  readonly #numbers = inject(NumbersService);
  readonly #overlays = inject(OverlaysService);
  readonly #road = inject(UploadRoad);
  readonly #unfinished = inject(Unfinished);
  readonly #message: () => SavedMessageComponent | undefined;

  readonly running = signal(false);

  constructor(message: () => SavedMessageComponent | undefined) {
    this.#message = message;
  }

  /** True once it is stored. */
  save({ store, ...entered }: Entered & { store(): Promise<unknown> }): Promise<boolean> {
    return this.run(entered, () => this.#overlays.storing(store));
  }

  /**
   * The same for `work` that tells by itself why it failed. The second of two quick taps comes before the
   * button is disabled, and would store it twice.
   */
  async run({ numbers, says }: Entered, work: () => Promise<boolean>): Promise<boolean> {
    // a form that doesn't know the new code yet would put the old one back
    if (this.running() || this.#road.busy() || this.#codes.scanning()) return false;
    this.running.set(true);
    try {
      this.#message()?.clear();
      if (!(await this.#numbers.settle(numbers))) return false;
      if (!(await this.#unfinished.whileSaving(work))) return false;
      if (says) this.#message()?.show(says);
      return true;
    } finally {
      this.running.set(false);
    }
  }
}
