import { computed, inject, signal } from '@angular/core';

import { meterDelivery, sentMeters } from '../../services/meters/meter-delivery';
import { Server } from '../../services/server/call';
import { SharedService } from '../../services/shared/shared.service';
import type { DownloadKind, Found } from '../../services/transfer/download-search';
import type { StockKind } from '../../services/transfer/stock.service';
import { placeFields } from '../list/place-fields';
import type { EntryRow } from '../list/rows';
import { type MeterInList, meterRow } from './en-stock';

/** In the order in which the server wants them; 0 is any building. */
type MeterFilter = {
  readonly objekt_id: number;
  readonly gebaeude_id: number;
  readonly bezeichnung: string;
  readonly e_datensammler: string;
};

/** A meter in the results, which opens by its code. */
export interface FoundMeter extends Found, EntryRow {
  readonly id: number;
  readonly barcode: string | null;
  selected: boolean;
}

type Reply = MeterInList & Pick<FoundMeter, 'barcode'> & { readonly id: number | string };

/** The objects that have meters. Call it where the page is made. */
export function meterObjects() {
  const { objekte } = inject(SharedService);
  return computed(() => objekte().filter(({ module }) => module?.includes('energie')));
}

/** The search for meters on the server and their download; the page opens and reads single ones. */
export function meterDownload(
  stock: StockKind,
  page: Required<Pick<DownloadKind<FoundMeter>, 'info' | 'act'>>,
): DownloadKind<FoundMeter, MeterFilter> {
  const server = inject(Server);
  const filter = signal<MeterFilter>({
    objekt_id: 0,
    gebaeude_id: 0,
    bezeichnung: '',
    e_datensammler: '',
  });
  return {
    titel: 'ENERGIE.datacollectordownload',
    empty: 'ENERGIE.message1',
    lists: ['ENERGIE.datacollector'],
    ticksAll: true,
    filter,
    fields: [
      ...placeFields(filter, meterObjects(), 'GENERAL.FM.selectobject'),
      { name: 'e_datensammler', label: 'ENERGIE.number', hint: '', text: true },
      { name: 'bezeichnung', label: 'ENERGIE.designation', hint: '', text: true },
    ],
    stock,
    lacks: ({ objekt_id }) => (objekt_id ? undefined : 'GENERAL.FM.pleaseselectobject'),
    async find(wanted) {
      const { eq } = await server.call<{ eq?: Reply[] | null }>('loadEnergie', wanted, {
        mayLack: ['eq'],
      });
      return (eq ?? []).map((meter) => {
        const id = Number(meter.id);
        return { ...meterRow(meter, id, id), id, barcode: meter.barcode, list: 0 };
      });
    },
    fetch: async ([ids]) => meterDelivery(await sentMeters(server, ids)),
    ...page,
  };
}
