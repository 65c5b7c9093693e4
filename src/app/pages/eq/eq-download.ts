import { computed, inject, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { fetchEquipment } from '../../services/equipment/equipment-delivery';
import { Server } from '../../services/server/call';
import { SharedService } from '../../services/shared/shared.service';
import type { DownloadKind, Found } from '../../services/transfer/download-search';
import { NO_OBJECT } from '../../services/transfer/stock-rows';
import type { StockKind } from '../../services/transfer/stock.service';
import { noObject, placeFields } from '../list/place-fields';
import type { EntryRow } from '../list/rows';
import { equipmentRow, type ListedEquipment } from './eq-stock';

type EquipmentFilter = {
  readonly objekt_id: number;
  readonly gebaeude_id: number;
  readonly text: string;
};

/** An item in the results, which opens by its code. */
export interface FoundEquipment extends Found, EntryRow {
  readonly id: number;
  readonly barcode: string | null;
  selected: boolean;
}

type Reply = ListedEquipment & Pick<FoundEquipment, 'barcode'> & { readonly id: number | string };

/** The objects that have equipment. Call it where the page is made. */
export function equipmentObjects() {
  const { objekte } = inject(SharedService);
  return computed(() => objekte().filter(({ module }) => module?.includes('lagerverwaltung')));
}

/** The search for equipment on the server and its download; the page opens single items. */
export function equipmentDownload(
  stock: StockKind,
  info: (row: FoundEquipment) => unknown,
): DownloadKind<FoundEquipment, EquipmentFilter> {
  const objekte = equipmentObjects();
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
    stock,
    async find({ objekt_id, gebaeude_id, text }) {
      // the server has the two numbers the other way round
      const from = objekt_id === NO_OBJECT ? 0 : objekt_id || -1;
      const { eq } = await server.call<{ eq?: Reply[] | null }>(
        'loadEq',
        { objekt_id: from, gebaeude_id, text },
        { mayLack: ['eq'] },
      );
      return (eq ?? []).map((item) => {
        const id = Number(item.id);
        return { ...equipmentRow(item, id, id), id, barcode: item.barcode, list: 0 };
      });
    },
    fetch: ([ids]) => fetchEquipment(server, ids),
    info,
  };
}
