import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { LanguageService } from '../language/language.service';
import { OverlaysService } from '../screen/overlays.service';
import { isUnclear, showNumber, type Unclear } from './numbers';
import { escapeText } from './text';

/** A field of a form, of whatever kind. */
interface Field {
  readonly name: string;
  value?: unknown;
}

@Injectable({ providedIn: 'root' })
export class NumbersService {
  readonly #language = inject(LanguageService);
  readonly #overlays = inject(OverlaysService);
  readonly #translate = inject(TranslateService);

  /**
   * Every form calls it before it stores anything. What isn't a number is named; where a number can
   * mean two things the user says which, and the field holds it then. With false, store nothing.
   */
  async settle(fields: readonly Field[]): Promise<boolean> {
    const unclear = fields.flatMap((field) =>
      isUnclear(field.value) ? { field, entry: field.value } : [],
    );
    const wrong = unclear.filter(({ entry }) => !entry.meanings.length);
    if (wrong.length) {
      const reasons = wrong.map(({ field, entry }) => this.#text(entry.kind, field, entry));
      const nosave = this.#translate.instant('GENERAL.ALERTS.nosave');
      await this.#overlays.presentAlert([`${nosave}:`, ...reasons].join('<br>'));
      return false;
    }
    for (const { field, entry } of unclear) {
      // last what the signs mean in the language of the screen
      const meanings = [...entry.meanings].reverse();
      const answer = await this.#overlays.choose(
        this.#text('which', field, entry),
        this.#translate.instant('GENERAL.ALERTS.confirm'),
        [
          this.#translate.instant('GENERAL.BUTTONS.cancel'),
          ...meanings.map((number) => showNumber(number, this.#language.selected())),
        ],
      );
      const number = meanings[(answer ?? 0) - 1];
      if (!number) return false;
      field.value = number;
    }
    return true;
  }

  #text(key: 'whole' | 'decimal' | 'which', { name }: Field, { typed }: Unclear): string {
    const given = { name: escapeText(name), typed: escapeText(typed) };
    return this.#translate.instant(`HELPERS.NUMBERS.${key}`, given);
  }
}
