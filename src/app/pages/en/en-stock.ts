import { addIcons } from 'ionicons';
import { speedometerOutline } from 'ionicons/icons';

import { pathText } from '../../services/elements/path';
import { fetchMeters, meterDelivery } from '../../services/meters/meter-delivery';
import { type Meter, storedMeter } from '../../services/meters/meters';
import { meterOnServer } from '../../services/meters/server-meters.service';
import type { EntryRow } from '../list/rows/rows';
import type { ListedStock } from '../list/stock-page';

addIcons({ speedometerOutline });

interface MeterInList {
  readonly e_datensammler: string | null;
  readonly bezeichnung2: string | null;
}

/** What lists show of a meter, on the device and in a search on the server. */
export function meterRow(
  { e_datensammler, bezeichnung2 }: MeterInList,
  id: number,
  online_id: number,
): EntryRow {
  const path = pathText(bezeichnung2);
  return {
    id,
    online_id,
    title: e_datensammler || path,
    lines: e_datensammler ? [{ text: path }] : [],
    act: { icon: 'speedometer-outline', label: 'ENERGIE.read' },
    selected: false,
  };
}

/** All meters of the server on the device. */
export const METER_STOCK: ListedStock<Meter> = {
  element: 'energie',
  columns: ['e_datensammler'],
  building: 'geb_id',
  texts: {
    empty: 'ENERGIE.message1',
    online: 'ENERGIE.online',
    offline: 'ENERGIE.offline',
    downloadall: 'ENERGIE.downloadall',
    loading: 'ENERGIE.message18',
    storing: 'ENERGIE.message19',
    unsent: 'ENERGIE.message21',
    gone: 'ENERGIE.message22',
    unknown: 'ENERGIE.message3',
    shared: 'ENERGIE.message3',
    take: 'ENERGIE.message4',
  },
  filter: { objekt_id: 0, gebaeude_id: 0, bezeichnung2: '', e_datensammler: '', changed: 1 },
  fields: [
    { name: 'bezeichnung2', label: 'ENERGIE.designation', hint: '', text: true },
    { name: 'e_datensammler', label: 'ENERGIE.number', hint: '', text: true },
    { name: 'changed', label: 'ENERGIE.showonlymodified', hint: '', check: true },
  ],
  row: ({ id, online_id, ...record }) => meterRow(record as unknown as MeterInList, id, online_id),
  func: 'downloadEnergieAll',
  delivery: meterDelivery,
  stored: storedMeter,
  async onServer(server, { barcode, id, bezeichnung2 = '' }) {
    const found = await meterOnServer(server, barcode, id);
    // by its id alone the server doesn't say where it is
    return found && { ...found, bezeichnung2: found.bezeichnung2 ?? bezeichnung2 };
  },
  fetch: fetchMeters,
};
