import type { Equipment } from '../../services/equipment/equipment';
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
