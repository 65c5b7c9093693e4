import type { PlaceKind } from './kinds';

const out = 'SELECT id FROM vrk_objekte WHERE in_bearbeitung = 1';
const inside = `online_id = 0 OR objekt_id IN (${out})`;
const changedPlant = `${inside} OR in_bearbeitung = 1`;

/**
 * Objects that are out for data collection and all that lies in them; what was changed in the
 * registers, which the server may not have taken; and what it still doesn't know.
 */
export const COLLECTED: Record<PlaceKind, string> = {
  objekte: 'online_id = 0 OR in_bearbeitung = 1',
  gebaeude: inside,
  // older versions have marked floors, which says nothing
  raeume: `${inside} OR (in_bearbeitung = 1 AND geschoss > 0)`,
  anlagen: changedPlant,
  teile: `online_id = 0 OR anlage_id IN (SELECT id FROM vrk_anlagen WHERE ${changedPlant})`,
};
