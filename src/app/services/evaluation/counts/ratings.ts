import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';

/** How much of a rating is done. */
export interface Rating {
  readonly ctaf: number;
  readonly totf: number;
  readonly totu: number;
  /** Its check has no general evaluation. */
  readonly hide: number;
}

/** By the id of their service check: ratings of installations and of rooms. */
export interface Ratings {
  readonly Tb: ReadonlyMap<number, Rating>;
  readonly Rb: ReadonlyMap<number, Rating>;
}

/** A service check has those parts whose rows are there. */
export async function ratingsOf(db: Db, checks: readonly number[]): Promise<Ratings> {
  const ratings = (table: 'vrk_anlagen_bewertungen' | 'vrk_raumbuch_bewertung') =>
    qb
      .selectFrom(`${table as 'vrk_raumbuch_bewertung'} as R`)
      .innerJoin('vrk_audits as Q', 'Q.id', 'R.audit_id')
      .select(['R.audit_id', 'R.ctaf', 'R.totf', 'R.totu', 'Q.hide'])
      .where('R.audit_id', 'in', among(checks));
  const states = await Promise.all([
    db.query(ratings('vrk_anlagen_bewertungen')),
    db.query(ratings('vrk_raumbuch_bewertung')),
  ]);
  const [Tb, Rb] = states.map(({ rows }) => new Map(rows.map((row) => [row.audit_id, row])));
  return { Tb, Rb };
}
