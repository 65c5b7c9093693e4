import { type TaskElementKind, isElementKind, type TaskElement } from './elements';

/** A line of the side menu: an element, or what elements lie in. */
export interface TaskNode {
  readonly name: string;
  readonly level: number;
  /** An object, building, floor or folder; an element when `element` is there. */
  readonly typ: 'objekt' | 'gebaeude' | 'etage' | 'ordner' | TaskElementKind;
  readonly element?: Pick<TaskElement, 'rid' | 'typ'>;
  readonly children: readonly TaskNode[];
}

/** As the server sends it; a list without entries may be missing. */
interface Entry {
  readonly id?: number | string;
  readonly name?: string;
  readonly kurzname?: string;
  readonly level?: number | string;
  readonly ref?: number | string;
  readonly geb?: readonly Entry[] | null;
  readonly anlagen?: readonly Entry[] | null;
  readonly bauteile?: readonly Entry[] | null;
  readonly geschosse?: readonly Entry[] | null;
  readonly raume?: readonly Entry[] | null;
}

/** The elements of a task as they lie in each other; equipment and objects come as one flat list. */
export function treeOf(entries: unknown, typ: TaskElementKind): TaskNode[] {
  const list = Array.isArray(entries) ? (entries as Entry[]) : [];
  if (typ === 'equipment' || typ === 'objekt') return groups(list, typ);
  return list.map((objekt) => ({
    ...group(objekt.kurzname, 0, 'objekt'),
    children: (objekt.geb ?? []).map((geb) => ({
      ...group(geb.name, 1, 'gebaeude'),
      children: [
        ...(geb.anlagen ?? []).map((anlage) => ({
          ...leaf(anlage, 2, 'anlage'),
          children: (anlage.bauteile ?? []).map((teil) => leaf(teil, 3, 'teil')),
        })),
        ...(geb.bauteile ?? []).map((teil) => leaf(teil, 2, 'teil')),
        ...(geb.geschosse ?? []).map((etage) => ({
          ...group(etage.name, 2, 'etage'),
          children: (etage.raume ?? []).map((raum) => leaf(raum, 3, 'raum')),
        })),
      ],
    })),
  }));
}

/** The object that holds a piece of equipment; 0 for none. */
export function equipmentObject(entries: unknown, rid: number): number {
  const list = Array.isArray(entries) ? (entries as Entry[]) : [];
  const found = list.find(({ id, level }) => Number(level) === 2 && Number(id) === rid);
  return Math.max(0, Number(found?.ref) || 0);
}

function groups(list: readonly Entry[], typ: TaskElementKind): TaskNode[] {
  const of = (level: number) => list.filter((entry) => Number(entry.level) === level);
  return of(1).map((parent) => ({
    // what belongs to no object lies in folders
    ...group(parent.name, 0, Number(parent.id) > 0 ? 'objekt' : 'ordner'),
    children: of(2)
      .filter(({ ref }) => Number(ref) === Number(parent.id))
      .map((entry) => leaf(entry, 1, typ)),
  }));
}

function group(name: string | undefined, level: number, typ: TaskNode['typ']): TaskNode {
  return { name: name ?? '', level, typ, children: [] };
}

function leaf({ id, name = '' }: Entry, level: number, typ: TaskElementKind): TaskNode {
  return { name, level, typ, element: { rid: Number(id), typ }, children: [] };
}

/** The elements in the order in which they are worked on. Of an unknown kind there can be no answers. */
export function sequenceOf(entries: unknown): TaskElement[] {
  const list = Array.isArray(entries)
    ? (entries as { rid: unknown; typ: string; name: string }[])
    : [];
  return list
    .filter(({ typ }) => isElementKind(typ))
    .map(({ rid, typ, name }) => ({
      rid: Number(rid),
      typ: typ as TaskElementKind,
      name: name ?? '',
    }));
}

/**
 * The lines to show: what is found by its own name, with all that it lies in. `pending` hides elements
 * that are done, unless something in them isn't, and whatever then has nothing left to show.
 */
export function visible(
  nodes: readonly TaskNode[],
  text: string,
  isDone: (node: TaskNode) => boolean,
  pending: boolean,
): TaskNode[] {
  const wanted = text.trim().toLowerCase();
  const walk = (node: TaskNode): TaskNode[] => {
    const below = node.children.flatMap(walk);
    const itself =
      !!node.element && node.name.toLowerCase().includes(wanted) && !(pending && isDone(node));
    return itself || below.length ? [node, ...below] : [];
  };
  return nodes.flatMap(walk);
}
