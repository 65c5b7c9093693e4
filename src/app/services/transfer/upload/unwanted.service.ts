import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { OverlaysService } from '../../screen/overlays.service';
import { Prompts } from '../../screen/prompts.service';
import { Locks } from '../../server/locks';
import { type NamedRecord, nameOf } from './upload-results';

/** Something that the server doesn't take, with all that would be lost with it. */
export interface Unwanted extends Loss {
  /** It can be more than one record: an activity has its check. */
  readonly records: readonly NamedRecord[];
  /** Deletes just that, and its photos. */
  remove(): Promise<unknown>;
}

export interface Loss {
  readonly answers?: number;
  readonly photos?: number;
  readonly measures?: number;
  /** Those of a meter that the server never had. */
  readonly readings?: number;
  /** Faults and defects that were found in it. They stay, and go up from their own lists. */
  readonly found?: number;
}

const LOST = {
  answers: 'QS.answers',
  photos: 'REGISTER.photos',
  measures: 'MN.measures',
  readings: 'ENERGIE.newreadings',
} as const;

/**
 * Asks about records that the server's whole answer left out. Each stays unless the user ticks it: a
 * hasty tap on a button deletes nothing.
 */
@Injectable({ providedIn: 'root' })
export class UnwantedRecords {
  readonly #locks = inject(Locks);
  readonly #overlays = inject(OverlaysService);
  readonly #prompts = inject(Prompts);
  readonly #translate = inject(TranslateService);

  async ask(unwanted: readonly Unwanted[]): Promise<void> {
    if (!unwanted.length) return;
    const stays = unwanted.some(({ found }) => found);
    const chosen = await this.#prompts.tick(
      this.#text('GENERAL.ALERTS.attention'),
      [this.#text('unwanted'), stays && this.#text('foundstays')].filter(Boolean).join('<br><br>'),
      unwanted.map((each) => this.#label(each)),
      [this.#text('keepall'), this.#text('deleteticked')],
    );
    if (!chosen.length) return;
    await this.#overlays.storing(async () => {
      for (const i of chosen) await unwanted[i].remove();
    });
    void this.#locks.endLeft();
  }

  #label(each: Unwanted): string {
    const name = each.records.map((record) => nameOf(this.#translate, record)).join(', ');
    const lost = (Object.keys(LOST) as (keyof typeof LOST)[])
      .filter((kind) => each[kind])
      .map((kind) => `${this.#translate.instant(LOST[kind])}: ${each[kind]}`);
    return lost.length ? `${name} (${lost.join(', ')})` : name;
  }

  #text(key: string): string {
    return this.#translate.instant(key.includes('.') ? key : `GENERAL.ALERTS.upload.${key}`);
  }
}
