import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import type { SelectItem } from '../../services/lists/search';
import type { UserEntry } from '../../services/state/tools.service';

export function userName(users: readonly UserEntry[], id: number | null): string | undefined {
  return users.find((user) => user.id === id)?.name;
}

/** The companies that can be given a job. */
export async function getAdressen(db: Db): Promise<(SelectItem & { id: number })[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_adressen')
      .select(['id', 'firma', 'besch'])
      // private persons
      .where('besch', 'is not', ', ')
      .orderBy('firma'),
  );
  return rows.map(({ id, firma, besch }) => {
    const text = firma ?? '';
    return { id, text, besch: besch ?? '', beschsuche: `${text} ${besch ?? ''}` };
  });
}
