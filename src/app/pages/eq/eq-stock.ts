import { addIcons } from 'ionicons';
import { createOutline } from 'ionicons/icons';

import type { SqlValue } from '../../services/db/statements';
import { nameAndPlace } from '../../services/elements/path';
import {
  type Equipment,
  equipmentOnServer,
  storedEquipment,
} from '../../services/equipment/equipment';
import {
  equipmentStockDelivery,
  fetchEquipment,
} from '../../services/equipment/equipment-delivery';
import type { EntryRow } from '../list/rows/rows';
import type { ListedStock } from '../list/stock-page';

addIcons({ createOutline });

interface ListedEquipment {
  readonly bezeichnung2: string | null;
  readonly barcode: string | null;
  readonly anzahl: SqlValue;
  readonly hersteller: string | null;
}

/** What lists show of an item, on the device and in a search on the server. */
export function equipmentRow(
  { bezeichnung2, barcode, anzahl, hersteller }: ListedEquipment,
  id: number,
  online_id: number,
): EntryRow {
  const [title, place] = nameAndPlace(bezeichnung2, barcode);
  return {
    id,
    online_id,
    title,
    lines: [
      ...(place ? [{ text: place }] : []),
      { label: 'EQUIPMENT.count', text: `${anzahl}` },
      ...(hersteller ? [{ label: 'EQUIPMENT.manufacturer', text: hersteller }] : []),
    ],
    selected: false,
  };
}

/** All equipment of the server on the device. */
export const EQUIPMENT_STOCK: ListedStock<Equipment> = {
  element: 'equipment',
  columns: ['barcode', 'anzahl', 'hersteller'],
  building: 'gebaeude_id',
  texts: {
    empty: 'EQUIPMENT.message1',
    online: 'EQUIPMENT.online',
    offline: 'EQUIPMENT.offline',
    downloadall: 'EQUIPMENT.downloadall',
    loading: 'EQUIPMENT.message15',
    storing: 'EQUIPMENT.message16',
    unsent: 'EQUIPMENT.message13',
    gone: 'EQUIPMENT.message14',
    unknown: 'EQUIPMENT.message2',
    shared: 'EQUIPMENT.sharedcode',
    take: 'EQUIPMENT.message3',
  },
  neededBy: { table: 'vrk_equipment_inventur', text: 'EQUIPMENT.message21' },
  filter: { objekt_id: 0, gebaeude_id: 0, bezeichnung2: '', changed: 1 },
  fields: [
    { name: 'bezeichnung2', label: 'EQUIPMENT.designation', hint: '', text: true },
    { name: 'changed', label: 'EQUIPMENT.showonlymodified', hint: '', check: true },
  ],
  row: ({ id, online_id, ...record }) =>
    equipmentRow(record as unknown as ListedEquipment, id, online_id),
  func: 'downloadEqAll',
  delivery: equipmentStockDelivery,
  complete: true,
  stored: storedEquipment,
  onServer: (server, { barcode, ...wanted }) => equipmentOnServer(server, barcode, wanted),
  fetch: fetchEquipment,
};
