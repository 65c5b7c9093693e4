import type { TranslateService } from '@ngx-translate/core';

import { type ElementKind, ELEMENTS } from '../elements/kinds';
import { escapeText } from '../tools/text';

/** As many as somebody reads in an alert. */
const NAMES = 10;

/** A record as users know it, such as "Raum Keller". */
export function recordName(translate: TranslateService, kind: ElementKind, row: object): string {
  const { label, name } = ELEMENTS[kind];
  return `${translate.instant(label)} ${(row as Record<string, unknown>)[name]}`;
}

/** For a text with markup. */
export function listed(names: Iterable<string>): string {
  const all = [...names];
  const some = all.slice(0, NAMES).join(', ');
  return escapeText(all.length > NAMES ? `${some} …` : some);
}
