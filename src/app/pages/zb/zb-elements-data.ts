import type { Db } from '../../services/db/db.service';
import type { Row } from '../../services/db/schema';
import { qb } from '../../services/db/statements';
import { readIds } from '../../services/evaluation/selection';
import { installationTree, roomTree, type TreeTexts } from '../../services/places/element-tree';
import type { TreeNode } from '../../services/places/tree-node';

/** An assessment of rooms or installations. */
export type Assessed = Pick<Row<'vrk_zustandsbewertung'>, 'zb_id' | 'zb_typ' | 'objekt_id'>;

/** Its elements in their buildings, as they are stored by now. */
export async function storedTree(
  db: Db,
  { zb_id, zb_typ, objekt_id }: Assessed,
  texts: TreeTexts,
): Promise<TreeNode[]> {
  const assessments = qb.selectFrom('vrk_zustandsbewertung').select('elemente');
  const { rows } = await db.query(assessments.where('zb_id', '=', zb_id));
  const ids = readIds(rows[0].elemente);
  return (zb_typ === 'raum' ? roomTree : installationTree)(db, { objekt_id, ids }, texts);
}

/** The new tree, but with all buildings of the old one: something can be made there. */
export function regrown(old: readonly TreeNode[], grown: readonly TreeNode[]): TreeNode[] {
  const buildings = [...old, ...grown].filter(({ level }) => level === 1);
  return [
    ...new Map(buildings.map((building) => [building.id, building])).values(),
    ...grown.filter(({ level }) => level > 1),
  ];
}
