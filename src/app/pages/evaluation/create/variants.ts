import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';

/** How a new check is rated. */
export interface Variant {
  readonly id: number;
  readonly name: string;
  readonly maxpoints: number;
  /** Above 0 for school grades, which no check is rated by but questionnaires and assessments. */
  readonly stufen_noten: number;
  readonly stufen_value: string;
  readonly stufen_maxpoints: number;
}

/** The points of what isn't rated by levels but by a number: of failures, or percent. */
export const NUMBERS = 500;

/** Without its levels a variant couldn't rate anything. */
const WITH_LEVELS = qb
  .selectFrom('vrk_variants as V')
  .innerJoin('vrk_variants_stufen as S', 'S.stufen_id', 'V.stufen_id')
  .select(['V.id', 'V.name', 'V.maxpoints', 'V.stufen_noten', 'S.stufen_value'])
  .select('S.stufen_maxpoints');

/** Those to choose from. */
export async function variants(db: Db): Promise<Variant[]> {
  const { rows } = await db.query(WITH_LEVELS.where('V.stufen_noten', '=', 0).orderBy('V.name'));
  return rows;
}

/** The same with grades, but without numbers. */
export async function levelVariants(db: Db): Promise<Variant[]> {
  const { rows } = await db.query(
    WITH_LEVELS.where('V.maxpoints', '!=', NUMBERS).orderBy('V.name'),
  );
  return rows;
}

export async function variantOf(db: Db, id: number): Promise<Variant | undefined> {
  return (await db.query(WITH_LEVELS.where('V.id', '=', id))).rows.at(0);
}

/** How many levels the points stand for; from 100 on they are percent. */
export function maxpointsOf({ stufen_maxpoints, stufen_noten }: Variant): number {
  return stufen_noten > 0 ? stufen_maxpoints : stufen_maxpoints / 5;
}
