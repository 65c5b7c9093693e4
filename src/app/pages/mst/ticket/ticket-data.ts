import type { Db } from '../../../services/db/db.service';
import type { Row } from '../../../services/db/schema';
import { qb } from '../../../services/db/statements';
import { PLACES } from '../../../services/elements/kinds';
import { converttoSQLiteDatetime, getlocalDate } from '../../../services/formats/dates';
import { configuredList } from '../../../services/lists/configured-list';
import { TICKET } from '../../../services/records/defects';
import { placeCalled } from '../elements';
import type { Prio } from '../priorities';

/** A ticket as its form works on it; `id` is 0 until it is saved. */
export type Ticket = Pick<
  Row<'vrk_ticket'>,
  'id' | 'online_id' | 'bilder' | (typeof TICKET.written)[number]
>;

/** What a new ticket is on, and the record that it belongs to. */
interface TicketInfo {
  readonly typ: string;
  readonly selectedItem: number;
  readonly selectedObjekt_id: number;
  readonly ref_id: number;
}

export function newTicket(info: TicketInfo, userId: number, prio: Prio | undefined): Ticket {
  return {
    id: 0,
    online_id: 0,
    bilder: 0,
    typ: placeCalled(info.typ).mst.toLowerCase(),
    target: info.selectedItem,
    objekt_id: info.selectedObjekt_id,
    ref_id: info.ref_id,
    kat_id: 0,
    status: 0,
    ticket_prio: prio?.id ?? 0,
    beschreibung: '',
    frist: converttoSQLiteDatetime(getlocalDate()),
    ersteller: userId,
    zustaendigkeit: 0,
  };
}

/** Nothing when it is gone. */
export async function storedTicket(db: Db, id: number): Promise<Ticket | undefined> {
  const columns = ['id', 'online_id', 'bilder', ...TICKET.written] as const;
  const { rows } = await db.query(qb.selectFrom('vrk_ticket').select(columns).where('id', '=', id));
  return rows.at(0);
}

export const rowOf = TICKET.stored;

/** Keys of the names of what has to be entered before the ticket can be saved. */
export function missingIn({ beschreibung, ticket_prio }: Ticket): string[] {
  return [
    ...(ticket_prio ? [] : ['GENERAL.GENERAL.priority']),
    ...(beschreibung?.trim() ? [] : ['TICKET.EDIT.description']),
  ];
}

/** What a ticket is on. Only the server can send one on something else. */
export function ticketElement(typ: string | null) {
  const { objekte, gebaeude, raeume, anlagen } = PLACES;
  return [objekte, gebaeude, raeume, anlagen].find((each) => each.typ === typ);
}

/** Key of the name of its kind. */
export function ticketLabel(typ: string | null): string {
  return ticketElement(typ)?.label ?? '';
}

/** Those who take care of tickets, one entry for each of their objects. */
export function ticketHandlers(arTicketBearbeiter: string) {
  return configuredList<{ id: number; name: string; objekt_id: number | string }>(
    arTicketBearbeiter,
  ).map((each) => ({ ...each, objekt_id: Number(each.objekt_id) }));
}

export type StandardText = Pick<Row<'vrk_ticket_katalog'>, 'id' | 'kat_id'> & {
  readonly name: string;
};

/** The texts that are offered for tickets of each category. */
export async function standardTexts(db: Db): Promise<StandardText[]> {
  const { rows } = await db.query(qb.selectFrom('vrk_ticket_katalog').selectAll().orderBy('id'));
  return rows.map(({ id, kat_id, standardtext }) => ({ id, kat_id, name: standardtext ?? '' }));
}
