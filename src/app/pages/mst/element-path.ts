/*
 * Works out where the elements of many records are, as names from the building downwards.
 * `elementPaths` gathers the ids of all records, reads the rows into maps with four queries, and
 * returns a synchronous function that puts together the path of one record from those maps.
 * Components are read first, because the installations that own them join the ids of a later
 * query.
 */
import { sql } from 'kysely';

import type { Db } from '../../services/db/db.service';
import { among, qb, type Query } from '../../services/db/statements';
import { placedRooms } from '../../services/places/placed-rooms';
import type { Placed } from './elements';

const buildings = qb
  .selectFrom('vrk_raumbuch_gebaeude as gebaeude')
  .select(['gebaeude.id', 'gebaeude.bezeichnung as name']);

const rooms = placedRooms
  .select(['raum.id', 'raum.bezeichnung as name'])
  .select('gebaeude.bezeichnung as building');

/**
 * Correlated with the installation `A` of the query around it, so it can't run alone.
 */
const roomsBuilding = placedRooms
  .select('gebaeude.id')
  .where('raum.id', '=', sql.ref<number>('A.raum_id'));

/** One that names no building stands in that of its room. */
const installations = qb
  .selectFrom('vrk_anlagen as A')
  .leftJoin('vrk_raumbuch_gebaeude as G', (on) =>
    on.on('G.id', '=', sql`ifnull(nullif(A.geb_id, 0), ${roomsBuilding})`),
  )
  .select(['A.id', 'A.name', 'G.bezeichnung as building']);

const components = qb
  .selectFrom('vrk_anlagen_teile as teil')
  .select(['teil.id', 'teil.bezeichnung as name', 'teil.anlage_id']);

/** As lists say it, such as "Raum – Altbau › Flur". */
export const withPath = (kind: string, path: readonly string[]) =>
  path.length ? `${kind}\u00a0– ${path.join('\u00a0› ')}` : kind;

/**
 * Reads once where the elements of these records are: names from the building down to the element itself, as far
 * as the device knows them.
 */
export async function elementPaths(
  db: Db,
  records: readonly Placed[],
): Promise<(record: Placed) => string[]> {
  // Keyed by id, so that each record later costs only lookups.
  const read = async <Row extends { id: number }>(query: Query<Row>) =>
    new Map((await db.query<Row>(query)).rows.map((row) => [row.id, row]));
  const ids = (column: keyof Placed) => records.map((record) => record[column] ?? 0);

  const teile = await read(components.where('teil.id', 'in', among(ids('teil_id'))));
  const owners = [...teile.values()].map((teil) => teil.anlage_id ?? 0);
  const [gebaeude, raeume, anlagen] = await Promise.all([
    read(buildings.where('gebaeude.id', 'in', among(ids('gebaeude_id')))),
    read(rooms.where('raum.id', 'in', among(ids('raum_id')))),
    read(installations.where('A.id', 'in', among([...ids('anlage_id'), ...owners]))),
  ]);
  // Knows only what was read for `records`; other records may get shorter paths.
  return ({ gebaeude_id, raum_id, anlage_id, teil_id }) => {
    const teil = teile.get(teil_id ?? 0);
    // An `anlage_id` of 0 gives way too: with `teil_id` 7 and component 7 in installation 3, this
    // looks up 3.
    const anlage = anlagen.get(anlage_id || (teil?.anlage_id ?? 0));
    const raum = raeume.get(raum_id ?? 0);
    const building = raum?.building || anlage?.building || gebaeude.get(gebaeude_id ?? 0)?.name;
    const inside = [raum, anlage, teil].filter((each) => each !== undefined);
    // Names above the element, without empty ones. For the room "Flur" in "Altbau", `inside` holds
    // only the room, so this is ["Altbau"] and the result ["Altbau", "Flur"].
    const above = [building, ...inside.slice(0, -1).map(({ name }) => name)].flatMap(
      (name) => name || [],
    );
    const own = inside.at(-1);
    // without a name it isn't the building
    return own && (own.name || above.length) ? [...above, own.name || '–'] : above;
  };
}
