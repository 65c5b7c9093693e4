import { computed, inject, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../../services/db/db.service';
import { ObjectCache } from '../../../services/places/objects';
import { Server } from '../../../services/server/call';
import { askForDefects, defectDelivery } from '../../../services/transfer/download/defect-delivery';
import type { DownloadKind, Found } from '../../../services/transfer/download/download-search';
import type { EntryRow } from '../../list/rows/rows';
import { daysField, objectField } from '../../record/search-fields';
import { elementTexts } from '../elements';
import { type MglInList, mglRow } from './mgl-row';

/** In the order in which the server wants them; 0 is any object. */
type MglFilter = { readonly days: number; readonly oid: number };

const PLACE = ['objekt_id', 'gebaeude_id', 'raum_id', 'anlage_id', 'teil_id'] as const;

type Reply = MglInList & { readonly id: number; readonly status?: number | string };

/** A defect in the results. */
interface FoundMgl extends Found, EntryRow {
  readonly id: number;
  selected: boolean;
}

/** The search for defects on the server and their download. Call it where the page is made. */
export function mglDownload(): DownloadKind<FoundMgl, MglFilter> {
  const db = inject(DbService);
  const objects = inject(ObjectCache);
  const server = inject(Server);
  const translate = inject(TranslateService);
  const allowed = computed(() => objects.getObjekteRechte('mangel'));
  return {
    titel: 'MANGEL.LIST.downloaddefects',
    empty: 'MANGEL.LIST.message1',
    lists: ['MANGEL.LIST.newdefects', 'MANGEL.LIST.defectsinprocess'],
    filter: signal({ days: 20, oid: 0 }),
    fields: [
      daysField({
        label: 'MANGEL.deadline',
        unit: 'MANGEL.LIST.daysbefore',
        hint: 'MANGEL.LIST.textdaysbefore',
      }),
      objectField('mangel', allowed),
    ],
    lacks: ({ days }) => (days >= 1 ? undefined : 'MANGEL.LIST.message5'),
    async find(filter) {
      const { mgl } = await server.call<{ mgl?: Reply[] }>('loadMgl', filter, { mayLack: ['mgl'] });
      // the server may write ids as texts
      const defects = (mgl ?? []).map((reply) => ({
        ...reply,
        ...Object.fromEntries(PLACE.map((name) => [name, Number(reply[name])])),
      }));
      const elementText = await elementTexts(db, translate, defects);
      return defects.map((reply): FoundMgl => {
        const id = Number(reply.id);
        return {
          ...mglRow(reply, elementText),
          id,
          online_id: id,
          // the first list is for those that nobody works on yet
          list: Number(reply.status) === 0 ? 0 : 1,
          selected: false,
        };
      });
    },
    lock: 'mgl',
    async fetch([data1, data2]) {
      const { data, spez } = await askForDefects(server, data1, data2);
      return defectDelivery(data, spez);
    },
  };
}
