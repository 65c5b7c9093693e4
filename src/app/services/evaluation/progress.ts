import type { TreeNode } from '../places/tree-node';
import { getClass } from '../tools/traffic-light';
import type { AnswerCount } from './counts';
import { coloured } from './nodes';

/** The id of a node's record. */
export const idOf = ({ id, idreal }: Pick<TreeNode, 'id' | 'idreal'>) => Number(idreal ?? id);

/**
 * The tree after answers were counted: `isCounted` tells about which elements. All questions of a
 * category that was begun there count, also those whose blank rows stayed behind on the way from the
 * server; `asked` tells their number by category.
 */
export function withCounts(
  nodes: readonly TreeNode[],
  counts: readonly AnswerCount[],
  asked: ReadonlyMap<number, number>,
  isCounted: (node: TreeNode) => boolean,
): TreeNode[] {
  const found = new Map<number, Pick<TreeNode, 'total' | 'disf' | 'count'>>();
  for (const { element, category, total, disf, count } of counts) {
    const sum = found.get(element) ?? { total: 0, disf: 0, count: 0 };
    sum.total += Math.max(total, asked.get(category) ?? 0);
    sum.disf += disf;
    sum.count += count;
    found.set(element, sum);
  }
  const counted = nodes.map((node) => {
    if (!isCounted(node)) return node;
    const progress = found.get(idOf(node)) ?? { total: 0, disf: 0, count: 0 };
    const { total, disf, count } = progress;
    const cls = getClass(count, total - disf);
    const same = total === node.total && disf === node.disf && count === node.count;
    return same && cls === node.cls ? node : { ...node, ...progress, cls };
  });
  return coloured(counted, ({ itemtyp, cls }) => (itemtyp ? cls : undefined));
}
