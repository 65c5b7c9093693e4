import { sql } from 'kysely';

import { PLACE_KINDS, type PlaceKind } from './kinds';

/*
 * What the server has of the places here, and what goes up how. Whoever asks, asks here: these are
 * conditions for rows of their tables.
 */

/** The server doesn't know it. */
export const NEW = 'coalesce(online_id, 0) = 0';

const newOr = (changed: string) => `(${NEW} OR ${changed})`;
const MARKED = 'in_bearbeitung = 1';

/** New to the server or changed here, except in objects that are out: nothing is marked in these. */
export const UNSENT: Record<PlaceKind | 'equipment' | 'energie', string> = {
  objekte: NEW,
  gebaeude: NEW,
  // older versions have marked floors, which says nothing
  raeume: newOr(`(${MARKED} AND geschoss > 0)`),
  anlagen: newOr(MARKED),
  // a component that was changed marks its installation
  teile: newOr(`anlage_id IN (SELECT id FROM vrk_anlagen WHERE ${newOr(MARKED)})`),
  equipment: newOr(MARKED),
  energie: newOr(MARKED),
};

/** Equipment and meters that are only here because the whole stock is: no upload takes them along. */
export const RESTS_IN_STOCK = '(online = 0 AND in_bearbeitung = 0 AND online_id > 0)';

/** The id of the object that a place lies in. */
export const OBJECT_OF: Record<PlaceKind, string> = {
  objekte: 'id',
  gebaeude: 'objekt_id',
  raeume: 'objekt_id',
  anlagen: 'objekt_id',
  teile: '(SELECT A.objekt_id FROM vrk_anlagen A WHERE A.id = vrk_anlagen_teile.anlage_id)',
};

const objects = (out: 0 | 1) => `(SELECT id FROM vrk_objekte WHERE in_bearbeitung = ${out})`;

/** The objects that are out for data collection, also for statements of `qb`. */
export const OUT = objects(1);
export const out = sql.raw<number>(OUT);
/** The others: what changes in them goes up one by one. */
export const atRest = sql.raw<number>(objects(0));

/** It has an upload ahead, by itself or with its object: nothing may take its place before. */
export const AHEAD = Object.fromEntries(
  PLACE_KINDS.map((kind) => [kind, `(${UNSENT[kind]} OR ${OBJECT_OF[kind]} IN ${OUT})`]),
) as Record<PlaceKind, string>;

const changed = (which: string) =>
  `(online_id > 0 AND ${MARKED} AND ${which} AND objekt_id NOT IN ${OUT})`;

/** Known to the server and changed in a register. An object that is out is locked with all in it. */
export const CHANGED = { raeume: changed('geschoss > 0'), anlagen: changed('true') } as const;
