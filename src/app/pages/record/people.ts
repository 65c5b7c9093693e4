import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import type { SelectItem } from '../../services/lists/search';
import type { UserEntry } from '../../services/state/tools.service';

export function userName(users: readonly UserEntry[], id: number | null): string | undefined {
  return users.find((user) => user.id === id)?.name;
}

/** The companies that can be given a job, and the one that a record has. */
export async function getAdressen(
  db: Db,
  held: number | null = 0,
): Promise<(SelectItem & { id: number })[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_adressen')
      .select(['id', 'firma', 'besch'])
      // private persons
      .where((row) => row.or([row('besch', 'is not', ', '), row('id', '=', held)]))
      .orderBy('firma'),
  );
  return rows.map(({ id, firma, besch }) => {
    const text = firma ?? '';
    return { id, text, besch: besch ?? '', beschsuche: `${text} ${besch ?? ''}` };
  });
}
