import { inject, signal } from '@angular/core';

import { Server } from '../../../services/server/call';
import type { DownloadKind, Found } from '../../../services/transfer/download/download-search';
import type { EntryRow } from '../../list/rows/rows';
import { fetchServiceChecks } from './service-check-delivery';

/** One or several checks of an object, which are taken over together. */
interface Package {
  readonly id: number | string;
  readonly name: string;
  /** Name of the object. */
  readonly objekt: string;
  readonly info: string;
}

/** The packages that the server offers, and their download. Call it where the page is made. */
export function qsDownload(): DownloadKind<Found & EntryRow> {
  const server = inject(Server);
  return {
    titel: 'QS.title',
    empty: 'QS.LIST.nopackage',
    lists: ['QS.LIST.packageavailable'],
    filter: signal({}),
    fields: [],
    async find() {
      const reply = await server.call<{ paket?: readonly Package[] }>(
        'loadPaketeListe',
        {},
        { mayLack: ['paket'] },
      );
      return (reply.paket ?? []).map(({ name, objekt, info, ...paket }) => {
        const id = Number(paket.id);
        const lines = [
          { label: 'GENERAL.FM.object', text: objekt },
          { label: 'QS.LIST.info', text: info },
        ];
        return { id, online_id: id, title: name, lines, list: 0, selected: false };
      });
    },
    fetch: ([ids], _, take) => fetchServiceChecks(server, ids, take),
  };
}
