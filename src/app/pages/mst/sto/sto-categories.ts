import type { Db } from '../../../services/db/db.service';
import type { Row } from '../../../services/db/schema';
import { among, qb } from '../../../services/db/statements';
import type { Fault } from './sto-data';

type Category = Pick<Row<'vrk_categories'>, 'id' | 'name' | 'ref' | 'level'>;
type Held = Pick<Fault, 'kat' | 'katmain'>;

/**
 * The categories that the account offers, as a list of ids, and those that the fault has: its form
 * shows them also when they are no longer offered.
 */
export async function loadKategorien(
  db: Db,
  offered: string,
  { kat, katmain }: Held,
): Promise<Category[]> {
  const ids = [...offered.split(',').map(Number), kat, katmain];
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_categories')
      .select(['id', 'name', 'ref', 'level'])
      .where('id', 'in', among(ids))
      .orderBy('pos')
      .orderBy('name'),
  );
  return rows;
}

export function mainCategories(kategorien: readonly Category[]): Category[] {
  return kategorien.filter(({ level }) => level === 2);
}

/** Those of the main category, and the one that the fault has. */
export function subCategories(kategorien: readonly Category[], { kat, katmain }: Held): Category[] {
  return kategorien.filter(({ id, ref }) => id === kat || (!!katmain && ref === katmain));
}

/** The subcategory stays only where the new main category offers no other. */
export function withMain(kategorien: readonly Category[], { kat }: Held, katmain: number): Held {
  const others = subCategories(kategorien, { kat: 0, katmain });
  const stays = !others.length || others.some(({ id }) => id === kat);
  return { katmain, kat: stays ? kat : 0 };
}
