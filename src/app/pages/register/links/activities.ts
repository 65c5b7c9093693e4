import { sql } from 'kysely';

import type { Aktdata } from '../../../components/modals/aktinfo/aktinfo.page';
import { offered, type OfferedActivity } from '../../../services/activities/offered';
import { type Times, times } from '../../../services/activities/times';
import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import type { Planned } from '../../akt/due';

/** An open activity at a record. */
export interface Activity extends Planned, Times {
  readonly id: number;
  readonly name: string;
  /** Belongs to a periodical activity or not. */
  readonly akttyp: 'akt' | 'rma';
  /** Only of those that the server offers. */
  readonly info?: Aktdata;
}

/** Those at a record come with their location. */
export interface ActivityAtRecord extends OfferedActivity {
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

export function remoteActivity(row: ActivityAtRecord): Activity {
  const beacon = Number(row.isbeacon) === 1 ? Number(row.sort_id) : 0;
  return { ...offered(row), akttyp: 'akt', beacon };
}
