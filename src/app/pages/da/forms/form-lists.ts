import { loadCategories } from '../../../components/places/category-tree';
import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import type { ConfigurationService } from '../../../services/state/configuration.service';
import type { RecordKind } from '../../record/record-kind';
import type { RegisterLists } from '../../register/record-view';

/** What the forms of data collection offer for choice. */
export async function formLists(
  db: Db,
  configuration: ConfigurationService,
  { code }: RecordKind,
): Promise<RegisterLists> {
  const number = (key: string) => Number.parseInt(configuration.getConfvalue(key)) || 0;
  const objects = qb.selectFrom('vrk_objekte').select(['id', 'kurzname']);
  const root = code === 'raum' ? 'techstruktur_din277_id' : 'techstruktur_din276_id';
  return {
    objekte: (await db.query(objects)).rows,
    kategorien: await loadCategories(db, number(root)),
    choices:
      code !== 'raum' && number('standardbez') === 1
        ? { standardbezeichnung: await designations(db, code === 'anlage' ? 'anlage' : 'teil') }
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
