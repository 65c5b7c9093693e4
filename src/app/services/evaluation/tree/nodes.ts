import { folded } from '../../lists/lists';
import type { TrafficLight } from '../counts/traffic-light';
import { NO_BUILDING, buildingNode, type TreeNode } from './tree-node';

/** A line of a side menu: an element or what it lies in, or a category of a check. */
export interface MenuNode {
  readonly id: number | string;
  readonly name: string;
  /** What is shown behind the name; no search finds it. */
  readonly dname?: string;
  /** Id of the node above it. */
  readonly ref: number | string;
  /** From 1 on top. */
  readonly level: number;
  readonly cls: TrafficLight;
  /** The duplicate, which has the id of its category; -1 for the category itself. */
  readonly komp?: number;
  /** Something is missing, whatever its colour. */
  readonly lacks?: boolean;
}

/** Ids of buildings, floors, categories and elements overlap: only with its level one says which it is. */
export const keyOf = ({ level, id, komp = -1 }: Pick<MenuNode, 'level' | 'id' | 'komp'>) =>
  komp > 0 ? `${level} ${id} ${komp}` : `${level} ${id}`;
const keyAbove = ({ level, ref }: MenuNode) => `${level - 1} ${ref}`;

export function isSame(a: MenuNode | undefined, b: MenuNode | undefined): boolean {
  return !!a && !!b && keyOf(a) === keyOf(b);
}

/** Finds what lies directly in a node. */
export function contents<Node extends MenuNode>(nodes: readonly Node[]) {
  const found = new Map<string, Node[]>();
  for (const node of nodes) {
    const key = keyAbove(node);
    const others = found.get(key);
    if (others) others.push(node);
    else found.set(key, [node]);
  }
  return (node: MenuNode): readonly Node[] => found.get(keyOf(node)) ?? [];
}

/** The node and all that it lies in, from the top. */
export function pathTo<Node extends MenuNode>(nodes: readonly Node[], node: MenuNode): Node[] {
  const above = nodes.find((each) => keyOf(each) === keyAbove(node));
  const itself = nodes.filter((each) => isSame(each, node));
  return above ? [...pathTo(nodes, above), ...itself] : itself;
}

/** Where the user is: all that the node in hand lies in; without one, the only place that holds anything. */
export function around<Node extends MenuNode>(nodes: readonly Node[], node?: MenuNode): Node[] {
  if (node) return pathTo(nodes, node);
  const inside = contents(nodes);
  const full = nodes.filter((each) => each.level === 1 && inside(each).length);
  return full.length === 1 ? full : [];
}

/**
 * The colours from the bottom up. `own` tells that of what is evaluated itself; everything else has
 * its colour from what lies in it. Nodes that keep their colour stay the same objects.
 */
export function coloured<Node extends MenuNode>(
  nodes: readonly Node[],
  own: (node: Node) => TrafficLight | undefined,
): Node[] {
  const inside = contents(nodes);
  const colourOf = (node: Node): TrafficLight => own(node) ?? rollUp(parts(node));
  // what lies in an element counts beside it: components beside their installation
  const parts = (node: Node): TrafficLight[] =>
    inside(node).flatMap((part) => [colourOf(part), ...(own(part) ? parts(part) : [])]);
  return nodes.map((node) => {
    const cls = colourOf(node);
    return cls === node.cls ? node : { ...node, cls };
  });
}

function rollUp(colours: readonly TrafficLight[]): TrafficLight {
  if (colours.every((cls) => cls === 'rc')) return 'rc';
  return colours.every((cls) => cls === 'gc') ? 'gc' : 'yc';
}

/**
 * The tree with a new element, and the element as it stands there. `group` is its floor, or the
 * category of its building without an id; it joins the tree unless it is there.
 */
