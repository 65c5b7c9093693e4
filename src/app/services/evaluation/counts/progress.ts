import { coloured } from '../tree/nodes';
import type { TreeNode } from '../tree/tree-node';
import type { AnswerCount, Progress } from './counts';
import { getClass } from './traffic-light';

/** The tree after answers were counted; `isCounted` tells about which elements, `progressOf` how far one is. */
export function withCounts(
  nodes: readonly TreeNode[],
  counts: readonly AnswerCount[],
  progressOf: (counts: readonly AnswerCount[], node: TreeNode) => Progress,
  isCounted: (node: TreeNode) => boolean,
): TreeNode[] {
  const found = new Map<number, AnswerCount[]>();
  for (const count of counts) {
    const others = found.get(count.element);
    if (others) others.push(count);
    else found.set(count.element, [count]);
  }
  const counted = nodes.map((node) => {
    if (!isCounted(node)) return node;
    const progress = progressOf(found.get(node.id) ?? [], node);
    const { total, disf, count } = progress;
    const same = total === node.total && disf === node.disf && count === node.count;
    return same ? node : { ...node, ...progress, cls: getClass(count, total - disf) };
  });
  return coloured(counted, ({ itemtyp, cls }) => (itemtyp ? cls : undefined));
}
