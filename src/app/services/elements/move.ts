import { type Compilable, sql } from 'kysely';

import type { Db } from '../db/db.service';
import type { ColumnName } from '../db/schema';
import { among, type BatchElement, qb, type Statement } from '../db/statements';
import { setBezeichnung as setPaths } from '../equipment/equipment';
import { setBezeichnung } from '../meters/designation';
import { noteBeforeChange } from '../records/first-change';
import {
  type ElementKind,
  ELEMENTS,
  type ModuleKind,
  PLACE_KINDS,
  type PlaceKind,
  PLACES,
} from './kinds';
import { addNotes } from './notes';
import { WITH_OBJECT } from './references';
import { atRest, out } from './upload-state';

/** What lies in a building and has others in it. */
type Movable = 'raeume' | 'anlagen';

/** What can move. */
const PARTS = ['raeume', 'anlagen', 'teile'] as const;

interface Move {
  readonly kind: Movable;
  readonly id: number;
  readonly from: Spot;
  readonly to: Spot;
  /** Only the floor or the room is another one, if anything. */
  readonly inBuilding: boolean;
}

type Spot = NonNullable<Awaited<ReturnType<typeof placeOf>>>;
type Follow = (tx: Db, move: Move) => Promise<void>;
type Table<K extends ModuleKind> = (typeof ELEMENTS)[K]['table'];

/**
 * How the records of a kind follow the place that they name.
 * - `recorded`: beside it they name its object, and no floor.
 * - A function: they name more, and it changes that.
 * - `null`: they stay as they are.
 *
 * Whoever deletes a place reads what is recorded on it. Of the second ones he reads only where the place is new:
 * the server knows where the others are.
 */
const FOLLOWS = {
  stoerungen: 'recorded',
  mangel: 'recorded',
  ticket: 'recorded',
  massnahmen: null,
  equipment: moveEquipment,
  energie: moveMeters,
} satisfies {
  [K in ModuleKind]: Follow | null | ('geschoss' extends ColumnName<Table<K>> ? never : 'recorded');
};

const KINDS = Object.keys(FOLLOWS) as ModuleKind[];
export const RECORDED = KINDS.filter((kind) => FOLLOWS[kind] === 'recorded');
export const STOCK = KINDS.filter((kind) => typeof FOLLOWS[kind] === 'function');

type Moved = Readonly<Record<(typeof PARTS)[number], readonly number[]>>;

/**
 * Runs `store`, which may give a stored record another place. When that is in another building or
 * object, what belongs to the record goes along: the installations in the room, the components of the
 * installation, meters, what was recorded on any of them, and the photos. Equipment names its floor
 * too.
 */
export async function takeAlong<T>(
  tx: Db,
  kind: ElementKind,
  id: number,
  store: () => Promise<T>,
): Promise<T> {
  if (kind !== 'raeume' && kind !== 'anlagen') return store();
  const from = await placeOf(tx, kind, id);
  const stored = await store();
  const to = await placeOf(tx, kind, id);
  if (!from || !to) return stored;

  const { objekt_id, geb_id, raum_id } = to;
  const inBuilding = from.objekt_id === objekt_id && from.geb_id === geb_id;
  for (const follow of Object.values(FOLLOWS))
    if (typeof follow === 'function') await follow(tx, { kind, id, from, to, inBuilding });
  if (inBuilding) return stored;
  if (kind === 'raeume') await moveInstallations(tx, id, { objekt_id, geb_id });
  else await tx.query(moveComponents(id, raum_id));
  if (from.objekt_id !== objekt_id)
    await tx.querybatch(await toObject(tx, objekt_id, await moved(tx, kind, id)));
  return stored;
}

async function placeOf(tx: Db, kind: Movable, id: number) {
  const installation = qb
    .selectFrom('vrk_anlagen')
    .select(['objekt_id', 'geb_id', 'raum_id', sql<number>`0`.as('etage_id')])
    .where('id', '=', id);
  // a room's own building may be empty or old: its floor knows better
  const building = sql<number>`coalesce(nullif(F.gebaeude, 0), R.gebaeude, 0)`;
  const room = qb
    .selectFrom('vrk_raumbuch as R')
    .leftJoin('vrk_raumbuch as F', 'F.id', 'R.geschoss')
    .select(['R.objekt_id', building.as('geb_id'), 'R.id as raum_id', 'R.geschoss as etage_id'])
    .where('R.id', '=', id);
  return (await tx.query(kind === 'raeume' ? room : installation)).rows.at(0);
}

/** They wait for their upload then, except where data collection sends the whole object. */
async function moveInstallations(
  tx: Db,
  raum_id: number,
  place: { objekt_id: number; geb_id: number },
): Promise<void> {
  await noteBeforeChange(tx, 'anlagen', await idsOf(tx, lyingIn('vrk_anlagen', raum_id)));
  const inRoom = qb.updateTable('vrk_anlagen').where('raum_id', '=', raum_id);
  await tx.query(inRoom.set(place));
  const unmarked = lyingIn('vrk_anlagen', raum_id)
    .where('online_id', '>', 0)
    .where('in_bearbeitung', '=', 0)
    .where('objekt_id', 'not in', out);
  await tx.querybatch([
    // no form has asked the server for them, so they may be old
    addNotes('notLocked', 'anlagen', await idsOf(tx, unmarked)),
    inRoom.set({ in_bearbeitung: 1 }).where('objekt_id', 'in', atRest),
  ]);
}

