import type { Choice } from '../../helpers/picker/choice-field.component';
import type { Db } from '../../../services/db/db.service';
import { among, qb } from '../../../services/db/statements';

/** The states of users who may be responsible for a check. */
const RESPONSIBLE = [1, 2, 4];

export async function adminsOf(db: Db): Promise<Choice[]> {
  const users = qb
    .selectFrom('vrk_user')
    .select(['id', 'name', 'vorname'])
    .where('status', 'in', RESPONSIBLE)
    .orderBy('name')
    .orderBy('vorname');
  const { rows } = await db.query(users);
  return rows.map(({ id, name, vorname }) => ({
    id,
    name: [name, vorname].filter(Boolean).join(', '),
  }));
}

/** Those among the templates that the account has enabled for service checks. */
export async function templatesOf(db: Db, qstemplates: string): Promise<Choice[]> {
  const templates = qb
    .selectFrom('vrk_audittemplate')
    .select(['id', 'name'])
    .where('modul', '=', 'servicecheck')
    .where('id', 'in', among(qstemplates.split(',').map(Number)))
    .orderBy('name');
  return (await db.query(templates)).rows;
}
