import { inject, signal } from '@angular/core';

import { fetchInventories } from '../../services/inventories/delivery';
import { Server } from '../../services/server/call';
import type { DownloadKind, Found } from '../../services/transfer/download/download-search';
import type { EntryRow } from '../list/rows/rows';
import { objectField } from '../record/search-fields';

/** In the order in which the server wants them; 0 is any object. */
type InventoryFilter = { readonly objekt_id: number; readonly text: string };

interface Reply {
  readonly id: number | string;
  readonly bezeichnung: string | null;
  readonly oname: string | null;
}

/** The search for inventories on the server and their download. Call it where the page is made. */
export function inventoryDownload(): DownloadKind<Found & EntryRow, InventoryFilter> {
  const server = inject(Server);
  return {
    titel: 'INVENTORY.download',
    empty: 'INVENTORY.message1',
    lists: ['INVENTORY.inventories'],
    asksFirst: true,
    filter: signal<InventoryFilter>({ objekt_id: 0, text: '' }),
    fields: [
      { ...objectField('lagerverwaltung'), name: 'objekt_id' },
      { name: 'text', label: 'GENERAL.GENERAL.designation', hint: '', text: true },
    ],
    async find(wanted) {
      const { inventuren } = await server.call<{ inventuren?: Reply[] }>('loadInventur', wanted, {
        mayLack: ['inventuren'],
      });
      return (inventuren ?? []).map(({ id, bezeichnung, oname }) => ({
        id: Number(id),
        online_id: Number(id),
        title: bezeichnung ?? '',
        lines: [{ label: 'GENERAL.FM.object', text: oname }],
        list: 0,
        selected: false,
      }));
    },
    lock: 'inventur',
    fetch: ([ids]) => fetchInventories(server, ids),
  };
}
