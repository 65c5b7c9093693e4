import type { Db, DbService } from '../../../services/db/db.service';
import type { Row } from '../../../services/db/schema';
import { qb } from '../../../services/db/statements';
import { sortItems } from '../../../services/lists/lists';
import { getlastID } from '../../../services/server/ids';

export type DaObjekt = Pick<
  Row<'vrk_objekte'>,
  'id' | 'kurzname' | 'online_id' | 'bilder' | 'in_bearbeitung'
>;

/** All of the account, whatever the rights in other modules. */
export async function loadObjekte(db: Db): Promise<DaObjekt[]> {
  const objects = qb
    .selectFrom('vrk_objekte')
    .select(['id', 'kurzname', 'online_id', 'bilder', 'in_bearbeitung']);
  return sortItems((await db.query(objects)).rows, 'kurzname', true);
}

/** Are there buildings or installations, which would be deleted with it? */
export async function hasContents(db: Db, objekt_id: number): Promise<boolean> {
  for (const table of ['vrk_raumbuch_gebaeude', 'vrk_anlagen'] as const) {
    const inside = qb.selectFrom(table).select('id').where('objekt_id', '=', objekt_id).limit(1);
    if ((await db.query(inside)).rows.length) return true;
  }
  return false;
}

/** An object that only this device knows. Data collection works on it at once. */
export function createObjekt(db: DbService, name: string, admin: number): Promise<void> {
  return db.transaction(async (tx) => {
    const id = await getlastID(tx, 'vrk_objekte');
    await tx.query(
      qb.insertInto('vrk_objekte').values({
        id,
        name,
        kurzname: name,
        admin,
        adress_id: 0,
        pdf_protection: 'a:0:{}',
        showwatermark: 0,
        module: 'erwanlbw,raumbuch',
        archiv: 0,
        sibling: '',
        kv: '',
        pos: 0,
        in_bearbeitung: 1,
      }),
    );
  });
}
