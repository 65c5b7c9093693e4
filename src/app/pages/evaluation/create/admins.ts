import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import type { UserEntry } from '../../../services/state/tools.service';

/** `status` of users who can be responsible for a check. */
const ACTIVE = [1, 2, 4];

export async function admins(db: Db): Promise<UserEntry[]> {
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
