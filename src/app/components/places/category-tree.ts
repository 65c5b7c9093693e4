import { sql } from 'kysely';

import type { Db } from '../../services/db/db.service';
import type { Row } from '../../services/db/schema';
import { qb } from '../../services/db/statements';
import type { Choice } from '../../services/lists/search';

export type Category = Row<'vrk_categories'>;

/** The categories below a root, level by level. */
export async function loadCategories(db: Db, root: number): Promise<Category[]> {
  const { rows } = await db.query(
    qb.selectFrom('vrk_categories').selectAll().orderBy('pos').orderBy('name'),
  );
  const below = new Map<number, Category[]>();
  for (const row of rows) {
    const siblings = below.get(row.ref);
    if (siblings) siblings.push(row);
    else below.set(row.ref, [row]);
  }
  const found = [...(below.get(root) ?? [])];
  for (const { id } of found) if (id > 0) found.push(...(below.get(id) ?? []));
  return found;
}

/** The code that a record of the category has: its own one, or what the category's name begins with. */
export function regisCode(category: Category | undefined, own: string | null): string {
  return own || (category?.name.slice(0, 3) ?? '');
}

/** The codes that begin like the category's name, indented by their level. */
export async function regisChoices(db: Db, category: Category): Promise<Choice[]> {
  const prefix = regisCode(category, '');
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_regis')
      .select(['regisfacid', 'bezeichnung', 'level'])
      .where(sql<boolean>`substr(regisfacid, 1, ${prefix.length}) = ${prefix} COLLATE NOCASE`)
      .orderBy('regisfacid'),
  );
  return rows.map(({ regisfacid, bezeichnung, level }) => ({
    id: regisfacid ?? '',
    name: '--'.repeat(Math.max(0, level - 3)) + (bezeichnung ?? ''),
  }));
}
