import type { MenuNode } from '../../../services/evaluation/tree/nodes';
import { folded } from '../../../services/lists/lists';
import { listIn } from '../../../services/lists/sent-list';
import { type TaskElementKind, isElementKind, type TaskElement } from './elements';

/** A line of the side menu: an element, or what elements lie in. */
export interface TaskNode extends MenuNode {
  readonly typ: 'objekt' | 'gebaeude' | 'etage' | 'ordner' | TaskElementKind;
  readonly element?: Pick<TaskElement, 'rid' | 'typ'>;
}

/** As the server sends it; a list without entries may be missing. */
interface Entry {
  readonly id?: number | string;
  readonly name?: string;
  readonly kurzname?: string;
  readonly level?: number | string;
  readonly ref?: number | string;
  readonly geb?: unknown;
  readonly anlagen?: unknown;
  readonly bauteile?: unknown;
  readonly geschosse?: unknown;
  readonly raume?: unknown;
  /** Put there here: the server sends it beside what it lies in. */
  readonly equipment?: readonly Entry[];
}

/** The lists of an entry, and what is in them. */
const INSIDE = {
  objekt: { geb: 'gebaeude', equipment: 'equipment' },
  ordner: { equipment: 'equipment' },
  gebaeude: { anlagen: 'anlage', bauteile: 'teil', geschosse: 'etage' },
  etage: { raume: 'raum' },
  anlage: { bauteile: 'teil' },
  teil: {},
  raum: {},
  equipment: {},
} satisfies Record<TaskNode['typ'], { [List in keyof Entry]?: TaskNode['typ'] }>;

/** The elements of a task and what they lie in, from the top. */
export function treeOf(entries: unknown, typ: TaskElementKind): TaskNode[] {
  const list = listIn<Entry>(entries) ?? [];
  const nodes: TaskNode[] = [];
  const add = (entry: Entry, typ: TaskNode['typ'], level = 1, ref = 0) => {
    // the server's ids can't tell the lines apart: some have none, others the same
    const id = nodes.length + 1;
    const name = (level === 1 ? entry.kurzname : undefined) ?? entry.name ?? '';
    const element = level > 1 && isElementKind(typ) ? { rid: Number(entry.id), typ } : undefined;
    nodes.push({ id, ref, level, name, typ, element, cls: 'rc' });
    for (const [key, inside] of Object.entries(INSIDE[typ]))
      for (const each of listIn<Entry>(entry[key as 'geb']) ?? []) add(each, inside, level + 1, id);
  };
  if (typ === 'equipment')
    for (const group of list.filter(({ level }) => Number(level) === 1)) {
      const isIn = ({ level, ref }: Entry) =>
        Number(level) === 2 && Number(ref) === Number(group.id);
      // what belongs to no object lies in folders
      add({ ...group, equipment: list.filter(isIn) }, Number(group.id) > 0 ? 'objekt' : 'ordner');
    }
  else for (const entry of list) add(entry, 'objekt');
  return nodes;
}

/** The object that holds a piece of equipment; 0 for none. */
export function equipmentObject(entries: unknown, rid: number): number {
  const list = listIn<Entry>(entries) ?? [];
  const found = list.find(({ id, level }) => Number(level) === 2 && Number(id) === rid);
  return Math.max(0, Number(found?.ref) || 0);
}

/** The elements in the order in which they are worked on. Of an unknown kind there can be no answers. */
export function sequenceOf(entries: unknown): TaskElement[] {
  const list = listIn<{ rid: unknown; typ: string; name: string }>(entries) ?? [];
  return list
    .filter(({ typ }) => isElementKind(typ))
    .map(({ rid, typ, name }) => ({
      rid: Number(rid),
      typ: typ as TaskElementKind,
      name: name ?? '',
    }));
}

/** By the names of all elements; what holds none of them is never listed. */
export function findElements(text: string): (node: TaskNode) => boolean {
  const wanted = folded(text.trim());
  return ({ element, name }) => !!element && folded(name).includes(wanted);
}
