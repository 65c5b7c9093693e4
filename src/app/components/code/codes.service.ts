import { inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { type CodeFormat, Scanner } from '../../platform/scanner';
import {
  checkbarcode,
  type CodeKind,
  type Marks,
  setCode,
  type WithCode,
} from '../../services/codes/stored-codes';
import { DbService } from '../../services/db/db.service';
import { getlocalDate } from '../../services/formats/dates';
import { escapeText } from '../../services/formats/text';
import { log } from '../../services/log';
import { ChangeMarks } from '../../services/places/register/change-marks.service';
import { OverlaysService } from '../../services/screen/overlays.service';
import { reasonOfDevice } from '../../services/screen/reason';
import { ToolsService } from '../../services/state/tools.service';
import { DialogService } from '../dialog/dialog.service';
import { ScanPage } from './scan.page';

/** The codes on labels: making, scanning and replacing them. Failures are told here. */
@Injectable({ providedIn: 'root' })
export class Codes {
  readonly #changes = inject(ChangeMarks);
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #overlays = inject(OverlaysService);
  readonly #scanner = inject(Scanner);
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);

  readonly #scanning = signal(false);
  /** True while a scanner is open, and until a record has its new code: buttons wait. */
  readonly scanning = this.#scanning.asReadonly();
  #lastSecond = 0;

  /** The user's id and the local time in seconds; a second within the same one takes the next. */
  newCode(): string {
    const now = Math.floor(Date.parse(getlocalDate()) / 1000);
    this.#lastSecond = Math.max(now, this.#lastSecond + 1);
    return `${this.#tools.userId()}${this.#lastSecond}`;
  }

  /** The text of a scanned code; nothing when the user cancelled or the scanner failed. */
  async scan(format?: CodeFormat): Promise<string | undefined> {
    if (this.#scanning()) return undefined;
    this.#scanning.set(true);
    try {
      if (!this.#scanner.available)
        return await this.#dialogs.openDialog(ScanPage, { format }, { fades: false });
      return await this.#scanner.scan(this.#text('GENERAL.GENERAL.qrcodescan'), format);
    } catch (error) {
      await this.#tellFailure(error);
      return undefined;
    } finally {
      this.#scanning.set(false);
    }
  }

  /**
   * Scans a label for a record and stores its code there; a record that isn't saved yet (id 0) gets
   * it by its form. Completes with the record's new code, or with nothing when it keeps its own.
   */
  async replace(
    kind: CodeKind,
    { id, barcode }: WithCode,
    { marks = true }: { marks?: Marks } = {},
  ): Promise<string | undefined> {
    const question = this.#text('GENERAL.GENERAL.replacecode');
    if (kind === 'raeume' && !(await this.#overlays.confirm(question))) return undefined;
    const scanned = await this.scan();
    if (!scanned) return undefined;
    this.#scanning.set(true);
    try {
      const code = await this.#allowed(kind, id, barcode, scanned);
      if (code && id)
        await this.#changes.mark(kind, id, marks, setCode(kind, { id, barcode: code }));
      return code;
    } catch (error) {
      await this.#tellFailure(error);
      return undefined;
    } finally {
      this.#scanning.set(false);
    }
  }

  /** Among installations, among components and among equipment a code is there once. */
  async #allowed(
    kind: CodeKind,
    id: number,
    barcode: string | null,
    scanned: string,
  ): Promise<string | undefined> {
    if (kind === 'raeume' || kind === 'energie') return scanned;
    const others = await checkbarcode(this.#db, kind, scanned, id);
    if (!others.length) return scanned;
    const ofEquipment = kind === 'equipment';
    if (ofEquipment || (others.length === 1 && scanned !== barcode)) {
      const e = escapeText(others[0].bezeichnung);
      const used = ofEquipment ? 'EQUIPMENT.message19' : 'ANLAGEN.message17';
      await this.#overlays.presentAlert(this.#text(used, { e }));
      return undefined;
    }
    // Nobody can tell any more whose label this is: the record gets a new one.
    await this.#overlays.presentAlert(this.#text('ANLAGEN.message22'));
    return this.newCode();
  }

  async #tellFailure(error: unknown): Promise<void> {
    log('Code', error);
    const reason = reasonOfDevice(this.#translate, error);
    await this.#overlays.presentAlert(reason, this.#text('GENERAL.ALERTS.error'));
  }

  #text(key: string, values?: object): string {
    return this.#translate.instant(key, values);
  }
}
