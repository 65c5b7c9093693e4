import type { TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { chatbubblesOutline } from 'ionicons/icons';

import { dateText } from '../../../components/datum/date-text';
import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import type { EntryRow } from '../../list/rows/rows';
import { elementPaths, withPath } from '../element-path';
import { placedOn } from '../elements';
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
  /** The element of that kind. */
  readonly target: number | string;
  readonly ticket_prio: number | string;
}

const placeOf = ({ typ, target }: TicketInList) => placedOn(typ ?? '', Number(target), 0);

/** Reads once what lists say about the elements of these tickets: the kind, and where it is. */
export async function ticketElementTexts(
  db: Db,
  translate: TranslateService,
  tickets: readonly TicketInList[],
): Promise<(ticket: TicketInList) => string> {
  const pathOf = await elementPaths(db, tickets.map(placeOf));
  return (ticket) => {
    const label = ticketLabel(ticket.typ);
    return label && withPath(translate.instant(label), pathOf(placeOf(ticket)));
  };
}

export function ticketRow(
  ticket: TicketInList,
  prios: readonly Prio[],
  elementText: (ticket: TicketInList) => string,
): Pick<EntryRow, 'title' | 'lines' | 'prio'> {
  const { online_id, beschreibung, frist, objekt, ticket_prio } = ticket;
  const text = beschreibung ?? '';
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
      { label: 'TICKET.type', text: elementText(ticket) },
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
    .select(['ticket.target', 'ticket.ticket_prio', 'objekt.kurzname as objekt'])
    .orderBy('ticket.frist')
    .orderBy('ticket.beschreibung');
  const [{ rows }, prios] = await Promise.all([db.query(tickets), getPrio(db, translate, '4')]);
  const elementText = await ticketElementTexts(db, translate, rows);
  return rows.map(({ id, online_id, ...ticket }) => {
    const shown = ticketRow({ ...ticket, online_id }, prios, elementText);
    const more = online_id > 0 ? HISTORY : undefined;
    return { ...shown, id, online_id, more, selected: false };
  });
}
