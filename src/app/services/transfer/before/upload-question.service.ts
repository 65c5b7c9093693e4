import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { OverlaysService } from '../../screen/overlays.service';
import { listed } from '../upload/record-names';

/** Asks about records before they go up. */
@Injectable({ providedIn: 'root' })
export class UploadQuestion {
  readonly #overlays = inject(OverlaysService);
  readonly #translate = inject(TranslateService);

  /** The text of a question about the records with these names. */
  about(question: string, names: readonly string[]): string {
    return this.text(question, { names: listed(names) });
  }

  /**
   * Answers are keys of texts. The one that changes nothing comes first, as everywhere. Completes with
   * nothing when the question was left.
   */
  async ask<Key extends string>(text: string, answers: readonly Key[]): Promise<Key | undefined> {
    const header = this.#translate.instant('GENERAL.ALERTS.confirm');
    const buttons = answers.map((key) => this.text(key));
    return answers[(await this.#overlays.choose(text, header, buttons)) ?? -1];
  }

  text(key: string, values?: object): string {
    return this.#translate.instant(`GENERAL.ALERTS.upload.${key}`, values);
  }
}
