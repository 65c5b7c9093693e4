import type { Db, DbService } from '../../db/db.service';
import { live } from '../../state/live';
import type { Evaluated } from '../answers/answers';
import { questionsOf } from '../answers/questions';
import type { HeaderRow, Headers } from '../checks/headers';
import { questionIds, readIds, readQuestions } from '../checks/selection';
import { type AnswerCount, type Asking, countAnswers, type Progress } from '../counts/counts';
import { withCounts } from '../counts/progress';
import type { TreeNode } from '../tree/tree-node';
import type { LastElement } from './last-element';
import type { Shown } from './walk';

/** What is a check's own in an evaluation of elements; all the rest is the walk. */
export interface ElementCheck extends Asking, LastElement {
  readonly objekt_id: number;
  /** How far an element is, told by its answers. */
  readonly progress: (counts: readonly AnswerCount[], node: TreeNode) => Progress;
  /** `komp` of the questions, if it isn't the id of the element's header row. */
  readonly komp?: number;
  readonly headers: Headers;
  readTree(db: Db): Promise<TreeNode[]>;
  /** The category whose questions about the element are shown. */
  katref(node: TreeNode, header: HeaderRow): number;
  /** Stores how far it is, told by its elements. */
  saveStatus(tx: Db, elements: readonly TreeNode[]): Promise<void>;
}

export const elementsIn = (nodes: readonly TreeNode[]) => nodes.filter(({ itemtyp }) => itemtyp);

/** The tree with all answers counted. */
export async function countedTree(
  db: Db,
  check: ElementCheck,
  nodes: readonly TreeNode[],
): Promise<readonly TreeNode[]> {
  let counted = nodes;
  for (const column of new Set(nodes.map(({ itemtyp }) => itemtyp))) {
    if (!column) continue;
    const counts = await countAnswers(db, check, column);
    counted = withCounts(counted, counts, check.progress, ({ itemtyp }) => itemtyp === column);
  }
  return counted;
}

/** The answers about one element, by category. */
export async function countsOf(
  db: Db,
  check: ElementCheck,
  node: TreeNode,
): Promise<readonly AnswerCount[]> {
  return node.itemtyp ? countAnswers(db, check, node.itemtyp, node.id) : [];
}

/** An element with its questions. Its header row is made when it is shown first. */
export async function readElement(
  db: DbService,
  check: ElementCheck,
  node: TreeNode,
): Promise<Required<Shown<TreeNode>>> {
  const { typ, objekt_id, headers } = check;
  const itemref = node.id;
  const { itemtyp } = node;
  const header =
    (await headers.find(db, itemref, itemtyp)) ??
    (await db.transaction((tx) => headers.add(tx, itemref, itemtyp)));
  const evaluated: Evaluated = {
    typ,
    check: check.check,
    objekt_id,
    katref: check.katref(node, header),
    itemkompref: check.komp ?? header.id,
    itemtyp,
    itemref,
  };
  const own = questionIds(readQuestions(header.quest_last));
  const fragen = await questionsOf(db, evaluated, {
    questions: own.length ? own : check.questions,
    hidden: readIds(header.quest_hide),
  });
  return { node, evaluated, header: live(header), fragen };
}
