import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { md5 } from 'js-md5';

import { DbService } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { type NotedKind, withoutNotes } from '../../services/elements/notes';
import { log } from '../../services/log';
import { OverlaysService } from '../../services/screen/overlays.service';
import { ConfigurationService } from '../../services/state/configuration.service';
import { DialogService } from '../dialog/dialog.service';
import { askSignature } from './sppad.component';

/** Records that somebody signs for. */
export interface Signed {
  readonly kind: NotedKind;
  /** Those that are on the device and haven't gone up. */
  ids(): Promise<readonly number[]>;
  /** All that was entered in them. */
  contents(ids: readonly number[]): Promise<unknown>;
}

/**
 * Asks for the signature that goes up along with records. Whoever has signed may be gone when the upload
 * is tried again: the signature stays with its records, for as long as they are just as they were.
 */
@Injectable({ providedIn: 'root' })
export class UploadSignature {
  readonly #configuration = inject(ConfigurationService);
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #overlays = inject(OverlaysService);
  readonly #translate = inject(TranslateService);

  /**
   * PNG as a data URL, or empty when there is none; nothing when the upload is to wait. `duty` is the
   * configuration value that can make it obligatory.
   */
  async ask(duty: string, signed: Signed): Promise<string | undefined> {
    const given = await this.given(signed);
    if (given) return given;
    const signature = await this.#ask(Number(this.#configuration.getConfvalue(duty)) === 1);
    if (signature) await this.keep(signature, signed);
    return signature;
  }

  /** The one that was given for exactly these records; empty when there is none. */
  async given(signed: Signed): Promise<string> {
    const ids = await signed.ids();
    if (!ids.length) return '';
    const { rows } = await this.#db.query(
      qb
        .selectFrom('lokal_notes')
        .select('note')
        .where('kind', '=', signed.kind)
        .where('record_id', '=', Math.min(...ids))
        .where('note', 'like', 'signed %'),
    );
    const start = await startOf(signed, ids);
    return rows.find(({ note }) => note.startsWith(start))?.note.slice(start.length) ?? '';
  }

  /** Call it after the upload too: what stays is still signed, though it may have got other ids. */
  async keep(signature: string, signed: Signed): Promise<void> {
    if (!signature) return;
    try {
      const ids = await signed.ids();
      if (!ids.length) return;
      const note = `${await startOf(signed, ids)}${signature}` as const;
      const record = { kind: signed.kind, record_id: Math.min(...ids), note };
      await this.#db.querybatch([
        withoutNotes(signed.kind, ids).where('note', 'like', 'signed %'),
        qb.insertInto('lokal_notes').values(record),
      ]);
    } catch (error) {
      // the upload itself goes on with it
      log('UploadSignature', error);
    }
  }

  async #ask(must: boolean): Promise<string | undefined> {
    if (must) return askSignature(this.#dialogs, { unterschrieffverpflichten: true });
    const text = (key: string): string => this.#translate.instant(key);
    const answers = ['GENERAL.BUTTONS.no', 'GENERAL.BUTTONS.yes'].map(text);
    const question = text('ACTIVITIES.LIST.message3');
    const answer = await this.#overlays.choose(question, text('GENERAL.ALERTS.confirm'), answers);
    if (answer === undefined) return undefined;
    return answer === 1 ? askSignature(this.#dialogs, { sends: true }) : '';
  }
}

/** How the note begins while nothing has changed. */
async function startOf({ contents }: Signed, ids: readonly number[]) {
  return `signed ${md5(JSON.stringify([ids, await contents(ids)]))} ` as const;
}
