/*
 * Builds the flat node lists behind the tree: each function reads records of one object and turns
 * them into nodes that point to the one above by `ref`. The object and its buildings can be
 * elements themselves; otherwise buildings, groups and elements are listed together, and
 * `sheltered` or `withNoBuilding` adds a top node for what lies in no building. `isWanted` makes
 * the shared condition of the room, installation and component queries. Every node starts without
 * answers, so counts and colours have to be put in afterwards.
 */
import type { TranslateService } from '@ngx-translate/core';

import { type Expression, sql } from 'kysely';

import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { getGebaeude } from '../../places/groups';
import { sheltered, withNoBuilding } from './nodes';
import {
  buildingNode,
  categoryNode,
  componentNode,
  floorNode,
  installationNode,
  NO_BUILDING,
  roomNode,
  type TreeNode,
} from './tree-node';

/** Which rooms or installations of an object are evaluated. */
interface WantedElements {
  readonly objekt_id: number;
  /**
   * Left out, this sets no limit. An empty list is not the same: it still adds its condition.
   */
  readonly ids?: readonly number[];
  /**
   * Compared with `tech_id`, of rooms as well as of installations.
   */
  readonly categories?: readonly number[];
  /** Of those out of use only these; without it all. */
  readonly archived?: readonly number[];
  /** Those without a category have no questions. */
  readonly categorised?: boolean;
}

/** What to call what there is no record for. */
export interface TreeTexts {
  readonly nobuilding: string;
  readonly nocategory: string;
}

/**
 * `instant` doesn't wait: called before the translations are loaded, it gives back the keys, and
 * these would become names in the tree.
 */
export function treeTexts(translate: TranslateService): TreeTexts {
  return {
    nobuilding: translate.instant('GENERAL.FM.nobuilding'),
    nocategory: translate.instant('GENERAL.GENERAL.nocategory'),
  };
}

/** The object alone, as the element itself. */
export function objectTree(id: number, name: string): TreeNode[] {
  // `buildingNode` leaves `itemtyp` empty, which marks what only holds elements. It has to be set
  // after the spread, or the node could not be evaluated itself.
  return [{ ...buildingNode({ id, bezeichnung: name }), itemtyp: 'objekt_id' }];
}

/** Its buildings, as the elements themselves. */
export async function buildingTree(db: Db, objekt_id: number): Promise<TreeNode[]> {
  const buildings = await getGebaeude(db, objekt_id);
  return buildings.map((each) => ({ ...buildingNode(each), itemtyp: 'gebaeude_id' }));
}

/** All buildings of the object, with the wanted rooms on their floors. */
export async function roomTree(
  db: Db,
  wanted: WantedElements,
  { nobuilding }: TreeTexts,
): Promise<TreeNode[]> {
  // Floors are records of the same table. Only rooms with a floor above 0 are taken, as the floor
  // becomes their `ref`.
  const rooms = await db.query(
    qb
      .selectFrom('vrk_raumbuch')
      .select(['id', 'bezeichnung', 'tech_id', 'geschoss'])
      .where('geschoss', '>', 0)
      .where(isWanted('vrk_raumbuch', wanted))
      .orderBy('bezeichnung'),
  );
  // Floors come from the rooms found, each id once, so a floor without a wanted room is not in the
  // tree.
  const floors = await db.query(
    qb
      .selectFrom('vrk_raumbuch')
      .select(['id', 'bezeichnung', 'gebaeude'])
      .where('id', 'in', among([...new Set(rooms.rows.map(({ geschoss }) => geschoss))]))
      .orderBy('bezeichnung'),
  );
  const buildings = await getGebaeude(db, wanted.objekt_id);
  const nodes = [
    ...buildings.map(buildingNode),
    ...floors.rows.map((floor) => floorNode({ ...floor, gebaeude: floor.gebaeude ?? 0 })),
    ...rooms.rows.map(roomNode),
  ];
  // A floor without a building got 0 above, and one may name a building that is not in the list;
  // both move below the extra top node.
  return sheltered(nodes, nobuilding);
}

