import { sql } from 'kysely';

import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { PLACES } from '../../elements/kinds';
import { atRest, NEW } from '../../elements/upload-state';

type Kind = 'anlagen' | 'raeume';

export interface Chosen {
  readonly id: number;
  /** 0 for one that the server doesn't know yet. */
  readonly online_id: number;
}

const table = (kind: Kind) => PLACES[kind].table as 'vrk_anlagen';

/** The records, each with the name of its object where the server doesn't know that yet. */
export async function chosenRecords(
  db: Db,
  kind: Kind,
  ids: readonly number[],
): Promise<(Chosen & { newObject: string | null })[]> {
  const { rows } = await db.query(
    qb
      .selectFrom(`${table(kind)} as P`)
      .leftJoin('vrk_objekte as O', (join) =>
        join.onRef('O.id', '=', 'P.objekt_id').on('O.online_id', '=', 0),
      )
      .select(['P.id', 'P.online_id', 'O.kurzname as newObject'])
      .where('P.id', 'in', among(ids))
      .orderBy('P.id'),
  );
  return rows;
}

/**
 * Floors have no mark and stand in no list: new ones go up with any room. Those of objects that are
 * out for data collection go up with their object.
 */
export async function newFloors(db: Db): Promise<(Chosen & { bezeichnung: string })[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_raumbuch')
      .select(['id', 'online_id', 'bezeichnung'])
      .where('geschoss', '=', 0)
      .where(sql.raw<boolean>(NEW))
      .where('archiviert', '=', 0)
      .where('objekt_id', 'in', atRest)
      .orderBy('id'),
  );
  return rows;
}

export async function componentsOf(db: Db, anlagenids: readonly number[]): Promise<Chosen[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_anlagen_teile')
      .select(['id', 'online_id'])
      .where('anlage_id', 'in', among<number | null>(anlagenids))
      .orderBy('id'),
  );
  return rows;
}

/** Those that nobody works on any more. What was changed during the upload keeps its mark. */
export async function unmarked(db: Db, kind: Kind, ids: readonly number[]): Promise<number[]> {
  const { rows } = await db.query(
    qb
      .selectFrom(table(kind))
      .select('id')
      .where('id', 'in', among(ids))
      .where('in_bearbeitung', '=', 0),
  );
  return rows.map(({ id }) => id);
}
