import type { TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { chatbubblesOutline } from 'ionicons/icons';

import { dateText } from '../../../components/datum/date-text';
import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import type { EntryRow } from '../../list/rows/rows';
import { getPrio, type Prio, prioClass } from '../priorities';
import { ticketLabel } from './ticket-data';

addIcons({ chatbubblesOutline });

/** Only the server has a history. */
const HISTORY = { icon: 'chatbubbles-outline', label: 'MODALS.chat.title' };

/** What lists show of a ticket, on the device and in a search on the server. */
export interface TicketInList {
  /** 0 for one that the server doesn't know yet. */
  readonly online_id: number;
  readonly beschreibung: string | null;
  /** The deadline. */
  readonly frist: string;
  /** Name of the object. */
  readonly objekt: string | null;
  readonly typ: string | null;
  readonly ticket_prio: number | string;
}

export function ticketRow(
  { online_id, beschreibung, frist, objekt, typ, ticket_prio }: TicketInList,
  prios: readonly Prio[],
  translate: TranslateService,
): Pick<EntryRow, 'title' | 'lines' | 'prio'> {
  const text = beschreibung ?? '';
  const label = ticketLabel(typ);
  return {
    title: online_id > 0 ? `${online_id} - ${text}` : text,
    lines: [
      {
        label: 'GENERAL.GENERAL.priority',
        // colours alone don't tell everybody
        text: prios.find(({ id }) => id === Number(ticket_prio))?.name ?? '',
      },
      { label: 'GENERAL.FM.object', text: objekt },
      { label: 'TICKET.deadline', text: dateText(frist) },
      { label: 'TICKET.type', text: label && translate.instant(label) },
    ],
    prio: prioClass(prios, ticket_prio),
  };
}

/** The tickets on the device, the most urgent ones first. */
export async function localTickets(db: Db, translate: TranslateService): Promise<EntryRow[]> {
  const tickets = qb
    .selectFrom('vrk_ticket as ticket')
    // it may have left the device before the ticket
    .leftJoin('vrk_objekte as objekt', 'objekt.id', 'ticket.objekt_id')
    .select(['ticket.id', 'ticket.online_id', 'ticket.beschreibung', 'ticket.frist', 'ticket.typ'])
    .select(['ticket.ticket_prio', 'objekt.kurzname as objekt'])
    .orderBy('ticket.frist')
    .orderBy('ticket.beschreibung');
  const [{ rows }, prios] = await Promise.all([db.query(tickets), getPrio(db, translate, '4')]);
  return rows.map(({ id, online_id, ...ticket }) => {
    const shown = ticketRow({ ...ticket, online_id }, prios, translate);
    const more = online_id > 0 ? HISTORY : undefined;
    return { ...shown, id, online_id, more, selected: false };
  });
}
