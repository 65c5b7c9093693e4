import { inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { type CodeFormat, Scanner } from '../../platform/scanner';
import {
  checkbarcode,
  type Coded,
  type CodeKind,
  type Marks,
  setCode,
  type WithCode,
} from '../../services/codes/stored-codes';
import { DbService } from '../../services/db/db.service';
import { getlocalDate } from '../../services/formats/dates';
import { escapeText } from '../../services/formats/text';
import { log } from '../../services/log';
import { codedOnServer } from '../../services/meters/server-meters.service';
import { ChangeMarks } from '../../services/places/register/change-marks.service';
import { OverlaysService } from '../../services/screen/overlays.service';
import { reasonOfDevice } from '../../services/screen/reason';
import { Server } from '../../services/server/call';
import { ToolsService } from '../../services/state/tools.service';
import { listed, ownName, placedName } from '../../services/transfer/upload/record-names';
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
  readonly #server = inject(Server);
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
      const code = await this.#allowed(kind, { id, barcode }, scanned);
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

  /**
   * Among installations, among components and among equipment a code is there once. Rooms and meters can
   * share one if the user wants that.
   */
  async #allowed(kind: CodeKind, record: WithCode, scanned: string): Promise<string | undefined> {
    const others = await this.#othersWith(kind, record, scanned);
    if (!others.length) return scanned;
    if (kind === 'raeume' || kind === 'energie') {
      const names = others.map((each) => placedName(this.#translate, kind, each, each.path));
      const agreed = await this.#overlays.confirm(
        this.#text('GENERAL.GENERAL.codetaken', { names: listed(names) }),
        this.#text('GENERAL.ALERTS.attention'),
        this.#text('GENERAL.BUTTONS.useanyway'),
      );
      return agreed ? scanned : undefined;
    }
    const ofEquipment = kind === 'equipment';
    if (ofEquipment || (others.length === 1 && scanned !== record.barcode)) {
      const e = escapeText(ofEquipment ? others[0].path : ownName(kind, others[0]));
      const used = ofEquipment ? 'EQUIPMENT.message19' : 'ANLAGEN.message17';
      await this.#overlays.presentAlert(this.#text(used, { e }));
      return undefined;
    }
    // Nobody can tell any more whose label this is: the record gets a new one.
    await this.#overlays.presentAlert(this.#text('ANLAGEN.message22'));
    return this.newCode();
  }

  /** Without the whole stock, most meters are on the server alone. */
  async #othersWith(
    kind: CodeKind,
    { id, barcode }: WithCode,
    code: string,
  ): Promise<readonly Coded[]> {
    const here = await checkbarcode(this.#db, kind, code, id);
    if (here.length || kind !== 'energie' || code === barcode) return here;
    this.#overlays.dowait();
    return codedOnServer(this.#db, this.#server, code).finally(() => this.#overlays.stopwait());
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
