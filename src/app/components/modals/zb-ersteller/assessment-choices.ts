import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import type { Variant } from '../../../services/evaluation/variants';

export const MODUL = 'zustandsbewertung';

/** What a new assessment asks: its choice of categories and of questions, as JSON texts. */
export interface Template {
  readonly id: number;
  readonly name: string;
  readonly data: string;
  readonly quest_first: string;
}

export const YES_NO: Variant = {
  id: 0,
  name: '',
  maxpoints: 1,
  stufen_noten: 0,
  stufen_value: '[]',
  stufen_maxpoints: 5,
};

export async function templates(db: Db): Promise<Template[]> {
  const found = qb
    .selectFrom('vrk_audittemplate')
    .select(['id', 'name', 'data', 'quest_first'])
    .where('modul', '=', MODUL)
    .orderBy('name');
  return (await db.query(found)).rows;
}
