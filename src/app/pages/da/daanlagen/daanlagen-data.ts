import { sql } from 'kysely';

import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import type { Choice } from '../../../services/lists/search';
import { getEtagen, inBuilding } from '../../../services/places/groups';
import type { Where } from '../building/building-list.service';

export interface Anlage {
  readonly id: number;
  /** 0 for one that the server doesn't know yet. */
  readonly online_id: number;
  readonly name: string;
  readonly tech_id: number;
  /** The floor of its room; null without a room. */
  readonly etage_id: number | null;
}

export interface Bauteil {
  readonly id: number;
  readonly online_id: number;
  readonly name: string;
  /** Its installation. */
  readonly parent: number;
}

export interface Elemente {
  /** The floors of the building. */
  readonly etagen: readonly Choice[];
  readonly anlagen: readonly Anlage[];
  readonly bauteile: readonly Bauteil[];
}

/**
 * The installations of a building by category and name, with all their components. Only what the
 * list shows and filters by: there may be tens of thousands.
 */
export async function loadElemente(db: Db, { objekt_id, geb_id }: Where): Promise<Elemente> {
  const there = qb
    .selectFrom('vrk_anlagen as anlage')
    .where('anlage.objekt_id', '=', objekt_id)
    .where(inBuilding(objekt_id, geb_id))
    .where('anlage.archiviert', '=', 0);
  const anlagen = there
    .innerJoin('vrk_categories as kategorie', 'kategorie.id', 'anlage.tech_id')
    .leftJoin('vrk_raumbuch as raum', 'raum.id', 'anlage.raum_id')
    .select(['anlage.id', 'anlage.online_id', 'anlage.name', 'anlage.tech_id'])
    .select('raum.geschoss as etage_id')
    .orderBy('kategorie.name', (name) => name.collate('nocase'))
    .orderBy('kategorie.name')
    .orderBy('anlage.name');
  const bauteile = there
    .innerJoin('vrk_anlagen_teile as teil', 'teil.anlage_id', 'anlage.id')
    .select(['teil.id', 'teil.online_id', 'anlage.id as parent'])
    .select(sql<string>`ifnull(teil.bezeichnung, '')`.as('name'))
    .orderBy('teil.bezeichnung', (name) => name.collate('nocase'));
  const etagen = geb_id ? await getEtagen(db, geb_id) : [];
  return {
    etagen: etagen.map(({ id, bezeichnung }) => ({ id, name: bezeichnung })),
    anlagen: (await db.query(anlagen)).rows,
    bauteile: (await db.query(bauteile)).rows,
  };
}
