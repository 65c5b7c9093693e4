import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../services/db/db.service';
import { addNotes, noted, removeNotes } from '../../services/elements/notes';
import { escapeText } from '../../services/formats/text';
import { log } from '../../services/log';
import { OverlaysService } from '../../services/screen/overlays.service';
import { ServerError } from '../../services/server/call';
import { DownloadRoad } from '../../services/transfer/download/download-road.service';
import { KeyCalls } from './key-calls.service';
import type { KeyMove } from './key-move';
import { AUSGABE, type Key } from './keys';

/** `declined`: the server says that it can't be, as the form has it. */
type KeyOutcome = 'saved' | 'declined' | 'failed';

/** Gives keys out and takes them back. */
@Injectable({ providedIn: 'root' })
export class KeyDesk {
  readonly #calls = inject(KeyCalls);
  readonly #db = inject(DbService);
  readonly #downloads = inject(DownloadRoad);
  readonly #overlays = inject(OverlaysService);
  readonly #translate = inject(TranslateService);

  /** What went wrong is told here. */
  async save(key: Key, move: KeyMove): Promise<KeyOutcome> {
    const note = move.istausgabe === AUSGABE ? 'issuing' : 'returning';
    // without a clear answer the server may have done it, and would do it again
    const unclear = (await noted(this.#db, note, key.kind)).has(key.id);
    if (unclear && !(await this.#again(key))) return 'failed';
    this.#overlays.dowait();
    try {
      await this.#db.query(addNotes(note, key.kind, [key.id]));
      await this.#calls.save(key, move);
      await this.#db.query(removeNotes(note, key.kind, [key.id]));
      return 'saved';
    } catch (error) {
      log('Schlüssel', error);
      const told = [escapeText(error)];
      if (saysNo(error)) {
        if (!unclear) await this.#db.query(removeNotes(note, key.kind, [key.id]));
      } else {
        const maybe = move.istausgabe === AUSGABE ? 'maybeissued' : 'maybereturned';
        told.push(this.#text(maybe, { name: escapeText(key.bezeichnung) }));
      }
      await this.#overlays.presentAlert(told.join('<br><br>'));
      return error instanceof ServerError && error.kind === 'declined' ? 'declined' : 'failed';
    } finally {
      this.#overlays.stopwait();
    }
  }

  /** Only the user can tell whether it is among what the server knows. */
  async #again(key: Key): Promise<boolean> {
    const now = await this.#downloads.ask(() => this.#calls.getRueckgabeQuelle(key));
    if (!now) return false;
    const where = now.map(({ name }) => escapeText(name)).join('<br>') || '–';
    const yes = this.#translate.instant('GENERAL.ALERTS.upload.again');
    return this.#overlays.confirm(this.#text('again', { where }), undefined, yes);
  }

  #text(key: string, values: object): string {
    return this.#translate.instant(`SCHLUESSEL.${key}`, values);
  }
}

/** Then it has surely not been done. */
function saysNo(error: unknown): boolean {
  return error instanceof ServerError && ['refused', 'declined'].includes(error.kind);
}
