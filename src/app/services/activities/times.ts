import { converttoJSDate, converttoTextDate, getTime } from '../formats/dates';

/** When an activity takes place, all in the digits of the wall clock. */
export interface Times {
  readonly date: string;
  readonly period: string;
  readonly start: string;
}

/** A date that was never set is stored as zeros. */
export function times(start: string | null, end: string | null, day = start): Times {
  const [from, to, on] = [start, end, day].map(converttoJSDate);
  return {
    date: converttoTextDate(on),
    period: getTime(from, to).replaceAll(' ', ''),
    start: from,
  };
}
