import { converttoSQLiteDate, getDateTeil } from '../formats/dates';
import { listIn } from '../lists/sent-list';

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
  /** What was entered, where that is what was used: it stays whatever the meter showed before. */
  readonly used?: number;
  /** The date of the last reading that it was used since. */
  readonly since?: string;
  /** What the meter showed by the upload that has it, which may have arrived without an answer. */
  readonly sent?: number | string;
}

/** What was entered: what the meter shows or, with `readmodus` 1, what was used. */
export interface ReadingEntry {
  readonly readmodus: 0 | 1;
  readonly ablesungtext: number | string;
  readonly ablesungdatum: string;
  readonly bemerkung: string;
  /** The date of the last reading when it was typed, where others may have come since. */
  readonly since?: string;
}

/** Keys of why an entry isn't taken, and of the title of the alert that says so. */
interface Refusal {
  readonly refused: string;
  readonly header: 'attention' | 'error';
  /** The reading that shows more. */
  readonly highest?: Reading;
}

/** A meter's readings. Nothing when the text can't be read: that is no empty list. */
export function readingsIn(verbrauch: string | null): Reading[] | undefined {
  if (!verbrauch) return [];
  try {
    // "null" is none too
    return listIn(JSON.parse(verbrauch) ?? []);
  } catch {
    return undefined;
  }
}

/** Those of them that the server doesn't know. */
export const newReadings = (verbrauch: string | null): Reading[] | undefined =>
  readingsIn(verbrauch)?.filter(isNew);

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
  { readmodus, ablesungtext, ablesungdatum, bemerkung, since = lastDate(readings) }: ReadingEntry,
  faktor: string | null,
): Reading | Refusal {
  const before = highestStand(readings);
  const entered = storedNumber(ablesungtext);
  const late = readings.some((each) => day(each) >= getDateTeil(ablesungdatum));

  if (!readmodus && entered < before) {
    const highest = readings.find((each) => storedNumber(each.ev_zaehlerstand) === before);
    return { ...refusal('message12'), highest };
  }
  if (late) return readmodus ? refusal('message17', 'error') : refusal('message13');
  const factor = storedNumber(faktor);
  if (readmodus && !(factor > 0)) return refusal('nofactor');

  const reading = {
    id: highest(readings.map(({ id }) => Number(id))) + 1,
    ev_datum: ablesungdatum,
    ev_bemerkung: bemerkung,
    ev_zaehlerstand: entered,
    online_id: 0,
  };
  if (!readmodus) return counted(reading, readings, factor);
  const consumed = counted({ ...reading, used: entered, since }, readings, factor);
  // somebody else has read more meanwhile
  return standOf(consumed) < rounded(before, 2) ? refusal('readsince') : consumed;
}

export const lastDate = (readings: readonly Reading[]): string => latest(readings)?.ev_datum ?? '';

/**
 * The readings of a meter after some have come or gone: those that the server doesn't know count from
 * the highest one of an earlier day.
 */
export function recounted(readings: readonly Reading[], faktor: string | null): Reading[] {
  const now = [...readings];
  const fresh = [...readings.keys()].filter((i) => isNew(readings[i]));
  for (const i of fresh.sort((a, b) => +day(readings[a]) - +day(readings[b]))) {
    const earlier = now.filter((each) => day(each) < day(readings[i]));
    now[i] = counted(readings[i], earlier, storedNumber(faktor));
  }
  return now;
}

/** A reading from here that can't go up, and the other one that stands against it. */
export type Contradiction = readonly [own: Reading, other: Reading];

/**
 * The readings from here that would have been refused with the others in view: those of the server come
 * later, or any of them shows more.
 */
export function contradictions(readings: readonly Reading[]): Contradiction[] {
  return readings.filter(isNew).flatMap((own): Contradiction[] => {
    const others = readings.filter((each) => !isNew(each) || day(each) < day(own));
    const other = latest(
      others.filter((each) => day(each) >= day(own) || standOf(each) > standOf(own)),
    );
    return other ? [[own, other]] : [];
  });
}

/** The server's readings of a meter with those from here that it doesn't have. */
export function withNew(there: readonly Reading[], here: readonly Reading[]): Reading[] {
  const last = highest(there.map(({ id }) => Number(id)));
  const fresh = here.filter(
    (each) => isNew(each) && !there.some((one) => isSameReading(one, asSent(each))),
  );
  return [...there, ...fresh.map((reading, i) => ({ ...reading, id: last + i + 1 }))];
}

/** Before they go up: they are known again by it, whatever becomes of the factor meanwhile. */
export function leaving(readings: readonly Reading[]): Reading[] {
  return readings.map((each) => (isNew(each) ? { ...each, sent: each.ev_zaehlerstand } : each));
}

/** After the server has confirmed them: they are its own, as they went up. */
export function arrived(readings: readonly Reading[]): Reading[] {
  return readings.map((each) =>
    isNew(each) && each.sent !== undefined
      ? { ...withoutNotes(asSent(each)), online_id: each.id }
      : each,
  );
}

/** As they go to the server with their meter. */
export function sentReadings(verbrauch: string | null): string | null {
  const readings = readingsIn(verbrauch);
  return readings ? JSON.stringify(readings.map(withoutNotes)) : verbrauch;
}

/** One as it goes to the server by itself. */
export function postedReading(reading: Reading): Reading {
  const ev_datum = converttoSQLiteDate(reading.ev_datum);
  return { ...withoutNotes(reading), ev_datum, online_id: reading.id };
}

const isNew = ({ online_id }: Reading): boolean => !Number(online_id);

const withoutNotes = ({ used: _used, since: _since, sent: _sent, ...reading }: Reading): Reading =>
  reading;

const asSent = (reading: Reading): Reading => ({
  ...reading,
  ev_zaehlerstand: reading.sent ?? reading.ev_zaehlerstand,
});

const day = ({ ev_datum }: Reading) => getDateTeil(ev_datum);

const latest = (readings: readonly Reading[]): Reading | undefined =>
  [...readings].sort((a, b) => (+day(b) || 0) - (+day(a) || 0)).at(0);

/** As the server may have rounded it. */
const standOf = ({ ev_zaehlerstand }: Reading) => rounded(storedNumber(ev_zaehlerstand), 2);

const highest = (values: readonly number[]) =>
  Math.max(0, ...values.filter((value) => !Number.isNaN(value)));

const highestStand = (readings: readonly Reading[]) =>
  highest(readings.map((each) => storedNumber(each.ev_zaehlerstand)));

/** What was used since the `earlier` readings or, where that was entered, what the meter showed then. */
function counted(reading: Reading, earlier: readonly Reading[], factor: number): Reading {
  const { used, since } = reading;
  let { ev_zaehlerstand } = reading;
  if (used !== undefined && factor > 0) {
    // whoever has read the meter in between has counted a part of it
    const known = earlier.filter(
      (each) => since === undefined || !(day(each) > getDateTeil(since)),
    );
    // the same reading, typed later, must not be lower than a raw sum
    ev_zaehlerstand = rounded(highestStand(known) + rounded(used / factor, 2), 6);
  }
  const dif = rounded(storedNumber(ev_zaehlerstand) - highestStand(earlier), 2);
  return { ...reading, ev_zaehlerstand, dif };
}

const refusal = (text: string, header: Refusal['header'] = 'attention'): Refusal => ({
  refused: `ENERGIE.${text}`,
  header,
});

function rounded(value: number, decimals: number): number {
  const size = 10 ** decimals;
  return Math.round(value * size) / size;
}
