import type { Db } from '../../services/db/db.service';
import type { Row } from '../../services/db/schema';
import { among, qb } from '../../services/db/statements';
import { type Ratings, ratingsOf } from '../../services/evaluation/counts/ratings';
import { irrelevantChecks } from '../qs/general-part';

/** An activity of the device with its location, which may be missing. */
export type AktRow = Awaited<ReturnType<typeof activityRows>>[number];
/** One date of a periodical activity. */
export type TourRow = Row<'vrk_aktrm'>;

/** Service checks by their id, with how far their general evaluations are, and their ratings. */
export interface CheckParts extends Ratings {
  readonly general: ReadonlyMap<number, Pick<Row<'vrk_audits'>, 'cta' | 'total'>>;
  readonly irrelevant: ReadonlySet<number>;
}

export async function activityRows(db: Db) {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_aktivitaeten as A')
      // it may have been taken from the account since the download
      .leftJoin('vrk_standorte as S', 'S.sort_id', 'A.sort_id')
      .select(['A.akt_id', 'A.akt_name', 'A.akt_typ', 'A.akt_reftyp', 'A.akt_ref'])
      .select(['A.akt_startdatum', 'A.akt_enddatum', 'A.akt_status', 'A.akt_taetigkeitdata'])
      .select(['A.akt_abfolge', 'A.rma_id', 'A.sort_id', 'A.isbeacon', 'A.standort'])
      .select(['A.qcspecial', 'A.qctyp', 'A.ctaf', 'A.totf', 'A.totu'])
      .select(['S.objekt_name', 'S.sort_name'])
      .orderBy('A.akt_startdatum')
      .orderBy('A.akt_abfolge')
      .orderBy('A.akt_id'),
  );
  return rows;
}

export async function tourRows(db: Db): Promise<TourRow[]> {
  const all = qb.selectFrom('vrk_aktrm').selectAll().orderBy('rma_startdatum').orderBy('id');
  return (await db.query(all)).rows;
}

export async function checkParts(db: Db, ids: readonly number[]): Promise<CheckParts> {
  const checks = qb.selectFrom('vrk_audits').select(['id', 'cta', 'total']);
  const [{ rows }, ratings, irrelevant] = await Promise.all([
    db.query(checks.where('id', 'in', among(ids))),
    ratingsOf(db, ids),
    irrelevantChecks(db),
  ]);
  return { ...ratings, general: new Map(rows.map((row) => [row.id, row])), irrelevant };
}
