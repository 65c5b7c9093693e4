import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { sortItems } from '../../../services/lists/lists';

export interface Etage {
  readonly id: number;
  /** What the list filters by. */
  readonly etage_id: number;
  /** 0 while the server doesn't know it. */
  readonly online_id: number;
  readonly name: string;
}

export interface Raum {
  readonly id: number;
  readonly online_id: number;
  readonly name: string;
  readonly tech_id: number;
  /** Its floor. */
  readonly parent: number;
}

export interface Elemente {
  readonly etagen: readonly Etage[];
  readonly raeume: readonly Raum[];
}

/** The floors of a building and the rooms on them, each by name. */
export async function loadElemente(db: Db, gebaeude: number): Promise<Elemente> {
  const there = qb
    .selectFrom('vrk_raumbuch')
    .where('geschoss', '=', 0)
    .where('gebaeude', '=', gebaeude);
  const floors = there.select(['id', 'id as etage_id', 'online_id', 'bezeichnung as name']);
  const rooms = qb
    .selectFrom('vrk_raumbuch')
    .select(['id', 'online_id', 'bezeichnung as name', 'tech_id', 'geschoss as parent'])
    .where('geschoss', 'in', there.select('id'))
    .where('archiviert', '=', 0);
  return {
    etagen: sortItems((await db.query(floors)).rows, 'name', true),
    raeume: sortItems((await db.query(rooms)).rows, 'name', true),
  };
}
