import { converttoSQLiteDate, getDateTeil } from '../tools/dates';

/** One reading of a meter. The server's have more entries than these, and numbers as texts. */
export interface Reading {
  readonly id: number | string;
  readonly ev_datum: string;
  readonly ev_bemerkung?: string | null;
  /** What the meter showed. */
  readonly ev_zaehlerstand: number | string;
  /** 0 while the server doesn't know it. */
  readonly online_id: number | string;
  /** What was used since the highest reading before. */
  readonly dif?: number | string;
}

/** What was entered: what the meter shows or, with `readmodus` 1, what was used. */
export interface Entry {
  readonly readmodus: 0 | 1;
  readonly ablesungtext: number | string;
  readonly ablesungdatum: string;
  readonly bemerkung: string;
}

/** Keys of why an entry isn't taken, and of the title of the alert that says so. */
export interface Refusal {
  readonly refused: string;
  readonly header: 'attention' | 'error';
}

/** A meter's readings. Nothing when the text can't be read: that is no empty list. */
export function readingsIn(verbrauch: string | null): Reading[] | undefined {
  if (!verbrauch) return [];
  try {
    const readings: unknown = JSON.parse(verbrauch);
    return Array.isArray(readings) ? (readings as Reading[]) : undefined;
  } catch {
    return undefined;
  }
}

/** Stored numbers have a point or a comma for the decimals, and never thousands. */
export function storedNumber(value: number | string | null | undefined): number {
  return Number.parseFloat(String(value ?? '').replace(',', '.'));
}

/** The same day, stand and remark: the server, which may round it, has this reading already. */
export function isSameReading(one: Reading, other: Reading): boolean {
  const [first, second] = [one, other].map(({ ev_datum, ev_zaehlerstand, ev_bemerkung }) =>
    JSON.stringify([
      getDateTeil(ev_datum),
      rounded(storedNumber(ev_zaehlerstand), 2),
      ev_bemerkung || '',
    ]),
  );
  return first === second;
}

/** The reading that an entry becomes, unless it contradicts the others. */
export function newReading(
  readings: readonly Reading[],
  { readmodus, ablesungtext, ablesungdatum, bemerkung }: Entry,
  faktor: string | null,
): Reading | Refusal {
  const highest = (values: readonly number[]) =>
    Math.max(0, ...values.filter((value) => !Number.isNaN(value)));
  const before = highest(readings.map((each) => storedNumber(each.ev_zaehlerstand)));
  const entered = storedNumber(ablesungtext);
  const day = getDateTeil(ablesungdatum);
  const late = readings.some(({ ev_datum }) => getDateTeil(ev_datum) >= day);

  if (!readmodus && entered < before) return refusal('message12');
  if (late) return readmodus ? refusal('message17', 'error') : refusal('message13');
  const factor = storedNumber(faktor);
  if (readmodus && !(factor > 0)) return refusal('nofactor');

  const dif = rounded(readmodus ? entered / factor : entered - before, 2);
  return {
    id: highest(readings.map(({ id }) => Number(id))) + 1,
    ev_datum: ablesungdatum,
    ev_bemerkung: bemerkung,
    // the same reading, typed later, must not be lower than a raw sum
    ev_zaehlerstand: readmodus ? rounded(before + dif, 6) : entered,
    online_id: 0,
    dif,
  };
}

/** The same as it goes to the server by itself. */
export function postedReading(reading: Reading): Reading {
  const ev_datum = converttoSQLiteDate(reading.ev_datum);
  return { ...reading, ev_datum, online_id: reading.id };
}

const refusal = (text: string, header: Refusal['header'] = 'attention'): Refusal => ({
  refused: `ENERGIE.${text}`,
  header,
});

function rounded(value: number, decimals: number): number {
  const size = 10 ** decimals;
  return Math.round(value * size) / size;
}
