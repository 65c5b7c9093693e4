import { type Expression, sql } from 'kysely';

import type { Db } from '../db/db.service';
import { among, qb } from '../db/statements';
import type { SelectGroup, SelectItem } from '../lists/search';
import { placedRooms } from './placed-rooms';

export interface Named {
  readonly id: number;
  readonly bezeichnung: string;
}

interface Item extends SelectItem {
  readonly id: number;
}

/** A room or an installation. */
export interface ListedPlace extends Item {
  /** `text` may say more. */
  readonly name: string;
  readonly tech_id: number;
  readonly geb_id: number;
  /** It is out of use. */
  readonly archived: boolean;
}

/** Made for the grouped select; the single select takes its items too. */
export interface Group<I extends Item = Item> extends SelectGroup {
  readonly id: number;
  readonly besch: I[];
  /** It is a floor that is out of use. */
  readonly archived?: boolean;
}

/** Which places are offered; without any of it, all of them. */
interface Offered {
  /** Those that the owner has already. */
  readonly without?: readonly number[];
  readonly categories?: readonly number[];
  readonly archived?: false;
}

interface OfCategories extends Offered {
  /** Also those that have no category: an evaluation has no questions about them. */
  readonly uncategorised?: true;
}

interface OfferedInstallations extends OfCategories {
  /** Those in one building, with 0 those in none that is here. Otherwise each names its building. */
  readonly geb_id?: number;
  /** What stands in place of the building where there is none. */
  readonly noBuilding?: string;
}

/** The buildings of an object. */
export async function getGebaeude(db: Db, objekt_id: number): Promise<Named[]> {
  const buildings = qb
    .selectFrom('vrk_raumbuch_gebaeude')
    .select(['id', sql<string>`ifnull(bezeichnung, '')`.as('bezeichnung')])
    .where('objekt_id', '=', objekt_id)
    .orderBy('bezeichnung');
  return (await db.query(buildings)).rows;
}

/** The building to begin with: the wanted one, else the only one; 0 for none. */
export function firstBuilding(buildings: readonly Named[], wanted: number): number {
  const only = buildings.length === 1 ? buildings[0].id : 0;
  return buildings.find(({ id }) => id === wanted)?.id ?? only;
}

/** The components of an installation. */
export async function getBauteile(db: Db, anlage_id: number): Promise<Named[]> {
  const components = qb
    .selectFrom('vrk_anlagen_teile')
    .select(['id', sql<string>`ifnull(bezeichnung, '')`.as('bezeichnung')])
    .where('anlage_id', '=', anlage_id)
    .orderBy('bezeichnung');
  return (await db.query(components)).rows;
}

const floorsOf = (geb_id: number) =>
  qb
    .selectFrom('vrk_raumbuch')
    .select('id')
    .where('gebaeude', '=', geb_id)
    .where('geschoss', '=', 0);

/** The floors of a building. Of those that are in none, `objekt_id` takes its own. */
export async function getEtagen(
  db: Db,
  geb_id: number,
  objekt_id = 0,
): Promise<(Named & Pick<StoredPlace, 'archiviert'>)[]> {
  const floors = floorsOf(geb_id).select(['bezeichnung', 'archiviert']).orderBy('bezeichnung');
  const own = !geb_id && objekt_id ? floors.where('objekt_id', '=', objekt_id) : floors;
  return (await db.query(own)).rows;
}

/** The floors of a building with their rooms. A floor without any is there too. */
export async function getRaume(
  db: Db,
  geb_id: number,
  offered: Offered = {},
): Promise<Group<ListedPlace>[]> {
  const inside = qb
    .selectFrom('vrk_raumbuch')
    .select(['id', 'bezeichnung as name', 'geschoss', 'tech_id', 'archiviert'])
    .where('geschoss', 'in', floorsOf(geb_id))
    .where(isOffered('vrk_raumbuch', offered))
    .orderBy('bezeichnung');
  const [floors, { rows }] = await Promise.all([getEtagen(db, geb_id), db.query(inside)]);
  const rooms = byKey(rows, ({ geschoss }) => geschoss);
  return floors.map(({ id, bezeichnung, archiviert }) => {
    const besch = (rooms.get(id) ?? []).map((room) => place({ ...room, geb_id }));
    return { ...group(id, bezeichnung, besch, bezeichnung), archived: !!archiviert };
  });
}

/**
 * One floor or room by itself, for where those of the building `geb_id` are offered: another one is named.
 * `missing` stands for a floor that isn't on the device.
 */
export async function getElsewhere(
  db: Db,
  id: number,
  { geb_id, missing }: { geb_id: number; missing: string },
): Promise<Group<ListedPlace>[]> {
  const { rows } = await db.query(
    placedRooms
      .select(['raum.id', 'raum.bezeichnung', 'raum.geschoss', 'raum.archiviert'])
      .select(['etage.id as etage_id', 'etage.bezeichnung as etage'])
      .select(['gebaeude.id as building_id', 'gebaeude.bezeichnung as building'])
      .where('raum.id', '=', id),
  );
  return rows.map((row) => {
    const building = row.building_id === geb_id ? '' : row.building;
    const text = (own: string | null) => [building, own].filter(Boolean).join(', ');
    const name = text(row.bezeichnung);
    if (!row.geschoss) return group(row.id, name, []);
    const floor = row.etage_id ? text(row.etage) : missing;
    const { archiviert } = row;
    return group(row.geschoss, floor, [place({ id, name, tech_id: 0, geb_id: 0, archiviert })]);
  });
}

/**
 * Those in one building of an object. With 0 those in none, and in one that isn't on the device: no other choice
 * would show what others have put there.
 */
