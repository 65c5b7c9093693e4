/*
 * Puts a question, a waiting state and an alert around copyRecord. It prepares the new code and
 * the translated suffix, and passes callbacks that copyRecord runs inside its transaction, so
 * entered field values are stored with the copy or not at all. An error while copying is logged
 * and shown here, and the caller just gets 0.
 */
import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Codes } from '../../../components/code/codes.service';
import { saveSpez } from '../../../components/spezifikationen/spez-data';
import type { SpezEntry } from '../../../components/spezifikationen/spez-entry';
import { DbService } from '../../../services/db/db.service';
import { escapeText } from '../../../services/formats/text';
import { log } from '../../../services/log';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ConfigurationService } from '../../../services/state/configuration.service';
import type { RecordKind } from '../../record/record-kind';
import { copyRecord } from './copy-record';

const QUESTIONS = {
  raeume: 'RAEUME.copyroom',
  anlagen: 'ANLAGEN.message14',
  teile: 'ANLAGEN.message15',
};

/** What to copy. */
export interface CopySource {
  readonly id: number;
  readonly name: string;
  /** What stands in its form and isn't stored. */
  readonly entered?: {
    readonly record: Readonly<Record<string, unknown>>;
    readonly spez: readonly SpezEntry[];
  };
}

/** Copies records of data collection and tells what goes wrong. */
@Injectable({ providedIn: 'root' })
export class Copies {
  readonly #codes = inject(Codes);
  readonly #configuration = inject(ConfigurationService);
  readonly #db = inject(DbService);
  readonly #overlays = inject(OverlaysService);
  readonly #translate = inject(TranslateService);

  /** Asks first. Completes with the copy's id, or with 0 when there is none. */
  async copy(
    { element, codeHolds = {} }: RecordKind,
    { id, name, entered }: CopySource,
  ): Promise<number> {
    const given = escapeText(name);
    const question = this.#text(QUESTIONS[element], { a: given, b: given });
    if (!(await this.#overlays.confirm(question))) return 0;
    // where codes follow a rule, only a label can bring one
    const made = codeHolds[this.#configuration.getConfvalue('sco')] ? '' : this.#codes.newCode();
    this.#overlays.dowait();
    try {
      const copy = await copyRecord(this.#db, element, id, {
        entered: entered?.record,
        // Has to write through tx: through the service it would stand outside the transaction and
        // outlive a failure. The stored values have been copied by the time it runs, so the
        // entered ones come on top.
        saveFields: async (target, tx) =>
          entered && saveSpez(tx, element, entered.spez, target, target),
        suffix: this.#text('GENERAL.GENERAL.copy'),
        // One new code serves the whole copy: if made is 'X', the installation gets 'X' and its
        // components '0X' and '1X'. Comparing with undefined matters because the first component
        // is 0. An empty code stays empty for the components too.
        code: (component) => (made && component !== undefined ? `${component}${made}` : made),
      });
      // A record that is gone gives 0 without an error. Throwing here sends it the same way as
      // other failures, through the log and the alert.
      if (!copy) throw new Error(this.#text('REGISTER.norecord'));
      return copy;
    } catch (error) {
      log('Kopie', error);
      const reason = escapeText(error instanceof Error ? error.message : error);
      await this.#overlays.presentAlert(`${this.#text('GENERAL.ALERTS.nosave')}: ${reason}`);
      return 0;
    } finally {
      this.#overlays.stopwait();
    }
  }

  #text(key: string, values?: object): string {
    return this.#translate.instant(key, values);
  }
}
