import type { ElementColumn } from '../evaluation/kinds';
import type { TrafficLight } from '../tools/traffic-light';

/**
 * An entry of the tree of elements that an evaluation page shows in its side menu. In the technical
 * evaluation of a service check its ids are texts, because buildings, categories and installations
 * stand side by side there.
 */
export interface TreeNode {
  id: number | string;
  /** As it is shown. */
  name: string;
  /** Id of the node above it; 0 on top, and until the page has found it. */
  ref: number | string;
  /** 1 building, 2 floor or category, 3 room or installation, 4 component. */
  level: number;
  /** Questions, the deactivated ones among them, and the answered ones. */
  total: number;
  disf: number;
  count: number;
  cls: TrafficLight;
  /** Category; 0 on floors, -1 on buildings. */
  tech_id: number;
  /** Building of an installation; 0 elsewhere. */
  app?: number;
  /** The column by which answers name it; empty for what only holds elements. */
  itemtyp: ElementColumn | '';
  /** False while the search of the side menu hides it. */
  show: boolean;
  /** Id of the building's node, where ids are texts. */
  geb_id?: string;
  /** Id of the record behind a text id. */
  idreal?: number;
}

/** Nothing is answered yet. */
const NEW = { total: 0, disf: 0, count: 0, cls: 'rc', show: true } as const;

interface Floor {
  readonly id: number;
  readonly bezeichnung: string;
  readonly gebaeude: number;
}

interface Room {
  readonly id: number;
  readonly bezeichnung: string;
  readonly geschoss: number;
  readonly tech_id: number;
}

interface Installation {
  readonly id: number;
  readonly name: string;
  readonly tech_id: number;
  readonly geb_id: number;
}

/** 0 for what lies in no building. */
export const NO_BUILDING = 0;

export function buildingNode({ id, bezeichnung }: Pick<Floor, 'id' | 'bezeichnung'>): TreeNode {
  return { ...NEW, id, name: bezeichnung, ref: 0, level: 1, tech_id: -1, app: 0, itemtyp: '' };
}

/** The installations of one category in one building. Its id is given where it joins a tree. */
export function categoryNode(name: string, tech_id: number, geb_id: number): TreeNode {
  return { ...NEW, id: 0, name, ref: geb_id, level: 2, tech_id, app: 0, itemtyp: '' };
}

export function floorNode({ id, bezeichnung, gebaeude }: Floor): TreeNode {
  return {
    ...NEW,
    id,
    name: bezeichnung,
    ref: gebaeude,
    level: 2,
    tech_id: 0,
    app: 0,
    itemtyp: '',
  };
}

export function roomNode({ id, bezeichnung, geschoss, tech_id }: Room): TreeNode {
  return {
    ...NEW,
    id,
    name: bezeichnung,
    ref: geschoss,
    level: 3,
    tech_id,
    app: 0,
    itemtyp: 'raum_id',
  };
}

/** The page puts it below the category of its building. */
export function installationNode({ id, name, tech_id, geb_id }: Installation): TreeNode {
  return { ...NEW, id, name, ref: 0, level: 3, tech_id, app: geb_id, itemtyp: 'anlage_id' };
}

/** The same for the technical evaluation of a service check. */
export function technicalNode({ id, name, tech_id, geb_id }: Installation): TreeNode {
  return {
    ...NEW,
    id: `anlageid_${id}`,
    name,
    ref: `katid_${tech_id}_${geb_id}`,
    level: 3,
    tech_id,
    itemtyp: 'anlage_id',
    geb_id: `gebid_${geb_id}`,
    idreal: id,
  };
}
