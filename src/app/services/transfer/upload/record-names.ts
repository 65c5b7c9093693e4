import type { TranslateService } from '@ngx-translate/core';

import { SENT, type SentKind } from '../../elements/kinds';
import { nameAndPlace } from '../../elements/path';
import { escapeText } from '../../formats/text';
import { type Meter, meterName } from '../../meters/meters';

/** As many as somebody reads in an alert. */
const NAMES = 10;

/** A record as users know it, such as "Raum Keller". */
export function recordName(translate: TranslateService, kind: SentKind, row: object): string {
  return `${translate.instant(labelOf(kind, isFloor(kind, row)))} ${ownName(kind, row)}`;
}

/** "Raum U.01 (Rathaus › Altbau)": many buildings have one of that name. */
export function placedName(
  translate: TranslateService,
  kind: SentKind,
  row: object,
  path: string | null | undefined,
): string {
  const name = recordName(translate, kind, row);
  const [, place] = nameAndPlace(path ?? null, name);
  return place ? `${name} (${place})` : name;
}

export function ownName(kind: SentKind, row: object): unknown {
  if (kind === 'energie') return meterName(row as Meter);
  return (row as Record<string, unknown>)[SENT[kind].name];
}

/** Floors stand in the rooms' table, as those without a floor of their own. */
export function isFloor(kind: SentKind, row: object): boolean {
  return kind === 'raeume' && (row as Record<string, unknown>).geschoss === 0;
}

/** Key of what users call such a record. */
export function labelOf(kind: SentKind, floor = false): string {
  return floor ? 'GENERAL.FM.floor' : SENT[kind].label;
}

/** For a text with markup; of many the first ones, and how many more there are. */
export function listed(names: Iterable<string>): string {
  const all = [...names];
  const some = all.slice(0, NAMES).join(', ');
  return escapeText(all.length > NAMES ? `${some} … (+${all.length - NAMES})` : some);
}
