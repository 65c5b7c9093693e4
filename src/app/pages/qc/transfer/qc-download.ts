/*
 * Describes quick checks as something to download: `find` turns the server's reply into rows for
 * the list, and `fetch` passes the chosen ids on to the delivery.
 */
import { inject, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Server } from '../../../services/server/call';
import type { DownloadKind, Found } from '../../../services/transfer/download/download-search';
import type { EntryRow } from '../../list/rows/rows';
import { type QcInList, qcRow } from '../qc-row';
import { fetchQuickChecks } from './quick-check-delivery';

type Reply = QcInList & { readonly id: number | string };

/** The checks that the server offers, and their download. Call it where the page is made. */
export function qcDownload(): DownloadKind<Found & EntryRow> {
  const server = inject(Server);
  const translate = inject(TranslateService);
  return {
    titel: 'CHECK.title',
    empty: 'CHECK.LIST.nonefound',
    lists: ['CHECK.LIST.downloadavailablechecks'],
    filter: signal({}),
    fields: [],
    async find() {
      const { qcs } = await server.call<{ qcs?: Reply[] }>('loadQC', {}, { mayLack: ['qcs'] });
      return (qcs ?? []).map((reply) => {
        // The id may come as text. As a number it serves as both `id` and `online_id`, because a
        // downloaded check keeps the server's id here.
        const id = Number(reply.id);
        return { ...qcRow(reply, translate), id, online_id: id, list: 0, selected: false };
      });
    },
    lock: 'qc',
    // There is one list, number 0, so the first array holds all the chosen ids.
    fetch: ([ids]) => fetchQuickChecks(server, ids),
  };
}
