import type { TranslateService } from '@ngx-translate/core';

import type { PLACE_BY_MST } from '../../services/elements/kinds';
import type { Server } from '../../services/server/call';

/** What faults, defects and tickets call the kinds of their elements. */
export type MstElement = keyof typeof PLACE_BY_MST;

export interface Reported {
  readonly nr: number | string;
  readonly beschreibung: string;
}

/** What is reported for an element already. Fails with a text for the user. */
export async function checkMst(server: Server, typ: MstElement, id: number): Promise<Reported[]> {
  const options = { mayLack: ['mst' as const] };
  const { mst } = await server.call<{ mst?: Reported[] }>('checkMst', { typ, id }, options);
  return mst ?? [];
}

const WHERE: Partial<Record<MstElement, string>> = {
  Raum: 'MODALS.auswahlhelper.sufix1',
  Bauteil: 'MODALS.auswahlhelper.sufix2',
  Anlage: 'MODALS.auswahlhelper.sufix3',
  Objekt: 'MODALS.auswahlhelper.sufix4',
};

/** The heading over what was found, such as "Störungen im Raum". */
export function checkedText(
  translate: TranslateService,
  typ: MstElement,
  found: readonly Reported[],
  ticket = false,
): string {
  const [some, none] = ticket
    ? ['TICKET.tickets', 'TICKET.nomatch']
    : ['STO.malfunctions', 'STO.nomatch'];
  const where = WHERE[typ];
  return [found.length ? some : none, ...(where ? [where] : [])]
    .map((key) => translate.instant(key))
    .join(' ');
}