/** All buildings of the object, with the wanted installations by category. */
export async function installationTree(
  db: Db,
  wanted: WantedElements,
  { nobuilding, nocategory }: TreeTexts,
): Promise<TreeNode[]> {
  // The left join keeps installations whose category has no record; their group is then called
  // `nocategory`.
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_anlagen as A')
      .leftJoin('vrk_categories as C', 'C.id', 'A.tech_id')
      .select(['A.id', 'A.name', 'A.tech_id', 'A.geb_id', 'C.name as category'])
      .where(isWanted('A', wanted))
      .orderBy('C.pos')
      .orderBy('C.name')
      .orderBy('A.name'),
  );
  const buildings = await getGebaeude(db, wanted.objekt_id);
  const known = new Set(buildings.map(({ id }) => id));
  const groups = new Map<string, TreeNode>();
  // Groups get running ids in the order they first appear. Category 5 in building 1 becomes 1,
  // category 5 in building 2 becomes 2, and a further installation of category 5 in building 1
  // finds group 1 again. These ids hold only within this tree and are not ids of categories.
  const elements = rows.map(({ category, ...row }) => {
    // Unknown buildings are replaced before the key is made, so that all their installations of
    // one category share a single group.
    const geb_id = known.has(row.geb_id) ? row.geb_id : NO_BUILDING;
    const key = `${geb_id} ${row.tech_id}`;
    const group = groups.get(key) ?? {
      ...categoryNode(category ?? nocategory, row.tech_id, geb_id),
      id: groups.size + 1,
    };
    groups.set(key, group);
    return { ...installationNode({ ...row, geb_id }), ref: group.id };
  });
  return sheltered([...buildings.map(buildingNode), ...groups.values(), ...elements], nobuilding);
}

/** The same, with the components of the installations. */
export async function technicalTree(
  db: Db,
  wanted: WantedElements,
  texts: TreeTexts,
): Promise<TreeNode[]> {
  // Components refer to their installation by its id, which is the `id` of its node on level 3, so
  // both queries must use the same `wanted`.
  const installations = await installationTree(db, wanted, texts);
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_anlagen_teile as T')
      .innerJoin('vrk_anlagen as A', 'A.id', 'T.anlage_id')
      .select(['T.id', 'T.bezeichnung', 'A.id as anlage_id', 'A.tech_id'])
      .where(isWanted('A', wanted))
      .orderBy('T.bezeichnung'),
  );
  const components = rows.map(({ bezeichnung, ...row }) =>
    componentNode({ ...row, bezeichnung: bezeichnung ?? '' }),
  );
  // The top node for no building is added even when nothing lies in it; if `installationTree` has
  // already made one, it stays the only one.
  return [...withNoBuilding(installations, texts.nobuilding), ...components];
}

/** The floor of a room, as it stands in the tree. */
export async function floorOf(db: Db, room: TreeNode): Promise<TreeNode> {
  // The `ref` of a room node is the id of its floor, so this needs a node made by `roomNode` or
  // one already in the tree.
  const floors = qb.selectFrom('vrk_raumbuch').select(['id', 'bezeichnung', 'gebaeude']);
  const [floor] = (await db.query(floors.where('id', '=', room.ref))).rows;
  if (!floor) throw new Error(`No floor ${room.ref}`);
  return floorNode({ ...floor, gebaeude: floor.gebaeude ?? 0 });
}

/**
 * `table` must be the name or alias used in the query, such as `A`. The condition on the object is
 * always there, so the joined list is never empty.
 */
function isWanted(
  table: string,
  { objekt_id, ids, categories, archived, categorised }: WantedElements,
): Expression<boolean> {
  const column = (name: string) => sql.ref(`${table}.${name}`);
  const conditions = [sql`${column('objekt_id')} = ${objekt_id}`];
  if (ids) conditions.push(sql`${column('id')} IN ${among(ids)}`);
  if (categories) conditions.push(sql`${column('tech_id')} IN ${among(categories)}`);
  // The brackets matter: AND binds tighter than OR, and without them the listed ids would pass
  // whatever the other conditions say.
  if (archived)
    conditions.push(sql`(${column('archiviert')} = 0 OR ${column('id')} IN ${among(archived)})`);
  if (categorised) conditions.push(sql`${column('tech_id')} > 0`);
  return sql<boolean>`${sql.join(conditions, sql` AND `)}`;
}
