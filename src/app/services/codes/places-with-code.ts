import { sql } from 'kysely';

import type { Db } from '../db/db.service';
import { qb, type Query } from '../db/statements';
import { buildingOfRoom } from '../places/placed-rooms';

export interface PlaceWithCode {
  readonly id: number;
  readonly name: string | null;
  readonly objekt_id: number;
  /** The installation, or that of the component. */
  readonly anlage?: string;
  /** 0 for none. */
  readonly geb_id: number | null;
  /** Missing where the object has no such building on the device. */
  readonly building: string | null;
}

const building = sql<string | null>`iif(geb.id, ifnull(geb.bezeichnung, ''), NULL)`.as('building');
const roomsBuilding = sql<number | null>`iif(raum.geschoss, ${buildingOfRoom}, 0)`;

/** Floors too: their labels look the same. They are in no building here. */
const rooms = (code: string) =>
  qb
    .selectFrom('vrk_raumbuch as raum')
    .leftJoin('vrk_raumbuch as etage', 'etage.id', 'raum.geschoss')
    .leftJoin('vrk_raumbuch_gebaeude as geb', (on) =>
      on.on('geb.id', '=', roomsBuilding).onRef('geb.objekt_id', '=', 'raum.objekt_id'),
    )
    .select(['raum.id', 'raum.bezeichnung as name', 'raum.objekt_id'])
    .select([roomsBuilding.as('geb_id'), building])
    .where('raum.barcode', '=', code)
    .orderBy('raum.archiviert')
    .orderBy('raum.id');

const anlagen = qb
  .selectFrom('vrk_anlagen as anlage')
  .leftJoin('vrk_raumbuch_gebaeude as geb', (on) =>
    on.onRef('geb.id', '=', 'anlage.geb_id').onRef('geb.objekt_id', '=', 'anlage.objekt_id'),
  )
  .select(['anlage.name as anlage', 'anlage.objekt_id', 'anlage.geb_id', building])
  .orderBy('anlage.archiviert');

const installations = (code: string) =>
  anlagen
    .select(['anlage.id', 'anlage.name'])
    .where('anlage.barcode', '=', code)
    .orderBy('anlage.id');

const components = (code: string) =>
  anlagen
    .innerJoin('vrk_anlagen_teile as teil', 'teil.anlage_id', 'anlage.id')
    .select(['teil.id', 'teil.bezeichnung as name'])
    .where('teil.barcode', '=', code)
    .orderBy('teil.id');

const QUERIES = { anlage: installations, teil: components, raum: rooms } satisfies Record<
  string,
  (code: string) => Query<PlaceWithCode>
>;

/** What can carry a code. */
export type CodedPlace = keyof typeof QUERIES;
export const CODED = Object.keys(QUERIES) as CodedPlace[];

/**
 * The first one with this code, among the first of these kinds where there is any. What is in use goes
 * before what is archived.
 */
export async function placeWithCode(
  db: Db,
  code: string,
  kinds: Iterable<CodedPlace>,
): Promise<(PlaceWithCode & { readonly typ: CodedPlace }) | undefined> {
  for (const typ of kinds) {
    const place = (await db.query<PlaceWithCode>(QUERIES[typ](code))).rows.at(0);
    if (place) return { ...place, typ };
  }
  return undefined;
}
