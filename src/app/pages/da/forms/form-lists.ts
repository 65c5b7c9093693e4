import { loadCategories } from '../../../components/places/category-tree';
import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { PLACES } from '../../../services/elements/kinds';
import type { ConfigurationService } from '../../../services/state/configuration.service';
import type { RecordKind } from '../../record/record-kind';
import type { RegisterLists } from '../../register/record-view';

/** What the forms of data collection offer for choice. */
export async function formLists(
  db: Db,
  configuration: ConfigurationService,
  { element }: RecordKind,
): Promise<RegisterLists> {
  const number = (key: string) => Number.parseInt(configuration.getConfvalue(key)) || 0;
  const objects = qb.selectFrom('vrk_objekte').select(['id', 'kurzname']);
  const root = element === 'raeume' ? 'techstruktur_din277_id' : 'techstruktur_din276_id';
  return {
    objekte: (await db.query(objects)).rows,
    kategorien: await loadCategories(db, number(root)),
    choices:
      element !== 'raeume' && number('standardbez') === 1
        ? { standardbezeichnung: await designations(db, PLACES[element].typ) }
        : {},
  };
}

async function designations(db: Db, typ: 'anlage' | 'teil') {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_standardbezeichnungen')
      .select(['id', 'kat_id', 'standardtext'])
      .where('typ', '=', typ)
      .orderBy('standardtext'),
  );
  return rows.map(({ id, kat_id, standardtext }) => ({ id, kat_id, name: standardtext ?? '' }));
}
