import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import type { EvaluatedElement } from '../answers/answers';
import { type Attached, attachedTo, detach } from '../answers/attached';
import { deleteAnswers } from '../answers/change-question';
import { withoutCategory } from '../checks/selection';
import { changeCheck } from './category-changes';
import type { CategoryNode } from './category-list';
import { withName } from './category-texts';

/** The category with all its duplicates, or the one duplicate. */
const partsOf = (nodes: readonly CategoryNode[], { id, komp }: CategoryNode) =>
  nodes.filter((each) => each.level === 3 && each.id === id && (komp < 0 || each.komp === komp));

/** What was recorded for the category besides the answers; for a duplicate only what is its own. */
export async function recordedFor(
  db: Db,
  check: number,
  nodes: readonly CategoryNode[],
  node: CategoryNode,
): Promise<Attached> {
  const found = await Promise.all(
    partsOf(nodes, node).map((part) => attachedTo(db, at(check, part))),
  );
  const defects = qb
    .selectFrom('vrk_mangel')
    .select('id')
    .where('qs_id', '=', check)
    .where('tech_id', '=', node.id);
  return {
    massnahmen: found.flatMap(({ massnahmen }) => massnahmen),
    kept: found.reduce((sum, { kept = 0 }) => sum + kept, 0),
    stoerungen: [],
    fotos: found.flatMap(({ fotos }) => fotos),
    maengel: node.komp < 0 ? (await db.query(defects)).rows.map(({ id }) => id) : [],
  };
}

/**
 * Takes a category or a duplicate out of the check, with all that was entered there. With its last
 * category the one above goes too. The files of what it returns are still there.
 */
export async function hideCategory(
  tx: Db,
  check: number,
  nodes: readonly CategoryNode[],
  node: CategoryNode,
): Promise<Attached> {
  const recorded = await recordedFor(tx, check, nodes, node);
  const parts = partsOf(nodes, node);
  const duplicates = parts.flatMap(({ komp }) => (komp > 0 ? komp : []));
  const questions = await tx.query(
    qb.selectFrom('vrk_questions').select('id').where('ref', '=', node.id),
  );
  const ids = questions.rows.map(({ id }) => id);
  await tx.querybatch([
    ...detach(recorded),
    ...parts.map((part) => deleteAnswers(at(check, part), part.komp > 0 ? undefined : ids)),
    qb.deleteFrom('vrk_audit_questions_dup_cat').where('id', 'in', among(duplicates)),
  ]);

  const others = nodes.filter(({ level, ref }) => level === 3 && ref === node.ref);
  const isLast = others.every(({ id }) => id === node.id);
  // the name told the category from its duplicates
  const isAlone = partsOf(nodes, { ...node, komp: -1 }).length - duplicates.length <= 1;
  await changeCheck(tx, check, ({ cat_last, dupname }) => ({
    ...(node.komp < 0 && {
      cat_last: withoutCategory(cat_last, node.id, ...(isLast ? [node.ref] : [])),
    }),
    dupname: isAlone ? withName(dupname, node.id) : dupname,
  }));
  return recorded;
}

const at = (check: number, { id, komp }: CategoryNode): EvaluatedElement => ({
  typ: 'qs',
  check,
  itemtyp: '',
  itemref: 0,
  katref: id,
  itemkompref: komp,
});
