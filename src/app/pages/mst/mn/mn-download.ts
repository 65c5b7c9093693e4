import { inject, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { dateText } from '../../../components/datum/date-text';
import type { Entries } from '../../../platform/sqlite/records';
import { DbService } from '../../../services/db/db.service';
import { converttoSQLiteDate, converttoSQLiteDatetime } from '../../../services/formats/dates';
import { MEASURE } from '../../../services/records/defects';
import { Server } from '../../../services/server/call';
import { ToolsService } from '../../../services/state/tools.service';
import type { DownloadKind, Found } from '../../../services/transfer/download/download-search';
import { recordDelivery } from '../../../services/transfer/download/record-delivery';
import type { EntryRow } from '../../list/rows/rows';
import { objectField, userField } from '../../record/search-fields';
import { getPrio, type Prio, prioClass } from '../priorities';

/** In the order in which the server wants them; 0 is anybody and any object. */
type MnSearch = { readonly userid: number; readonly oid: number };

interface Reply {
  readonly id: number | string;
  readonly beschreibung: string | null;
  readonly ultimatum: string | null;
  /** Names of the object and the category. */
  readonly objekt: string | null;
  readonly kat: string | null;
  readonly prio: number | string | null;
}

type FoundMn = Found & EntryRow;

const COLUMNS = MEASURE.replyList('data');

const DATES = ['ultimatum', 'done', 'done_by_datum', 'nkt1', 'nkt2'] as const;

/** The search for standard measures on the server and their download. Call it where the page is made. */
export function mnDownload(): DownloadKind<FoundMn, MnSearch> {
  const db = inject(DbService);
  const server = inject(Server);
  const tools = inject(ToolsService);
  const translate = inject(TranslateService);
  return {
    titel: 'MN.LIST.download',
    empty: 'MN.LIST.message7',
    lists: ['MN.LIST.titletype5'],
    asksFirst: true,
    filter: signal({ userid: 0, oid: 0 }),
    fields: [objectField('massnahmen'), userField(tools.users)],
    async find(filter) {
      const { mn } = await server.call<{ mn?: Reply[] }>('loadMn', filter, { mayLack: ['mn'] });
      const prios = await getPrio(db, translate, '0');
      return (mn ?? []).map((each) => found(each, prios));
    },
    lock: 'mn',
    async fetch([data1]) {
      const { data, spez } = await server.call<{ data?: Entries[]; spez?: Entries[] }>(
        'downloadMn',
        { typ: 'Standart' },
        { body: { data1 }, mayLack: ['data', 'spez'] },
      );
      return recordDelivery({
        kind: 'massnahmen',
        lock: 'mn',
        serverIds: true,
        columns: COLUMNS,
        records: (data ?? []).map(withDates),
        values: spez,
      });
    },
  };
}

function found(mn: Reply, prios: readonly Prio[]): FoundMn {
  const id = Number(mn.id);
  return {
    id,
    online_id: id,
    title: mn.beschreibung ?? '',
    lines: [
      // colours alone don't tell everybody
      {
        label: 'GENERAL.GENERAL.priority',
        text: prios.find((prio) => prio.id === Number(mn.prio))?.name ?? '',
      },
      { label: 'GENERAL.FM.object', text: mn.objekt },
      { label: 'MN.deadline', text: dateText(mn.ultimatum) },
      { label: 'GENERAL.GENERAL.category', text: mn.kat },
    ],
    prio: prioClass(prios, mn.prio),
    list: 0,
    selected: false,
  };
}

/** The device keeps plain dates. */
function withDates(mn: Entries): Entries {
  const text = (name: string) => String(mn[name] ?? '');
  const dates = DATES.map((name) => [name, converttoSQLiteDate(text(name))]);
  return {
    ...mn,
    ...Object.fromEntries(dates),
    online_id: mn['id'],
    erstellt: converttoSQLiteDatetime(text('erstellt')),
  };
}
