import type { Db } from '../../../services/db/db.service';
import { among, qb } from '../../../services/db/statements';
import type { Choice } from '../../helpers/picker/choice-field.component';

/** Those among the templates that the account has enabled for service checks. */
export async function templates(db: Db, qstemplates: string): Promise<Choice[]> {
  const found = qb
    .selectFrom('vrk_audittemplate')
    .select(['id', 'name'])
    .where('modul', '=', 'servicecheck')
    .where('id', 'in', among(qstemplates.split(',').map(Number)))
    .orderBy('name');
  return (await db.query(found)).rows;
}
