import { sql } from 'kysely';

import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { out } from '../../../services/elements/upload-state';
import { sortItems } from '../../../services/lists/lists';
import type { CardPlace } from '../forms/place-card.component';

interface Listed {
  /** The server may have it already, though it didn't say so. */
  readonly unclear?: boolean;
}

export type Gebaeude = CardPlace & Listed;

export interface Etage extends Listed {
  readonly id: number;
  readonly online_id: number;
  readonly gebaeude: number | null;
  readonly name: string;
}

/** The buildings of all objects that are out for data collection, by name. */
export async function loadGebaeude(db: Db): Promise<Gebaeude[]> {
  const buildings = qb
    .selectFrom('vrk_raumbuch_gebaeude')
    .select(['id', 'online_id', 'bilder'])
    .select(sql<number>`objekt_id`.as('objekt_id'))
    .select(sql<string>`ifnull(bezeichnung, '')`.as('name'))
    .where('objekt_id', 'in', out);
  return sortItems((await db.query(buildings)).rows, 'name', true);
}

/** Their floors, by name. */
export async function loadEtagen(db: Db): Promise<Etage[]> {
  const floors = qb
    .selectFrom('vrk_raumbuch')
    .select(['id', 'online_id', 'gebaeude', 'bezeichnung as name'])
    .where('geschoss', '=', 0)
    .where('objekt_id', 'in', out);
  return sortItems((await db.query(floors)).rows, 'name', true);
}
