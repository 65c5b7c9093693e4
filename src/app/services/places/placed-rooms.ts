import { sql } from 'kysely';

import { qb } from '../db/statements';

/**
 * The building of a room is that of its floor: its own may be empty or old, and counts only where the floor doesn't
 * name one, or isn't on the device.
 */
export const buildingOfRoom = sql<number | null>`ifnull(nullif(etage.gebaeude, 0), raum.gebaeude)`;

/** Rooms and floors with where they are. */
export const placedRooms = qb
  .selectFrom('vrk_raumbuch as raum')
  .leftJoin('vrk_raumbuch as etage', 'etage.id', 'raum.geschoss')
  .leftJoin('vrk_raumbuch_gebaeude as gebaeude', (on) => on.on('gebaeude.id', '=', buildingOfRoom));
