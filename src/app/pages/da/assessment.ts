import type { Db, DbService } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';

export interface Assessment {
  readonly id: number;
  readonly name: string;
  /** The installation is one of its elements. */
  readonly bw: boolean;
}

const assessments = qb
  .selectFrom('vrk_zustandsbewertung')
  .select(['zb_id as id', 'zb_bezeichnung as name', 'elemente']);

/** The condition assessment of the installations in the object, if there is one. */
export async function checkzb(
  db: Db,
  anlage_id: number,
  objekt_id: number,
): Promise<Assessment | undefined> {
  const ofObject = assessments.where('objekt_id', '=', objekt_id).where('zb_typ', '=', 'anlage');
  const [found] = (await db.query(ofObject.limit(1))).rows;
  if (!found) return undefined;
  const { id, name, elemente } = found;
  return { id, name: name ?? '', bw: elementsOf(elemente).includes(`${anlage_id}`) };
}

/** Makes the installation one of its elements. Completes with false when the assessment is gone. */
export function assess(db: DbService, zb_id: number, anlage_id: number): Promise<boolean> {
  return db.transaction(async (tx) => {
    const [found] = (await tx.query(assessments.where('zb_id', '=', zb_id))).rows;
    if (!found) return false;
    const ids = elementsOf(found.elemente);
    if (ids.includes(`${anlage_id}`)) return true;
    const elemente = JSON.stringify([...ids, `${anlage_id}`]);
    const change = qb.updateTable('vrk_zustandsbewertung').set({ elemente });
    await tx.query(change.where('zb_id', '=', zb_id));
    return true;
  });
}

function elementsOf(elemente: string | null): string[] {
  return (JSON.parse(elemente || '[]') as (string | number)[]).map(String);
}
