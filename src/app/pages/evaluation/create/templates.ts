import type { Db } from '../../../services/db/db.service';
import { among, qb } from '../../../services/db/statements';

/** What a new check asks: its choice of categories and of questions, as JSON texts. */
export interface Template {
  readonly id: number;
  readonly name: string;
  /** 1: each element of a quick check is asked the questions of its own category. */
  readonly special: number | null;
  readonly data: string;
  readonly quest_first: string;
}

type Modul = 'quickcheck' | 'servicecheck' | 'zustandsbewertung';

/** Those of a module by name. `enabled` lists the ids of those that may be used, if not all may. */
export async function templatesFor(db: Db, modul: Modul, enabled?: string): Promise<Template[]> {
  const templates = qb
    .selectFrom('vrk_audittemplate')
    .select(['id', 'name', 'special', 'data', 'quest_first'])
    .where('modul', '=', modul)
    .$if(enabled !== undefined, (query) =>
      query.where('id', 'in', among(enabled!.split(',').map(Number))),
    )
    .orderBy('name');
  return (await db.query(templates)).rows;
}

/** Those for quick checks that the user may use. */
export async function templatesOf(db: Db, userId: number): Promise<Template[]> {
  const user = qb.selectFrom('vrk_user').select('qctemplates').where('id', '=', userId);
  const enabled = (await db.query(user)).rows.at(0)?.qctemplates ?? '';
  return templatesFor(db, 'quickcheck', enabled);
}
