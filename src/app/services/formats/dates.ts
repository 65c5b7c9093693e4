import { NO_DATE, NO_DATETIME } from '../db/schema';

// Dates are texts with the digits of the local wall clock, also where a "Z" ends them: they are
// rewritten from text to text. A `Date` in between would move them by the device's time zone.

/** A form that was left empty hands this over. */
const EPOCH = '1970-01-01T00:00:00.000Z';

const DATE_TIME = /^(\d{1,4})[-/](\d{1,2})[-/](\d{1,2})(?:[ T](\d{1,2}):(\d{1,2})(?::(\d{1,2}))?)?/;

type Text = string | null | undefined;

/** Year, month, day, hours, minutes, seconds in full width; nothing for a text that is no date. */
function digits(text: Text): string[] | undefined {
  const found = DATE_TIME.exec(text ?? '');
  if (!found || Number(found[2]) === 0 || Number(found[3]) === 0) return undefined;
  return found.slice(1).map((part, i) => (part ?? '').padStart(i === 0 ? 4 : 2, '0'));
}

function iso([year, month, day, hours, minutes, seconds]: string[]): string {
  return `${year}-${month}-${day}T${hours}:${minutes}:${seconds}`;
}

function moment([year, month, day, hours, minutes, seconds]: string[]): Date {
  return new Date(+year, +month - 1, +day, +hours, +minutes, +seconds);
}

function wallClock(time: Date): string {
  return new Date(time.getTime() - time.getTimezoneOffset() * 60_000).toISOString();
}

/** The current local time as the text that forms hold. */
export function getlocalDate(): string {
  return wallClock(new Date());
}

/**
 * The time so many minutes, hours or days after a text; empty for no date. Minutes pass, hours and
 * days are counted on the clock and the calendar of the device.
 */
export function later(date: Text, count: number, unit: 'm' | 'h' | 'd'): string {
  const parts = digits(date);
  if (!parts) return '';
  const time = moment(parts);
  if (unit === 'm') time.setTime(time.getTime() + count * 60_000);
  else if (unit === 'h') time.setHours(time.getHours() + count);
  else time.setDate(time.getDate() + count);
  return wallClock(time);
}

/** Stored text to the text that forms and date pickers hold; empty for no date. */
export function converttoJSDate(d: Text): string {
  const parts = digits(d);
  return parts ? `${iso(parts)}.000Z` : '';
}

export function converttoSQLiteDate(date: Text): string {
  if (!date || date === EPOCH) return NO_DATE;
  return date.slice(0, 10).replace('T', ' ');
}

export function converttoSQLiteDatetime(date: Text): string {
  if (!date || date === EPOCH) return NO_DATETIME;
  return date.slice(0, 19).replace('T', ' ');
}

/** DD.MM.YYYY, with zeros for no date. */
export function converttoTextDate(d: Text): string {
  const found = DATE_TIME.exec(d ?? '');
  return found ? `${found[3]}.${found[2]}.${found[1]}` : '';
}

/** The calendar day alone, only for comparing two of them. */
export function getDateTeil(d: Text): Date {
  const [year, month, day] = digits(d) ?? [];
  return new Date(Date.UTC(+year, +month - 1, +day));
}

/** " 08:00 - 09:30" of two stored date-times; a missing one leaves its side open. */
export function getTime(date1: Text, date2: Text): string {
  const [from, to] = [date1, date2].map((date) => {
    const [, , , , hours, minutes] = DATE_TIME.exec(date ?? '') ?? [];
    return hours ? `${hours}:${minutes}` : '';
  });
  return from || to ? ` ${from} - ${to}` : '';
}
