import { computed, inject, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { fetchEquipment } from '../../services/equipment/equipment-delivery';
import { Server } from '../../services/server/call';
import type { DownloadKind } from '../../services/transfer/download/download-search';
import { NO_OBJECT } from '../../services/transfer/download/stock-rows';
import { type FoundRecord, foundRecords } from '../list/search/found-records';
import { moduleObjects, noObject, placeFields } from '../list/search/place-fields';
import { EQUIPMENT_STOCK, equipmentRow } from './eq-stock';

type EquipmentFilter = {
  readonly objekt_id: number;
  readonly gebaeude_id: number;
  readonly text: string;
};

/** The search for equipment on the server and its download; the page opens single items. */
export function equipmentDownload(
  info: (row: FoundRecord) => unknown,
): DownloadKind<FoundRecord, EquipmentFilter> {
  const objekte = moduleObjects('lagerverwaltung');
  const server = inject(Server);
  const translate = inject(TranslateService);
  const filter = signal<EquipmentFilter>({ objekt_id: NO_OBJECT, gebaeude_id: 0, text: '' });
  return {
    titel: 'EQUIPMENT.download',
    empty: 'EQUIPMENT.message1',
    lists: ['EQUIPMENT.equipments'],
    ticksAll: true,
    asksFirst: true,
    filter,
    fields: [
      ...placeFields(
        filter,
        computed(() => [noObject(translate), ...objekte()]),
        'GENERAL.GENERAL.all',
      ),
      { name: 'text', label: 'EQUIPMENT.designation', hint: '', text: true },
    ],
    stock: EQUIPMENT_STOCK,
    find({ objekt_id, gebaeude_id, text }) {
      // the server has the two numbers the other way round
      const from = objekt_id === NO_OBJECT ? 0 : objekt_id || -1;
      const wanted = { objekt_id: from, gebaeude_id, text };
      return foundRecords(server, 'loadEq', wanted, equipmentRow);
    },
    lock: 'eq',
    fetch: ([ids]) => fetchEquipment(server, ids),
    info,
  };
}
