import type { TreeNode } from '../places/tree-node';
import type { ElementWalk } from './element-walk';
import { filed, without } from './nodes';

interface NewElement {
  readonly element: TreeNode;
  /** Its floor, or the category of its building without an id. */
  readonly group: TreeNode;
}

/** Puts an element into the tree, in the place of `old` if there is one, and shows it. */
export async function addElement(
  walk: ElementWalk,
  { element, group }: NewElement,
  noBuilding: string,
  old?: TreeNode,
): Promise<void> {
  let leaf = element;
  await walk.changeTree((nodes) => {
    const added = filed(nodes, element, group, noBuilding);
    leaf = added.element;
    return old ? without(added.nodes, old) : added.nodes;
  });
  await walk.fragenladen(leaf);
}
