import type { Store } from '../../../platform/store';
import type { TreeNode } from '../tree/tree-node';

/** The store's entries with the element that was shown last. */
export interface LastElement {
  readonly last: string;
  /** With its kind, if there are several: an installation and a component can have the same number. */
  readonly lasttyp?: string;
}

export async function remember(
  store: Store,
  { last, lasttyp }: LastElement,
  node: TreeNode,
): Promise<void> {
  if (lasttyp) await store.set(lasttyp, node.itemtyp);
  await store.set(last, `${node.id}`);
}

export function isLast(store: Store, { last, lasttyp }: LastElement, node: TreeNode): boolean {
  if (lasttyp && store.get(lasttyp) !== node.itemtyp) return false;
  return Number(store.get(last)) === node.id;
}
