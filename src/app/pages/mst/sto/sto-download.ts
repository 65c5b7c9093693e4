import { inject, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { Entries } from '../../../platform/sqlite/records';
import { DbService } from '../../../services/db/db.service';
import { faultPictures } from '../../../services/pictures/record-pictures';
import { FAULT } from '../../../services/records/defects';
import { Server } from '../../../services/server/call';
import { ToolsService } from '../../../services/state/tools.service';
import type { DownloadKind, Found } from '../../../services/transfer/download/download-search';
import { recordDelivery } from '../../../services/transfer/download/record-delivery';
import type { EntryRow } from '../../list/rows/rows';
import { daysField, objectField, userField } from '../../record/search-fields';
import { elementTexts } from '../elements';
import { getPrio } from '../priorities';
import { stoRow, type StoInList } from './sto-row';

/** In the order in which the server wants them; 0 is anybody and any object. */
type StoFilter = { readonly days: number; readonly userid: number; readonly oid: number };

const NUMBERS = ['id', 'nr', 'objekt_id', 'raum_id', 'anlage_id', 'teil_id'] as const;

type Reply = Omit<StoInList, 'gebaeude_id'> & {
  readonly id: number;
  readonly geb_id: number;
  readonly status?: number | string;
};

/** A fault in the results, also by the names that it has on the device. */
interface FoundSto extends Found, EntryRow, StoInList {
  readonly id: number;
  selected: boolean;
}

const COLUMNS = FAULT.replyList('data');

/** The search for faults on the server and their download. Call it where the page is made. */
export function stoDownload(): DownloadKind<FoundSto, StoFilter> {
  const db = inject(DbService);
  const server = inject(Server);
  const tools = inject(ToolsService);
  const translate = inject(TranslateService);
  return {
    titel: 'STO.LIST.download',
    empty: 'STO.LIST.message1',
    lists: ['STO.LIST.title1', 'STO.LIST.title2'],
    filter: signal({ days: 20, userid: 0, oid: 0 }),
    fields: [
      daysField({
        label: 'STO.deadline',
        unit: 'STO.LIST.daysbefore',
        hint: 'STO.LIST.textdaysbefore',
      }),
      objectField('anl-stoerung'),
      userField(tools.users),
    ],
    lacks: ({ days }) => (days >= 1 ? undefined : 'STO.LIST.message7'),
    async find(filter) {
      const { sto } = await server.call<{ sto?: Reply[] }>('loadSto', filter, { mayLack: ['sto'] });
      const prios = await getPrio(db, translate, '1');
      const faults = (sto ?? []).map(withNumbers);
      const elementText = await elementTexts(db, translate, faults);
      return faults.map((fault): FoundSto => {
        // the first list is for those that nobody works on yet
        const list = Number(fault.status) === 0 ? 0 : 1;
        return { ...fault, ...stoRow(fault, prios, elementText), list, selected: false };
      });
    },
    lock: 'sto',
    async fetch([data1, data2]) {
      const { data, spez } = await server.call<{ data: Entries[]; spez?: Entries[] }>(
        'downloadMst',
        { typ: 'sto' },
        { body: { data1, data2 }, lists: ['data'], mayLack: ['spez'] },
      );
      return recordDelivery({
        kind: 'stoerungen',
        lock: 'sto',
        pictures: faultPictures,
        columns: COLUMNS,
        records: data.map((fault) => ({
          ...fault,
          st_melder2_id: notifier(fault['st_melder2_id']),
        })),
        values: spez,
        owner: 'stoerung_id',
      });
    },
  };
}

/** The server may write them as texts. */
function withNumbers(fault: Reply): Reply & StoInList {
  const numbers = Object.fromEntries(NUMBERS.map((name) => [name, Number(fault[name])]));
  const gebaeude_id = Number(fault.geb_id);
  return { ...fault, ...numbers, gebaeude_id, online_id: Number(fault.id) };
}

/** Notifiers from outside come as a number with their name behind it. */
function notifier(id: Entries[string]): string {
  const [number] = String(id ?? '').split('_');
  return number.trim() && !Number.isNaN(Number(number)) ? number : '';
}
