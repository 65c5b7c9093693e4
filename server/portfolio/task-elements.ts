import type { Store } from '../store.ts';

/** What a task asks about: rooms, installations with their components, equipment or objects. */
export type TaskKind = 'raume' | 'anlagen' | 'equipment' | 'objekt';

export interface ElementRef {
  readonly typ: 'raum' | 'anlage' | 'teil' | 'equipment' | 'objekt';
  readonly id: number;
}

export interface TaskElement extends ElementRef {
  readonly name: string;
  readonly barcode: string;
  readonly objekt_id: number;
  readonly geb_id: number;
  /** The floor of a room, the installation of a component. */
  readonly ref: number;
  readonly category: string | null;
}

/** Those that are there, in the given order. */
export function elementsOf(store: Store, refs: readonly ElementRef[]): TaskElement[] {
  const found = new Map<string, TaskElement>();
  for (const typ of new Set(refs.map((each) => each.typ))) {
    const ids = refs.filter((each) => each.typ === typ).map(({ id }) => id);
    const rows = store.all<TaskElement>(
      `SELECT E.*, (SELECT K.name FROM vrk_categories K WHERE K.id = E.tech_id) AS category
       FROM server_elements E WHERE typ = ? AND id IN (SELECT value FROM json_each(?))`,
      typ,
      ids,
    );
    for (const row of rows) found.set(`${typ} ${row.id}`, row);
  }
  return refs.flatMap(({ typ, id }) => found.get(`${typ} ${id}`) ?? []);
}

/** The elements of a task in working order and as a tree, as devices get them. */
export const taskData = (store: Store, kind: TaskKind, elements: readonly TaskElement[]) =>
  JSON.stringify({
    secuency: elements.map(({ id, typ, name }) => ({ rid: String(id), typ, name })),
    objekte: TREES[kind](store, elements),
  });

type Tree = (store: Store, elements: readonly TaskElement[]) => unknown[];

const TREES: Readonly<Record<TaskKind, Tree>> = {
  raume: (store, elements) =>
    objectsOf(store, elements, (rooms) => ({
      geschosse: grouped(rooms, 'ref').map(([id, raume]) => ({
        id,
        name: nameOf(store, 'vrk_raumbuch', 'bezeichnung', id),
        raume: raume.map(node),
      })),
    })),
  anlagen: (store, elements) =>
    objectsOf(store, elements, (plant) => {
      const parts = plant.filter(({ typ }) => typ === 'teil');
      const anlagen = plant
        .filter(({ typ }) => typ === 'anlage')
        .map((anlage) => ({
          ...node(anlage),
          ...listed(
            'bauteile',
            parts.filter(({ ref }) => ref === anlage.id),
          ),
        }));
      const known = new Set(anlagen.map(({ id }) => id));
      return {
        ...(anlagen.length && { anlagen }),
        // the task leaves out their installation
        ...listed(
          'bauteile',
          parts.filter(({ ref }) => !known.has(ref)),
        ),
      };
    }),
  equipment: (store, elements) =>
    grouped(elements, 'objekt_id').flatMap(([objekt, items]) => {
      const id = objekt || -1;
      const name = objekt ? nameOf(store, 'vrk_objekte', 'kurzname', objekt) : 'Ohne Objekt';
      return [
        { id, name, level: 1, ref: 0 },
        ...items.map((item) => ({ ...node(item), level: 2, ref: id })),
      ];
    }),
  objekt: (_store, elements) => [
    { id: 1, name: 'Stadt Wernstadt', level: 1, ref: 0 },
    ...elements.map((element) => ({ ...node(element), level: 2, ref: 1 })),
  ],
};

const node = ({ id, name }: TaskElement) => ({ id, name });

/** A list that is left out where it would be empty. */
const listed = (name: string, elements: readonly TaskElement[]) =>
  elements.length ? { [name]: elements.map(node) } : {};

/** Objects with the buildings in which there is something to do. */
const objectsOf = (
  store: Store,
  elements: readonly TaskElement[],
  inside: (elements: readonly TaskElement[]) => object,
) =>
  grouped(elements, 'objekt_id').map(([objekt, inObject]) => ({
    kurzname: nameOf(store, 'vrk_objekte', 'kurzname', objekt),
    geb: grouped(inObject, 'geb_id').map(([id, inBuilding]) => ({
      name: nameOf(store, 'vrk_raumbuch_gebaeude', 'bezeichnung', id),
      trackid: id,
      ...inside(inBuilding),
    })),
  }));

const nameOf = (store: Store, table: string, column: string, id: number) =>
  store.first<{ name: string }>(`SELECT ${column} AS name FROM ${table} WHERE id = ?`, id)?.name ??
  '';

function grouped(
  elements: readonly TaskElement[],
  by: 'objekt_id' | 'geb_id' | 'ref',
): [number, TaskElement[]][] {
  const groups = new Map<number, TaskElement[]>();
  for (const element of elements)
    groups.set(element[by], [...(groups.get(element[by]) ?? []), element]);
  return [...groups];
}
