import { type Frage, isOpen } from '../answers/question';
import type { CategoryEntry } from '../checks/selection';
import { getClass } from '../counts/traffic-light';
import { coloured, contents, isSame, type MenuNode, pathTo } from '../tree/nodes';

/** A category of a service check, on any of its three levels, or a duplicate of one of the third. */
export interface CategoryNode extends MenuNode {
  readonly id: number;
  readonly ref: number;
  /** The duplicate; -1 for the category itself. */
  readonly komp: number;
  /** The name it got in this check, in square brackets. */
  readonly dname: string;
  /** Number of its duplicates. */
  readonly ndup: number;
  /** Questions, those that aren't asked among them, and the answered ones. */
  readonly total: number;
  readonly disf: number;
  readonly count: number;
  /** An answer in it lacks its photo or remark, so the check can't go up. */
  readonly lacks: boolean;
}

interface Given {
  /** All categories of the check by their position. */
  readonly rows: readonly Pick<CategoryNode, 'id' | 'name' | 'ref' | 'level'>[];
  readonly entries: readonly CategoryEntry[];
  readonly names: ReadonlyMap<number, string>;
  readonly duplicates: readonly {
    readonly id: number;
    readonly name: string;
    readonly ref: number;
  }[];
  /** What lies in these belongs to the ratings of rooms and installations. */
  readonly roots: readonly number[];
}

/** Each category is followed by its duplicates. */
export function categoryList({ rows, entries, names, duplicates, roots }: Given): CategoryNode[] {
  const elsewhere = new Set(roots.filter((id) => id > 0));
  for (const { id, ref } of [...rows].sort((a, b) => a.level - b.level))
    if (elsewhere.has(ref)) elsewhere.add(id);
  // of two entries for one category the first counts
  const totals = new Map([...entries].reverse().map(({ id, fragen }) => [Number(id), fragen]));
  const named = (name: string | undefined) => (name === undefined ? '' : `[${name}]`);
  return rows
    .filter(({ id }) => !elsewhere.has(id))
    .flatMap((row) => {
      const own = duplicates.filter(({ ref }) => row.level === 3 && ref === row.id);
      const total = row.level === 3 ? Math.trunc(Number(totals.get(row.id))) || 0 : 0;
      const node = { ...row, total, disf: 0, count: 0, lacks: false, cls: 'rc' } as const;
      return [
        { ...node, komp: -1, dname: named(names.get(row.id)), ndup: own.length },
        ...own.map(({ id, name }) => ({ ...node, komp: id, dname: named(name), ndup: 0 })),
      ];
    });
}

/** The list after the answers were counted, in its colours. */
export function counted(
  nodes: readonly CategoryNode[],
  fragen: readonly Frage[],
  jein: boolean,
): CategoryNode[] {
  const nothing = { disf: 0, count: 0, lacks: false, irrelevant: false };
  const found = new Map<string, typeof nothing>();
  for (const frage of fragen) {
    const key = `${frage.ref} ${frage.komp}`;
    const sum = found.get(key) ?? { ...nothing };
    found.set(key, sum);
    if (frage.fail === 1) sum.lacks = true;
    if (!frage.disabled && frage.nichtrelevant === 1) sum.irrelevant = true;
    if (frage.disabled || frage.nichtrelevant === 1) sum.disf++;
    else if (!isOpen(frage, jein)) sum.count++;
  }
  const own = nodes.map((node) => {
    if (node.level < 3) return node;
    const { disf, count, lacks, irrelevant } = found.get(`${node.id} ${node.komp}`) ?? nothing;
    const cls = getClass(count, node.total - disf, irrelevant);
    const same = disf === node.disf && count === node.count && lacks === node.lacks;
    return same && cls === node.cls ? node : { ...node, disf, count, lacks, cls };
  });
  return marked(coloured(own, ({ level, cls }) => (level === 3 ? cls : undefined)));
}

/** Who looks for what is missing finds the way there from the top. */
function marked(nodes: readonly CategoryNode[]): CategoryNode[] {
  const inside = contents(nodes);
  const lacking = (node: CategoryNode): boolean =>
    node.level === 3 ? node.lacks : inside(node).some(lacking);
  return nodes.map((node) => {
    const lacks = lacking(node);
    return lacks === node.lacks ? node : { ...node, lacks };
  });
}

/** How far the check is: answered questions, and those to answer. */
export function categoryProgress(nodes: readonly CategoryNode[]): { cta: number; total: number } {
  const sum = { cta: 0, total: 0 };
  for (const { total, disf, count } of nodes) {
    sum.cta += count;
    sum.total += total - disf;
  }
  return sum;
}

/** The category whose questions are shown for one above it: the first in the first. */
export function firstIn(nodes: readonly CategoryNode[], node: CategoryNode): CategoryNode {
  const below = contents(nodes)(node).at(0);
  return below ? firstIn(nodes, below) : node;
}

/**
 * Where to go on after the list has changed: at the same category, or if it is gone at the first one
 * beside it. With the last of them the category above goes too, and the one before that is next.
 */
export function stillThere(
  before: readonly CategoryNode[],
  after: readonly CategoryNode[],
  node: CategoryNode,
): CategoryNode | undefined {
  const there = (wanted: CategoryNode) => after.find((each) => isSame(each, wanted));
  const path = pathTo(before, node);
  const gone = path.findIndex((each) => !there(each));
  if (gone < 0) return there(node);
  const above = path.at(gone - 1);
  if (!gone || !above) return after.at(0);
  if (path[gone].level === 3) return there(above);
  const beside = contents(before)(above);
  const previous = beside[beside.findIndex((each) => isSame(each, path[gone])) - 1];
  return there(previous ?? above) ?? there(above);
}
