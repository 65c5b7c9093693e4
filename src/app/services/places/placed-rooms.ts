import { sql } from 'kysely';

import { qb } from '../db/statements';

/**
 * Rooms and floors with where they are. The building is that of the floor: the room's own may be empty or old,
 * and counts only where its floor doesn't name one, or isn't on the device.
 */
export const placedRooms = qb
  .selectFrom('vrk_raumbuch as raum')
  .leftJoin('vrk_raumbuch as etage', 'etage.id', 'raum.geschoss')
  .leftJoin('vrk_raumbuch_gebaeude as gebaeude', (on) =>
    on.on('gebaeude.id', '=', sql`ifnull(nullif(etage.gebaeude, 0), raum.gebaeude)`),
  );