export function inBuilding(objekt_id: number, geb_id: number): Expression<boolean> {
  const buildings = qb.selectFrom('vrk_raumbuch_gebaeude').where('objekt_id', '=', objekt_id);
  return geb_id
    ? sql<boolean>`geb_id = ${geb_id}`
    : sql<boolean>`geb_id NOT IN ${buildings.select('id')}`;
}

/** With their buildings and categories, which may have been deleted. */
const anlagenOf = (objekt_id: number, { uncategorised, ...offered }: OfCategories) =>
  qb
    .selectFrom('vrk_anlagen as a')
    .leftJoin('vrk_categories as c', 'c.id', 'a.tech_id')
    .leftJoin('vrk_raumbuch_gebaeude as g', (on) =>
      on.onRef('g.id', '=', 'a.geb_id').onRef('g.objekt_id', '=', 'a.objekt_id'),
    )
    .where('a.objekt_id', '=', objekt_id)
    .where(isOffered('a', offered))
    .$if(!uncategorised, (query) => query.where('c.id', 'is not', null));

/** Whether an object has installations in use, and none of them outside its buildings. */
export async function allInBuildings(
  db: Db,
  objekt_id: number,
  offered: Pick<OfCategories, 'uncategorised'> = {},
): Promise<boolean> {
  const lowest = sql<number | null>`min(ifnull(g.id, 0))`.as('building');
  const inUse = anlagenOf(objekt_id, { ...offered, archived: false });
  const { rows } = await db.query(inUse.select(lowest));
  return !!rows[0].building;
}

/** The installations of an object by category; those that have none come last. */
export async function getAnlagen(
  db: Db,
  objekt_id: number,
  { geb_id, noBuilding, ...offered }: OfferedInstallations = {},
): Promise<Group<ListedPlace>[]> {
  const { rows } = await db.query(
    anlagenOf(objekt_id, offered)
      .select(['a.id', 'a.name', 'a.geb_id', 'a.tech_id', 'a.archiviert'])
      .select(['c.id as kat_id', 'c.name as category', 'g.bezeichnung as building'])
      .$if(geb_id !== undefined, (query) => query.where(inBuilding(objekt_id, geb_id!)))
      .orderBy('c.pos', (order) => order.asc().nullsLast())
      .orderBy('a.name'),
  );
  const text = ({ name, ...row }: (typeof rows)[number]) => {
    const building = row.geb_id ? row.building : noBuilding;
    return building && geb_id === undefined ? `${name} (${building})` : name;
  };
  const categories = byKey(rows, ({ kat_id }) => kat_id ?? 0);
  return Array.from(categories, ([id, installations]) =>
    group(
      id,
      installations[0].category ?? '–',
      installations.map((row) => place(row, text(row))),
    ),
  );
}

/** The categories among those given that an element can have, by the category above them. */
export async function getKategorien(db: Db, katids: readonly number[]): Promise<Group[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_categories')
      .select(['id', 'name', 'level', 'ref'])
      .where('id', 'in', among(katids))
      .orderBy('pos')
      .orderBy('name'),
  );
  const level = (wanted: number) => rows.filter((row) => row.level === wanted);
  const choices = byKey(level(3), ({ ref }) => ref);
  return level(2).map(({ id, name }) => {
    const besch = (choices.get(id) ?? []).map((each) => ({
      id: each.id,
      text: each.name,
      beschsuche: each.name,
    }));
    return group(id, name, besch);
  });
}

/** Without what is out of use, except for the one that a record has already. */
export function inUse(groups: readonly Group<ListedPlace>[], chosen: number): Group<ListedPlace>[] {
  return groups.map(({ id, text, besch, beschsuche }) => {
    const left = besch.filter((each) => !each.archived || each.id === chosen);
    return group(id, text, left, beschsuche.startsWith(text) ? text : '');
  });
}

/** The item with this id, and the group that holds it. */
export function findIn<I extends Item>(
  groups: readonly Group<I>[],
  id: number,
): { item: I; group: Group<I> } | undefined {
  for (const group of groups) {
    const item = group.besch.find((each) => each.id === id);
    if (item) return { item, group };
  }
  return undefined;
}

function isOffered(
  table: string,
  { without = [], categories, archived }: Offered,
): Expression<boolean> {
  const column = (name: string) => sql.ref(`${table}.${name}`);
  const conditions = [sql`${column('id')} NOT IN ${among(without)}`];
  if (categories) conditions.push(sql`${column('tech_id')} IN ${among(categories)}`);
  if (archived === false) conditions.push(sql`${column('archiviert')} = 0`);
  return sql<boolean>`${sql.join(conditions, sql` AND `)}`;
}

export function byKey<T>(rows: readonly T[], key: (row: T) => number): Map<number, T[]> {
  const found = new Map<number, T[]>();
  for (const row of rows) {
    const same = found.get(key(row));
    if (same) same.push(row);
    else found.set(key(row), [row]);
  }
  return found;
}

interface StoredPlace extends Pick<ListedPlace, 'id' | 'name' | 'tech_id' | 'geb_id'> {
  readonly archiviert: number | null;
}

function place(row: StoredPlace, text = row.name): ListedPlace {
  const { id, name, tech_id, geb_id, archiviert } = row;
  const archived = !!archiviert;
  return { id, name, tech_id, geb_id, archived, text, beschsuche: name, besch: '' };
}

/** A search finds a group by its items; by its own name only where `search` begins with that. */
function group<I extends Item>(id: number, text: string, besch: I[], search = ''): Group<I> {
  const beschsuche = search + besch.map((item) => ` ${item.beschsuche}`).join('');
  return { id, text, besch, beschsuche };
}
