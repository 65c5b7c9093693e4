import { type Times, times } from './times';

/** What the server tells of an activity; fields that it leaves out are not shown. */
export interface Aktdata {
  readonly beschreibung?: string | null;
  readonly ih?: number | string | null;
  readonly prioname?: string | null;
  readonly typ2?: string | null;
  /** With markup. */
  readonly elemente?: string | null;
}

/** A one-time activity as the server tells it, whichever call asks. */
export interface OfferedActivity {
  readonly id: number | string;
  readonly name: string;
  readonly besch: string;
  readonly datum: string;
  readonly startdatum: string;
  readonly enddatum: string;
  readonly typ2: string;
  readonly ih: number | string;
  readonly prioname: string;
  /** The elements, with markup. */
  readonly tkdata: string;
}

/** What a list shows of an activity that the server has. */
export interface Offer extends Times {
  readonly id: number;
  readonly name: string;
  readonly info: Aktdata;
}

export function offered(row: OfferedActivity): Offer {
  const { besch: beschreibung, ih, prioname, typ2, tkdata: elemente } = row;
  return {
    id: Number(row.id),
    name: row.name,
    ...times(row.startdatum, row.enddatum, row.datum),
    info: { beschreibung, ih, prioname, typ2, elemente },
  };
}
