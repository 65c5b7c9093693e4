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
