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
  const ids = [...idsOf(offered), kat, katmain];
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

/** Those of the main category, which stands for itself where it has none, and the one that the fault has. */
export function subCategories(kategorien: readonly Category[], { kat, katmain }: Held): Category[] {
  const alone = isAlone(kategorien, katmain);
  return kategorien.filter(
    ({ id, ref }) => id === kat || (alone ? id === katmain : !!katmain && ref === katmain),
  );
}

/** The subcategory stays only where the new main category has it, or where there is none. */
export function withMain(kategorien: readonly Category[], { kat }: Held, katmain: number): Held {
  const isMain = mainCategories(kategorien).some(({ id }) => id === kat);
  if (!katmain) return { katmain, kat: isMain ? 0 : kat };
  if (isAlone(kategorien, katmain)) return { katmain, kat: katmain };
  const subs = subCategories(kategorien, { kat: 0, katmain });
  return { katmain, kat: subs.some(({ id }) => id === kat) ? kat : 0 };
}

/** A category of the second level is its own main category, whatever the server has above it. */
export function withOwnMain(kategorien: readonly Category[], { kat, katmain }: Held): Held {
  return { kat, katmain: mainCategories(kategorien).some(({ id }) => id === kat) ? kat : katmain };
}

/** What a new fault begins with: no default that was deleted, if others are `offered`. */
export function begunWith(kategorien: readonly Category[], offered: string, held: Held): Held {
  const ids = kategorien.map(({ id }) => id);
  if (!idsOf(offered).some((id) => ids.includes(id))) return held;
  const [kat, katmain] = [held.kat, held.katmain].map((id) => (ids.includes(id ?? 0) ? id : 0));
  if (isAlone(kategorien, katmain)) return { katmain, kat: katmain };
  return withOwnMain(kategorien, { kat, katmain });
}

function isAlone(kategorien: readonly Category[], main: number | null): boolean {
  return (
    kategorien.some(({ id }) => id === main) &&
    !kategorien.some(({ ref }) => !!main && ref === main)
  );
}

function idsOf(offered: string): number[] {
  return offered.split(',').map(Number);
}
