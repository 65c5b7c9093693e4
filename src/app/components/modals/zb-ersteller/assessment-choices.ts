import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import type { Choice } from '../../helpers/picker/choice-field.component';

export const MODUL = 'zustandsbewertung';

/** What a new assessment asks: its choice of categories and of questions, as JSON texts. */
export interface Template {
  readonly id: number;
  readonly name: string;
  readonly data: string;
  readonly quest_first: string;
}

/** How a new assessment is rated. */
export interface Variant {
  readonly id: number;
  readonly name: string;
  readonly maxpoints: number;
  /** 1: its levels are grades. */
  readonly stufen_noten: number | null;
  readonly stufen_value: string;
  readonly stufen_maxpoints: number;
}

export const YES_NO: Variant = {
  id: 0,
  name: '',
  maxpoints: 1,
  stufen_noten: 0,
  stufen_value: '[]',
  stufen_maxpoints: 5,
};

/** The points of what isn't rated by levels. */
const FAILURES = 500;

/** `status` of users who can be responsible. */
const ACTIVE = [1, 2, 4];

export async function templates(db: Db): Promise<Template[]> {
  const found = qb
    .selectFrom('vrk_audittemplate')
    .select(['id', 'name', 'data', 'quest_first'])
    .where('modul', '=', MODUL)
    .orderBy('name');
  return (await db.query(found)).rows;
}

/** Without its levels a variant couldn't rate anything. */
export async function variants(db: Db): Promise<Variant[]> {
  const found = qb
    .selectFrom('vrk_variants as V')
    .innerJoin('vrk_variants_stufen as S', 'S.stufen_id', 'V.stufen_id')
    .select(['V.id', 'V.name', 'V.maxpoints'])
    .select(['S.stufen_noten', 'S.stufen_value', 'S.stufen_maxpoints'])
    .where('V.maxpoints', '!=', FAILURES)
    .orderBy('V.name');
  return [YES_NO, ...(await db.query(found)).rows];
}

export async function admins(db: Db): Promise<Choice[]> {
  const users = qb
    .selectFrom('vrk_user')
    .select(['id', 'name', 'vorname'])
    .where('status', 'in', ACTIVE)
    .orderBy('name')
    .orderBy('vorname');
  const { rows } = await db.query(users);
  return rows.map(({ id, name, vorname }) => ({
    id,
    name: [name, vorname].filter(Boolean).join(', '),
  }));
}
