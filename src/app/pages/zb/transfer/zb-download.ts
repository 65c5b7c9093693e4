import { inject, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Server } from '../../../services/server/call';
import type { DownloadKind, Found } from '../../../services/transfer/download/download-search';
import type { EntryRow } from '../../list/rows/rows';
import { type ZbInList, zbRow } from '../zb-row';
import { fetchAssessments } from './assessment-delivery';

type Reply = ZbInList & { readonly zb_id: number | string };

/** The assessments that the server offers, and their download. Call it where the page is made. */
export function zbDownload(): DownloadKind<Found & EntryRow> {
  const server = inject(Server);
  const translate = inject(TranslateService);
  return {
    titel: 'ZB.title',
    empty: 'ZB.LIST.nonefound',
    lists: ['ZB.LIST.availablezb'],
    filter: signal({}),
    fields: [],
    async find() {
      const found = await server.call<unknown>('loadZB');
      // without any the server may answer something else
      return (Array.isArray(found) ? (found as Reply[]) : []).map((reply) => {
        const id = Number(reply.zb_id);
        return { ...zbRow(reply, translate), id, online_id: id, list: 0, selected: false };
      });
    },
    lock: 'zb',
    fetch: ([ids], _, take) => fetchAssessments(server, ids, take),
  };
}
