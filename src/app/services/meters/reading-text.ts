import type { TranslateService } from '@ngx-translate/core';

import { converttoJSDate, converttoTextDate } from '../formats/dates';
import { type Reading, storedNumber } from './readings';

/** Whatever the app's language is. */
const GERMAN = new Intl.NumberFormat('de-DE', {
  minimumFractionDigits: 2,
  maximumFractionDigits: 2,
});

/** What the meter showed. What is no number stays as it came. */
export function standText({ ev_zaehlerstand }: Reading): string {
  const number = storedNumber(ev_zaehlerstand);
  return Number.isNaN(number) ? `${ev_zaehlerstand}` : GERMAN.format(number);
}

/** "1.482,00 am 05.01.2027", or without a date "1.482,00" */
export function readingText(translate: TranslateService, reading: Reading): string {
  const stand = standText(reading);
  const date = converttoJSDate(reading.ev_datum) && converttoTextDate(reading.ev_datum);
  return date ? translate.instant('ENERGIE.standon', { stand, date }) : stand;
}
