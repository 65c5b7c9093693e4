import { dateText } from '../../../components/datum/date-text';
import type { EntryRow } from '../../list/rows/rows';
import type { Placed } from '../elements';
import { type Prio, prioClass } from '../priorities';

/** What lists show of a fault, on the device and in a search on the server. */
export interface StoInList extends Placed {
  /** 0 for one that the server doesn't know yet. */
  readonly online_id: number;
  readonly nr: number | null;
  readonly beschreibung: string | null;
  /** The deadline. */
  readonly datum: string;
  /** Name of the object. */
  readonly objekt: string | null;
  readonly st_prioritaet: string | null;
}

export function stoRow(
  fault: StoInList,
  prios: readonly Prio[],
  elementText: (record: Placed) => string,
): Pick<EntryRow, 'title' | 'lines' | 'prio'> {
  const { online_id, nr, objekt, datum, st_prioritaet } = fault;
  // colours alone don't tell everybody
  const prio = prios.find(({ id }) => id === Number(st_prioritaet));
  const beschreibung = fault.beschreibung ?? '';
  return {
    // one that went up without an answer has an id there before its number is known here
    title: online_id > 0 && nr ? `${nr} - ${beschreibung}` : beschreibung,
    lines: [
      { label: 'GENERAL.GENERAL.priority', text: prio?.name ?? '' },
      { label: 'GENERAL.FM.object', text: objekt },
      { label: 'STO.deadline', text: dateText(datum, 'HH:mm') },
      { label: 'STO.type', text: elementText(fault) },
    ],
    prio: prioClass(prios, st_prioritaet),
  };
}
