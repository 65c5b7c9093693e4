import type { ElementColumn } from '../checks/kinds';
import type { TrafficLight } from '../counts/traffic-light';

/**
 * An entry of the tree of elements that an evaluation page shows in its side menu. The same number can
 * stand on several levels.
 */
export interface TreeNode {
  id: number;
  /** As it is shown. */
  name: string;
  /** Id of the node above it; 0 on top, and until the page has found it. */
  ref: number;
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

interface Component {
  readonly id: number;
  readonly bezeichnung: string;
  readonly anlage_id: number;
  /** The installation's. */
  readonly tech_id: number;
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

/** It is asked what its installation is, whatever category it has itself. */
export function componentNode({ id, bezeichnung, anlage_id, tech_id }: Component): TreeNode {
  return {
    ...NEW,
    id,
    name: bezeichnung,
    ref: anlage_id,
    level: 4,
    tech_id,
    app: 0,
    itemtyp: 'teil_id',
  };
}
