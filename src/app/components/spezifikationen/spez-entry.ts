import type { Row } from '../../services/db/schema';
import {
  converttoJSDate,
  converttoSQLiteDate,
  converttoSQLiteDatetime,
} from '../../services/formats/dates';
import { decimalText } from '../../services/formats/text';

/** What the field editor shows and edits in place. */
export interface SpezField {
  readonly id: number;
  readonly name: string;
  /** Kind of input. */
  readonly typ: string;
  /** Choices, separated by ";". */
  readonly auswahl?: string | null;
  /** Dates are ISO texts, a switch is true or false, all else is what was typed or chosen. */
  value?: string | number | boolean | null;
}

/** A user-defined field of an element. */
export interface SpezEntry extends SpezField {
  readonly gruppe: string;
}

/** Stands for the group of the fields without one. */
export const NO_GROUP = '-';

/** "12,50 EUR", as the server stores amounts. People type "3 Stück" too, which stays as it is. */
const AMOUNT = /^([+-]?\d[\d.]*(?:,\d+)?) (\p{Lu}{3}|\p{Sc})$/u;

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
export function storedText({ typ, value }: SpezField): string | undefined {
  if (value === undefined || value === null) return undefined;
  if (typ === 'date') return converttoSQLiteDate(String(value));
  if (typ === 'datetime') return converttoSQLiteDatetime(String(value));
  if (typ === 'checkbox') return value ? '1' : '0';
  return String(value);
}