/** An inventory finds it in its place, and what was counted of it too. */
async function moveEquipment(tx: Db, { kind, id, from, to, inBuilding }: Move): Promise<void> {
  const { objekt_id, geb_id: gebaeude_id, etage_id: geschoss } = to;
  if (kind !== 'raeume' || (inBuilding && from.etage_id === geschoss)) return;
  await noteBeforeChange(tx, 'equipment', await idsOf(tx, lyingIn('vrk_equipment', id)));
  const place = { objekt_id, gebaeude_id, geschoss };
  await tx.querybatch([
    qb
      .updateTable('vrk_equipment')
      .set({ ...place, in_bearbeitung: 1 })
      .where('raum_id', '=', id),
    setPaths('raum_id', id),
    qb.updateTable('vrk_equipment_inventur_detail').set(place).where('raum_id', '=', id),
    qb.updateTable('lokal_marks').set(place).where('raum_id', '=', id),
  ]);
}

/** Lists name them by their place. */
async function moveMeters(tx: Db, { kind, id, to, inBuilding }: Move): Promise<void> {
  if (inBuilding) return;
  const { objekt_id, geb_id } = to;
  const { raeume, anlagen } = await moved(tx, kind, id);
  const meters = qb
    .selectFrom('vrk_energie')
    .select('id')
    .where((row) =>
      row.or([row('raum_id', 'in', among(raeume)), row('anlage_id', 'in', among(anlagen))]),
    );
  const ids = await idsOf(tx, meters);
  await tx.querybatch([
    qb
      .updateTable('vrk_energie')
      .set({ objekt_id, geb_id, in_bearbeitung: 1 })
      .where('id', 'in', among(ids)),
    setBezeichnung('id', ids),
  ]);
}

/** Their rooms are in the building that was left; those without one are where the installation is. */
function moveComponents(anlage_id: number, raum_id: number | null) {
  const withRoom = qb
    .updateTable('vrk_anlagen_teile')
    .where('anlage_id', '=', anlage_id)
    .where('raum_id', '>', 0);
  return withRoom.set({ raum_id });
}

const lyingIn = (table: 'vrk_anlagen' | 'vrk_equipment', room: number) =>
  qb
    .selectFrom(table as 'vrk_anlagen')
    .select('id')
    .where('raum_id', '=', room);

async function moved(tx: Db, kind: Movable, id: number): Promise<Moved> {
  const anlagen = kind === 'anlagen' ? [id] : await idsOf(tx, lyingIn('vrk_anlagen', id));
  const components = qb
    .selectFrom('vrk_anlagen_teile')
    .select('id')
    .where('anlage_id', 'in', among<number | null>(anlagen));
  return { raeume: kind === 'raeume' ? [id] : [], anlagen, teile: await idsOf(tx, components) };
}

async function toObject(tx: Db, objekt_id: number, places: Moved): Promise<BatchElement[]> {
  const photos = (kind: ElementKind, ids: readonly number[]): Statement => ({
    sql: `UPDATE bilder_protokoll SET objekt_id = ? WHERE ${WITH_OBJECT}
      AND tp IN (SELECT value FROM json_each(?)) AND lokalid IN (SELECT value FROM json_each(?))`,
    parameters: [objekt_id, JSON.stringify(ELEMENTS[kind].bilder), JSON.stringify(ids)],
  });
  const changes: BatchElement[] = PARTS.map((part) => photos(part, places[part]));
  for (const kind of RECORDED) {
    const ids = await idsOf(tx, recordedOn(places, kind));
    const records = qb.updateTable(ELEMENTS[kind].table as 'vrk_stoerung');
    changes.push(records.set({ objekt_id }).where('id', 'in', among(ids)), photos(kind, ids));
  }
  return changes;
}

/** Selects the records of the kind that name one of the places, with their names. */
export function recordedOn(
  places: Partial<Record<PlaceKind, readonly number[]>>,
  kind: Exclude<ElementKind, 'zustandsbewertung'>,
): Statement {
  const { table, name } = ELEMENTS[kind];
  const columns = PLACE_KINDS.flatMap((part) =>
    PLACES[part].references
      .filter((column) => column.table === table)
      .map((column) => ({ ...column, ids: places[part] ?? [] })),
  );
  const named = columns.map(
    ({ fieldname, where = 'true' }) =>
      `${where} AND "${fieldname}" IN (SELECT value FROM json_each(?))`,
  );
  return {
    sql: `SELECT id, ${name} FROM ${table} WHERE ${named.join(' OR ')}`,
    parameters: columns.map(({ ids }) => JSON.stringify(ids)),
  };
}

async function idsOf(tx: Db, query: Compilable<{ id: number }> | Statement): Promise<number[]> {
  return (await tx.query<{ id: number }>(query)).rows.map(({ id }) => id);
}
