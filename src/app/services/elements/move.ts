import { type Compilable, sql } from 'kysely';

import type { Db } from '../db/db.service';
import { among, type BatchElement, qb, type Statement } from '../db/statements';
import { setBezeichnung as setPaths } from '../equipment/equipment';
import { setBezeichnung } from '../meters/designation';
import { noteBeforeChange } from '../records/first-change';
import { type ElementKind, ELEMENTS, PLACE_KINDS, type PlaceKind, PLACES } from './kinds';
import { addNotes } from './notes';
import { WITH_OBJECT } from './references';
import { atRest, out } from './upload-state';

/** What lies in a building and has others in it. */
type Movable = 'raeume' | 'anlagen';

/** What can move. */
const PARTS = ['raeume', 'anlagen', 'teile'] as const;

/**
 * What a kind is to the places that its records name.
 * - `recorded`: it follows them to another object, and whoever deletes one reads what is recorded on it
 * - `stock`: the same, but `takeAlong` moves it by a way of its own, and the server knows where it is unless
 *   the place is new
 * - `null`: it stays as it is
 */
const ON_PLACES = {
  stoerungen: 'recorded',
  mangel: 'recorded',
  ticket: 'recorded',
  massnahmen: null,
  equipment: 'stock',
  energie: 'stock',
  zustandsbewertung: null,
} as const satisfies Record<Exclude<ElementKind, PlaceKind>, 'recorded' | 'stock' | null>;

type OnPlaces = typeof ON_PLACES;
const kindsThatAre = <Word extends 'recorded' | 'stock'>(word: Word) =>
  Object.entries(ON_PLACES).flatMap(([kind, is]) => (is === word ? kind : [])) as {
    [K in keyof OnPlaces]: OnPlaces[K] extends Word ? K : never;
  }[keyof OnPlaces][];

export const RECORDED = kindsThatAre('recorded');
export const STOCK = kindsThatAre('stock');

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

  const { objekt_id, geb_id, etage_id, raum_id } = to;
  const stays = from.objekt_id === objekt_id && from.geb_id === geb_id;
  if (kind === 'raeume' && !(stays && from.etage_id === etage_id)) {
    await noteBeforeChange(tx, 'equipment', await idsOf(tx, lyingIn('vrk_equipment', id)));
    await tx.querybatch(moveEquipment(id, { objekt_id, gebaeude_id: geb_id, geschoss: etage_id }));
  }
  if (stays) return stored;
  if (kind === 'raeume')
    await noteBeforeChange(tx, 'anlagen', await idsOf(tx, lyingIn('vrk_anlagen', id)));
  if (kind === 'raeume') await moveInstallations(tx, id, { objekt_id, geb_id });
  else await tx.query(moveComponents(id, raum_id));
  await tx.querybatch(await moveMeters(tx, await moved(tx, kind, id), { objekt_id, geb_id }));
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
function moveEquipment(
  raum_id: number,
  place: { objekt_id: number; gebaeude_id: number; geschoss: number },
): BatchElement[] {
  return [
    qb
      .updateTable('vrk_equipment')
      .set({ ...place, in_bearbeitung: 1 })
      .where('raum_id', '=', raum_id),
    setPaths('raum_id', raum_id),
    qb.updateTable('vrk_equipment_inventur_detail').set(place).where('raum_id', '=', raum_id),
    qb.updateTable('lokal_marks').set(place).where('raum_id', '=', raum_id),
  ];
}

/** Lists name them by their place. */
async function moveMeters(
  tx: Db,
  { raeume, anlagen }: Moved,
  place: { objekt_id: number; geb_id: number },
): Promise<BatchElement[]> {
  const meters = qb
    .selectFrom('vrk_energie')
    .select('id')
    .where((row) =>
      row.or([row('raum_id', 'in', among(raeume)), row('anlage_id', 'in', among(anlagen))]),
    );
  const ids = await idsOf(tx, meters);
  return [
    qb
      .updateTable('vrk_energie')
      .set({ ...place, in_bearbeitung: 1 })
      .where('id', 'in', among(ids)),
    setBezeichnung('id', ids),
  ];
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
