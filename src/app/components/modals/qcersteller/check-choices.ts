import type { Db } from '../../../services/db/db.service';
import { among, qb } from '../../../services/db/statements';

/** What a new check asks, and of which elements. */
export interface Template {
  readonly id: number;
  readonly name: string;
  /** 1: each element is asked the questions of its own category. */
  readonly special: number | null;
  /** Its choice of categories and of questions: JSON texts. */
  readonly data: string;
  readonly quest_first: string;
}

/** How a new check is rated. */
export interface Variant {
  readonly id: number;
  readonly name: string;
  readonly maxpoints: number;
  readonly stufen_value: string;
  readonly stufen_maxpoints: number;
}

/** The points of what isn't rated by levels: there failures are counted. */
export const FAILURES = 500;

/** The templates that the user may use. */
export async function templatesOf(db: Db, userId: number): Promise<Template[]> {
  const user = qb.selectFrom('vrk_user').select('qctemplates').where('id', '=', userId);
  const allowed = (await db.query(user)).rows.at(0)?.qctemplates ?? '';
  const templates = qb
    .selectFrom('vrk_audittemplate')
    .select(['id', 'name', 'special', 'data', 'quest_first'])
    .where('modul', '=', 'quickcheck')
    .where('id', 'in', among(allowed.split(',').map(Number)))
    .orderBy('name');
  return (await db.query(templates)).rows;
}

/** Without its levels a variant couldn't rate anything. */
export async function variants(db: Db): Promise<Variant[]> {
  const found = qb
    .selectFrom('vrk_variants as V')
    .innerJoin('vrk_variants_stufen as S', 'S.stufen_id', 'V.stufen_id')
    .select(['V.id', 'V.name', 'V.maxpoints', 'S.stufen_value', 'S.stufen_maxpoints'])
    .where('V.stufen_noten', '=', 0)
    .orderBy('V.name');
  return (await db.query(found)).rows;
}
