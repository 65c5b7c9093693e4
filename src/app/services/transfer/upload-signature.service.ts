import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DialogService } from '../../components/dialog/dialog.service';
import { askSignature } from '../../components/helpers/unterschrift/sppad.component';
import { ConfigurationService } from '../tools/configuration.service';
import { OverlaysService } from '../tools/overlays.service';

/** Asks for the signature that goes up along with records. */
@Injectable({ providedIn: 'root' })
export class UploadSignature {
  readonly #configuration = inject(ConfigurationService);
  readonly #dialogs = inject(DialogService);
  readonly #overlays = inject(OverlaysService);
  readonly #translate = inject(TranslateService);

  /**
   * PNG as a data URL, or empty when there is none; nothing when the upload is to wait. `duty` is the
   * configuration value that can make it obligatory.
   */
  async ask(duty: string): Promise<string | undefined> {
    const must = Number(this.#configuration.getConfvalue(duty)) === 1;
    if (must) return askSignature(this.#dialogs, true);
    const text = (key: string): string => this.#translate.instant(key);
    const answers = ['GENERAL.BUTTONS.yes', 'GENERAL.BUTTONS.no'].map(text);
    const question = text('ACTIVITIES.LIST.message3');
    const answer = await this.#overlays.choose(question, text('GENERAL.ALERTS.confirm'), answers);
    if (answer === undefined) return undefined;
    return answer === 0 ? askSignature(this.#dialogs) : '';
  }
}
