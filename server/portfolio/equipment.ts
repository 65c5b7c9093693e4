import type { Store } from '../store.ts';
import { day } from './day.ts';
import { code } from './records.ts';

/** What it is, who made it, in which object it is kept; 0 for what travels with the technicians. */
const EQUIPMENT = [
  ['Stehleiter 6 Stufen', 'Steigwerk', 1],
  ['Anlegeleiter 4 m', 'Steigwerk', 1],
  ['Bohrhammer', 'Norderpump', 2],
  ['Verlängerungskabel 25 m', 'Elmatik', 2],
  ["Messkoffer 'Lüftung'", 'Venturo', 0],
] as const;

export function addEquipment(store: Store): void {
  store.insertAll(
    'vrk_equipment',
    EQUIPMENT.map(([bezeichnung, hersteller, objekt_id], index) => ({
      bezeichnung,
      hersteller,
      objekt_id,
      objektlos: objekt_id ? 0 : 1,
      anzahl: 1,
      zustaendiger: 4,
      barcode: code(200_000_001 + index),
      erstellt_von: 6,
      erstellt_am: `${day(-200)} 10:00:00`,
    })),
  );
}
