import { computed, inject, signal } from '@angular/core';

import { fetchInventories } from '../../services/inventories/delivery';
import { Server } from '../../services/server/call';
import { SharedService } from '../../services/shared/shared.service';
import type { DownloadKind, Found } from '../../services/transfer/download-search';
import type { EntryRow } from '../list/rows';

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
  const { objekte } = inject(SharedService);
  return {
    titel: 'INVENTORY.download',
    empty: 'INVENTORY.message1',
    lists: ['INVENTORY.inventories'],
    filter: signal<InventoryFilter>({ objekt_id: 0, text: '' }),
    fields: [
      {
        name: 'objekt_id',
        label: 'GENERAL.FM.object',
        hint: 'GENERAL.FM.objects',
        none: 'GENERAL.GENERAL.all',
        items: computed(() =>
          objekte()
            .filter(({ module }) => module?.includes('lagerverwaltung'))
            .map(({ id, kurzname }) => ({ id, name: kurzname })),
        ),
      },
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
    fetch: ([ids]) => fetchInventories(server, ids),
  };
}
