import type { Equipment } from '../../services/equipment/equipment';
import type { Place } from '../../services/places/place';
import type { Field } from '../record/record-kind';

export const FIELDS = {
  name: { column: 'bezeichnung', label: 'EQUIPMENT.designation', input: 'long' },
  maker: { column: 'hersteller', label: 'EQUIPMENT.manufacturer', input: 'text' },
  count: { column: 'anzahl', label: 'EQUIPMENT.count', input: 'whole' },
  remark: { column: 'anmerkung', label: 'EQUIPMENT.annotation', input: 'long' },
} as const satisfies Record<string, Field>;

const SHOWN = [
  'id',
  'rfid',
  'objekt_id',
  'gebaeude_id',
  'geschoss',
  'raum_id',
  'bezeichnung',
  'bezeichnung2',
  'barcode',
] as const;

/** What whoever opened the form goes on with. */
export type ShownEquipment = Pick<Equipment, (typeof SHOWN)[number]>;

export function shownOf(eq: Equipment): ShownEquipment {
  return Object.fromEntries(SHOWN.map((name) => [name, eq[name]])) as ShownEquipment;
}

export function placeOf({ objekt_id, gebaeude_id, geschoss, raum_id }: Equipment): Place {
  return { objekt_id, geb_id: gebaeude_id, etage_id: geschoss, raum_id };
}

/** The floor follows its room at once: an inventory asks where the item is, saved or not. */
export function movedTo({ objekt_id, geb_id, etage_id, raum_id }: Place): Partial<Equipment> {
  return { objekt_id, gebaeude_id: geb_id, geschoss: etage_id, raum_id };
}
