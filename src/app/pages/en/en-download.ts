import { inject, signal } from '@angular/core';

import { fetchMeters } from '../../services/meters/meter-delivery';
import { Server } from '../../services/server/call';
import type { DownloadKind } from '../../services/transfer/download/download-search';
import { type FoundRecord, foundRecords } from '../list/search/found-records';
import { moduleObjects, placeFields } from '../list/search/place-fields';
import { METER_STOCK, meterRow } from './en-stock';

/** In the order in which the server wants them; 0 is any building. */
type MeterFilter = {
  readonly objekt_id: number;
  readonly gebaeude_id: number;
  readonly bezeichnung: string;
  readonly e_datensammler: string;
};

/** The search for meters on the server and their download; the page opens and reads single ones. */
export function meterDownload(
  page: Required<Pick<DownloadKind<FoundRecord>, 'info' | 'act'>>,
): DownloadKind<FoundRecord, MeterFilter> {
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
    asksFirst: true,
    filter,
    fields: [
      ...placeFields(filter, moduleObjects('energie'), 'GENERAL.FM.selectobject'),
      { name: 'e_datensammler', label: 'ENERGIE.number', hint: '', text: true },
      { name: 'bezeichnung', label: 'ENERGIE.designation', hint: '', text: true },
    ],
    stock: METER_STOCK,
    lacks: ({ objekt_id }) => (objekt_id ? undefined : 'GENERAL.FM.pleaseselectobject'),
    choosesFirst: true,
    find: (wanted) => foundRecords(server, 'loadEnergie', wanted, meterRow),
    lock: 'energie',
    fetch: ([ids]) => fetchMeters(server, ids),
    ...page,
  };
}