export function filed(
  nodes: readonly TreeNode[],
  element: TreeNode,
  group: TreeNode,
  noBuilding: string,
): { nodes: TreeNode[]; element: TreeNode } {
  const groups = nodes.filter(({ level }) => level === 2);
  const there = groups.find(({ id, ref, tech_id }) =>
    group.id ? id === group.id : ref === group.ref && tech_id === group.tech_id,
  );
  const id = there?.id ?? (group.id || 1 + Math.max(0, ...groups.map((each) => Number(each.id))));
  const leaf = { ...element, ref: id };
  const added = there ? [leaf] : [{ ...group, id }, leaf];
  return { nodes: sheltered([...nodes, ...added], noBuilding), element: leaf };
}

/** Gives what lies in no building of the tree a node of its own on top. */
export function sheltered(nodes: readonly TreeNode[], noBuilding: string): TreeNode[] {
  const buildings = new Set(nodes.filter(({ level }) => level === 1).map(({ id }) => id));
  const tree = nodes.map((node) =>
    node.level === 2 && !buildings.has(node.ref) ? { ...node, ref: NO_BUILDING } : node,
  );
  const homeless = tree.some(({ level, ref }) => level === 2 && ref === NO_BUILDING);
  return homeless ? withNoBuilding(tree, noBuilding) : tree;
}

/** Also while nothing lies in it: installations can be made there. */
export function withNoBuilding(nodes: readonly TreeNode[], noBuilding: string): TreeNode[] {
  if (nodes.some(({ level, id }) => level === 1 && id === NO_BUILDING)) return [...nodes];
  return [buildingNode({ id: NO_BUILDING, bezeichnung: noBuilding }), ...nodes];
}

/** The tree without the element, and without its floor or category if that is empty then. */
export function without(nodes: readonly TreeNode[], element: MenuNode): TreeNode[] {
  const rest = nodes.filter((node) => !isSame(node, element));
  const inside = contents(rest);
  const above = keyAbove(element);
  return rest.filter((node) => keyOf(node) !== above || inside(node).length);
}

/** Tells what a text finds by itself. Whatever holds it is listed too. */
export type Search<Node> = (text: string, nodes: readonly Node[]) => (node: Node) => boolean;

/** By the names of those that are looked for; without a text, everything. */
function findNamed<Node extends MenuNode>(text: string, isSought: (node: Node) => boolean) {
  const wanted = folded(text.trim());
  return (node: Node) => !wanted || (isSought(node) && folded(node.name).includes(wanted));
}

/** Finds what lies on the lowest level. */
export function findLowest(text: string, nodes: readonly MenuNode[]): (node: MenuNode) => boolean {
  const lowest = Math.max(...nodes.map(({ level }) => level));
  return findNamed(text, ({ level }) => level === lowest);
}

/** Finds elements: installations as well as their components. */
export const findElements: Search<TreeNode> = (text) =>
  findNamed(text, ({ itemtyp }) => itemtyp !== '');

/** Elements, and whatever holds any. */
export function holdingElements(nodes: readonly TreeNode[]): TreeNode[] {
  const inside = contents(nodes);
  const holds = (node: TreeNode): boolean => !!node.itemtyp || inside(node).some(holds);
  return nodes.filter(holds);
}

interface Wanted<Node> {
  readonly text: string;
  /** Hides what is done. */
  readonly pending: boolean;
  readonly isOpen: (node: Node) => boolean;
  readonly search?: Search<Node>;
}

/** The lines of a side menu. What lies in a node is listed while that is open. */
export function menuLines<Node extends MenuNode>(
  nodes: readonly Node[],
  { text, pending, isOpen, search = findLowest }: Wanted<Node>,
): Node[] {
  const inside = contents(nodes);
  const isFound = search(text, nodes);
  const isDone = ({ cls, lacks }: Node) => cls === 'gc' && !lacks;
  // an installation can be done while one of its components isn't
  const isWanted = (node: Node): boolean =>
    (isFound(node) && !(pending && isDone(node))) || inside(node).some(isWanted);
  const lines = (node: Node): Node[] => {
    if (!isWanted(node)) return [];
    return isOpen(node) ? [node, ...inside(node).flatMap(lines)] : [node];
  };
  return nodes.filter(({ level }) => level === 1).flatMap(lines);
}
