import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { OverlaysService } from '../../screen/overlays.service';
import { listed } from '../upload/record-names';

/** Asks about records before they go up. */
@Injectable({ providedIn: 'root' })
export class UploadQuestion {
  readonly #overlays = inject(OverlaysService);
  readonly #translate = inject(TranslateService);

  /**
   * Question and answers are keys of texts. The answer that changes nothing comes first, as everywhere.
   * Completes with nothing when the question was left.
   */
  async ask<Key extends string>(
    question: string,
    names: readonly string[],
    answers: readonly Key[],
  ): Promise<Key | undefined> {
    const text = (key: string, values?: object): string =>
      this.#translate.instant(`GENERAL.ALERTS.${key}`, values);
    const chosen = await this.#overlays.choose(
      text(`upload.${question}`, { names: listed(names) }),
      text('confirm'),
      answers.map((key) => text(`upload.${key}`)),
    );
    return answers[chosen ?? -1];
  }
}
