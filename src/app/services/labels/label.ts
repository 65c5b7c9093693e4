import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { stringDivider } from '../formats/text';
import { ConfigurationService } from '../state/configuration.service';

export interface Label {
  code: string;
  name: string;
  /** What kind of thing carries the label, in words. */
  kind: string;
  copies?: number;
  /** Printed in place of the kind where the account's labels show them. */
  daten?: { lvpos: string; spez: string };
}

const LINE = 20;
const CUT = '###';

@Injectable({ providedIn: 'root' })
export class Labels {
  readonly #configuration = inject(ConfigurationService);
  readonly #db = inject(DbService);
  readonly #translate = inject(TranslateService);

  /** The text for the label printer, in the layout chosen on this device; false without one. */
  async getZPLCode(label: Label): Promise<string | false> {
    if (steers(label.code)) {
      throw new Error(this.#translate.instant('GENERAL.PRINTER.messages.codefail', label));
    }
    const layout = await this.layout();
    if (layout === undefined) return false;
    return fillLabel(layout, this.#configuration.getConfvalue('servername'), label);
  }

  /** That of the printer chosen on this device; nothing while there is none. */
  async layout(): Promise<string | undefined> {
    const { rows } = await this.#db.query(
      qb.selectFrom('vrk_druckerkonf').select('zplcode').where('aktiv', '=', 1).limit(1),
    );
    return rows.length ? (rows[0].zplcode ?? '') : undefined;
  }
}

export function fillLabel(layout: string, servername: string, label: Label): string {
  const { code, name, kind, copies = 1, daten } = label;
  const [line1, line2 = ''] = stringDivider(harmless(name), LINE, CUT).split(CUT);
  const values = [
    ['#1#', harmless(servername)],
    ['#2#', code],
    ['#4#', line1],
    ['#5#', line2],
    ['#6#', copies > 1 ? `^PQ${copies},1,5,Y` : ''],
    ['#3#', daten ? `LV Pos:${harmless(daten.lvpos)}` : `${harmless(kind)}:`],
    ...(daten ? [['#7#', `Inv.No. ${harmless(daten.spez)}`]] : []),
  ];
  return values.reduce((text, [place, value]) => text.replaceAll(place, () => value), layout);
}

/** The printer has the letters up to "ÿ". These have a plain form that Unicode doesn't tell. */
const PLAIN: Record<string, string> = {
  ı: 'i',
  ł: 'l',
  Ł: 'L',
  đ: 'd',
  Đ: 'D',
  œ: 'oe',
  Œ: 'OE',
  '„': '"',
  '“': '"',
  '”': '"',
  '‚': "'",
  '‘': "'",
  '’': "'",
  '€': 'EUR',
};
const MISSING = /[^\0-\xff]/gu;

/** "^" and "~" begin a printer command, and the text is sent in pieces that end at "__". */
function harmless(text: string): string {
  return text
    .normalize('NFC')
    .replace(
      MISSING,
      (sign) => PLAIN[sign] ?? sign.normalize('NFKD').replace(/[\p{M}\p{Cf}]/gu, ''),
    )
    .replace(MISSING, '-')
    .replace(/[\^~]/g, '-')
    .replace(/_{2,}/g, '_');
}

/** A code can't be changed as a name can: no scan would find it. A placeholder would change it. */
function steers(code: string): boolean {
  return /[\^~]|[^\0-\xff]|__|#[3-7]#/.test(code);
}

/** One byte for each character, as the printer wants it. */
export function stringToBytes(text: string): Uint8Array {
  return Uint8Array.from({ length: text.length }, (_, i) => text.charCodeAt(i));
}
