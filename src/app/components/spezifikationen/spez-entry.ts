import type { Row } from '../../services/db/schema';
import {
  converttoJSDate,
  converttoSQLiteDate,
  converttoSQLiteDatetime,
} from '../../services/formats/dates';
import { isUnclear, type Unclear } from '../../services/formats/numbers';
import { decimalText } from '../../services/formats/text';

/** What the field editor shows and edits in place. */
export interface SpezField {
  readonly id: number;
  readonly name: string;
  /** Kind of input. */
  readonly typ: string;
  /** Choices, separated by ";". */
  readonly auswahl?: string | null;
  /** Dates are ISO texts, a switch is true or false, a number is as it is stored. */
  value?: string | number | boolean | null | Unclear;
}

/** A user-defined field of an element. */
export interface SpezEntry extends SpezField {
  readonly gruppe: string;
}

/** Stands for the group of the fields without one. */
export const NO_GROUP = '-';

/** "12,50 EUR", as the server stores amounts. */
const AMOUNT = /^([+-]?\d[\d.]*(?:,\d+)?) (\S+)$/;

export function entryOf(
  { id, name, typ, auswahl, gruppe }: Row<'vrk_spezifikationen'>,
  stored: string | null | undefined,
): SpezEntry {
  const entry: SpezEntry = { id, name, typ, auswahl, gruppe: gruppe || NO_GROUP, value: stored };
  switch (typ) {
    case 'date':
    case 'datetime':
      return { ...entry, value: stored && converttoJSDate(stored) };
    case 'checkbox':
      return { ...entry, value: stored === '1' || (stored === '0' ? false : undefined) };
    case 'currency': {
      const [, amount, unit] = AMOUNT.exec(stored ?? '') ?? [];
      return unit ? { ...entry, name: `${name} (${unit})`, value: decimalText(amount) } : entry;
    }
    default:
      return entry;
  }
}

/** The text to store; none for a field that never had a value. */
export function storedText({ name, typ, value }: SpezField): string | undefined {
  if (isUnclear(value)) throw new Error(`${name}: ${value.typed}`);
  if (value === undefined || value === null) return undefined;
  if (typ === 'date') return converttoSQLiteDate(String(value));
  if (typ === 'datetime') return converttoSQLiteDatetime(String(value));
  if (typ === 'checkbox') return value ? '1' : '0';
  return String(value);
}
