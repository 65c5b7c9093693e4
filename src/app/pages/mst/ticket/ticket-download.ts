import { computed, inject, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { Entries } from '../../../platform/sqlite/records';
import { DbService } from '../../../services/db/db.service';
import { TICKET } from '../../../services/records/defects';
import { Server } from '../../../services/server/call';
import { ConfigurationService } from '../../../services/state/configuration.service';
import type { DownloadKind, Found } from '../../../services/transfer/download/download-search';
import { recordDelivery } from '../../../services/transfer/download/record-delivery';
import type { EntryRow } from '../../list/rows/rows';
import { daysField, objectField, userField } from '../../record/search-fields';
import { getPrio } from '../priorities';
import { ticketHandlers } from './ticket-data';
import { ticketElementTexts, type TicketInList, ticketRow } from './ticket-row';

/** In the order in which the server wants them; 0 is anybody and any object. */
type TicketFilter = { readonly days: number; readonly userid: number; readonly oid: number };

type Reply = Omit<TicketInList, 'online_id'> & {
  readonly id: number | string;
  readonly status: number | string;
};

const COLUMNS = TICKET.replyList('data');

/** The search for tickets on the server and their download. Call it where the page is made. */
export function ticketDownload(): DownloadKind<Found & EntryRow, TicketFilter> {
  const db = inject(DbService);
  const server = inject(Server);
  const translate = inject(TranslateService);
  const handlers = ticketHandlers(inject(ConfigurationService).getConfvalue('arTicketBearbeiter'));

  const filter = signal<TicketFilter>({ days: 20, userid: 0, oid: 0 });
  /** Those of the chosen object; without one everybody, and each of them once. */
  const users = computed(() => {
    const { oid } = filter();
    const found = handlers.filter(({ objekt_id }) => (oid ? objekt_id === oid : objekt_id > 0));
    return [...new Map(found.map((each) => [each.id, each])).values()];
  });
  return {
    titel: 'TICKET.LIST.download',
    empty: 'TICKET.LIST.message1',
    lists: ['TICKET.LIST.title1', 'TICKET.LIST.title2'],
    filter,
    fields: [
      daysField({
        label: 'TICKET.deadline',
        unit: 'TICKET.LIST.daysbefore',
        hint: 'TICKET.LIST.textdaysbefore',
      }),
      objectField('ticket'),
      userField(users),
    ],
    lacks: ({ days }) => (days >= 1 ? undefined : 'TICKET.LIST.message7'),
    async find({ days, userid, oid }) {
      // somebody who has nothing to do with the object isn't shown any more
      const asked = users().some(({ id }) => id === userid) ? userid : 0;
      const { ticket } = await server.call<{ ticket?: Reply[] }>(
        'loadTicket',
        { days, userid: asked, oid },
        { mayLack: ['ticket'] },
      );
      const prios = await getPrio(db, translate, '4');
      const found = (ticket ?? []).map((reply) => ({ ...reply, online_id: Number(reply.id) }));
      const elementText = await ticketElementTexts(db, translate, found);
      return found.map((reply) => {
        const { online_id } = reply;
        const shown = ticketRow(reply, prios, elementText);
        // the first list is for those that nobody works on yet
        const list = Number(reply.status) === 0 ? 0 : 1;
        return { ...shown, id: online_id, online_id, list, selected: false };
      });
    },
    lock: 'ticket',
    async fetch([data1, data2]) {
      const { data, spez } = await server.call<{ data: Entries[]; spez?: Entries[] }>(
        'downloadMst',
        { typ: 'ticket' },
        { body: { data1, data2 }, lists: ['data'], mayLack: ['spez'] },
      );
      return recordDelivery({
        kind: 'ticket',
        lock: 'ticket',
        pictures: () => 'ticketbilder',
        columns: COLUMNS,
        records: data,
        values: spez,
      });
    },
  };
}
