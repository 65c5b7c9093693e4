import { sql } from 'kysely';

import type { Aktdata } from '../../../components/modals/aktinfo/aktinfo.page';
import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { converttoJSDate, converttoTextDate, getTime } from '../../../services/tools/dates';
import type { Planned } from '../../akt/due';

/** An open activity at a record. Its times are the digits of the wall clock, as they are stored. */
export interface Activity extends Planned {
  readonly id: number;
  readonly name: string;
  /** Belongs to a periodical activity or not. */
  readonly akttyp: 'akt' | 'rma';
  readonly date: string;
  readonly period: string;
  /** Only of those that the server offers. */
  readonly info?: Aktdata;
}

/** An activity as the server tells it. */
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
  readonly isbeacon: number | string;
  readonly sort_id: number | string;
}

/** Those on the device whose codes contain the record's. */
export async function localActivities(db: Db, code: string): Promise<Activity[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_aktivitaeten')
      .select(['akt_id', 'akt_name', 'akt_startdatum', 'akt_enddatum'])
      .select(['sort_id', 'rma_id', 'isbeacon'])
      .where('akt_status', '=', 1)
      .where('akt_reftyp', '=', 'tk')
      .where(sql<boolean>`instr(akt_eqbarcodes, ${code}) > 0`)
      .orderBy('akt_startdatum'),
  );
  return rows.map((row) => ({
    id: row.akt_id,
    name: row.akt_name ?? '',
    akttyp: row.rma_id > 0 ? 'rma' : 'akt',
    ...times(row.akt_startdatum, row.akt_enddatum),
    beacon: row.isbeacon ? row.sort_id : 0,
  }));
}

export function offered(row: OfferedActivity): Activity {
  const { besch: beschreibung, ih, prioname, typ2, tkdata: elemente } = row;
  return {
    id: Number(row.id),
    name: row.name,
    akttyp: 'akt',
    ...times(row.startdatum, row.enddatum, row.datum),
    beacon: Number(row.isbeacon) === 1 ? Number(row.sort_id) : 0,
    info: { beschreibung, ih, prioname, typ2, elemente },
  };
}

/** A date that was never set is stored as zeros. */
function times(start: string | null, end: string | null, day = start) {
  const [from, to, on] = [start, end, day].map(converttoJSDate);
  return {
    date: converttoTextDate(on),
    period: getTime(from, to).replaceAll(' ', ''),
    start: from,
  };
}
