import { type Times, times } from '../activities/times';
import type { Db } from '../db/db.service';
import { qb } from '../db/statements';

/** An activity on the device. */
export interface LocalActivity extends Times {
  /** Its location. */
  readonly ref: number;
  readonly id: number;
  readonly name: string;
  readonly typ: string | null;
  /** There is something left to do. */
  readonly open: boolean;
}

export async function localActivities(db: Db): Promise<LocalActivity[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_aktivitaeten')
      .select(['akt_id', 'akt_name', 'akt_reftyp', 'akt_status', 'sort_id'])
      .select(['akt_startdatum', 'akt_enddatum'])
      .orderBy('akt_startdatum'),
  );
  return rows.map((row) => ({
    ref: row.sort_id,
    id: row.akt_id,
    name: row.akt_name ?? '',
    typ: row.akt_reftyp,
    open: row.akt_status === 1,
    ...times(row.akt_startdatum, row.akt_enddatum),
  }));
}
