import { sql } from 'kysely';

import { type Aktdata, offered, type OfferedActivity } from '../../../services/activities/offered';
import { type Times, times } from '../../../services/activities/times';
import { mergedOffers, offersOf, type OffersReply } from '../../../services/beacons/offers';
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
  /** Ids of the activities that a periodical one has. */
  readonly members?: readonly number[];
}

/** Those at a record come with their location. */
export interface ActivityAtRecord extends OfferedActivity {
  readonly isbeacon: number | string;
  readonly sort_id: number | string;
}

/** Those on the device, of these kinds, whose codes contain the record's. */
export async function activitiesWithCode(
  db: Db,
  code: string,
  kinds: readonly string[] = ['tk'],
): Promise<Activity[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_aktivitaeten')
      .select(['akt_id', 'akt_name', 'akt_startdatum', 'akt_enddatum'])
      .select(['sort_id', 'rma_id', 'isbeacon'])
      .where('akt_status', '=', 1)
      .where('akt_reftyp', 'in', kinds)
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

/**
 * Those with a piece of equipment can begin anywhere and at any time, and come with their tours. What
 * the device has is no offer.
 */
export async function equipmentActivities(db: Db, reply: OffersReply): Promise<Activity[]> {
  const { rows } = await db.query(qb.selectFrom('vrk_aktivitaeten').select('akt_id'));
  const here = new Set(rows.map(({ akt_id }) => akt_id));
  const { akt, rma } = mergedOffers([offersOf(0, reply)], here);
  return [
    ...akt.map((each) => ({ ...each, akttyp: 'akt' as const, beacon: 0 })),
    ...rma.map((each) => ({ ...each, akttyp: 'rma' as const, beacon: 0, members: each.detail })),
  ];
}
