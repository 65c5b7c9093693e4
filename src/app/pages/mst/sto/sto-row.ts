import type { TranslateService } from '@ngx-translate/core';

import { dateText } from '../../../components/helpers/datum/date-text';
import { PLACES } from '../../../services/elements/kinds';
import type { RegisterRow } from '../../list/rows';
import { type Prio, prioClass } from '../priorities';

/** What lists show of a fault, on the device and in a search on the server. */
export interface StoInList {
  /** 0 for one that the server doesn't know yet. */
  readonly online_id: number;
  readonly nr: number | null;
  readonly beschreibung: string | null;
  /** The deadline. */
  readonly datum: string;
  /** Name of the object. */
  readonly objekt: string | null;
  readonly st_prioritaet: string | null;
  readonly objekt_id: number | null;
  readonly geb_id: number | null;
  readonly raum_id: number | null;
  readonly anlage_id: number | null;
  readonly teil_id: number | null;
}

/** What the fault was reported on. */
function elementLabel({ geb_id, raum_id, teil_id, anlage_id }: StoInList): string {
  if (geb_id) return PLACES.gebaeude.label;
  if (raum_id) return PLACES.raeume.label;
  if (teil_id) return PLACES.teile.label;
  return anlage_id ? PLACES.anlagen.label : PLACES.objekte.label;
}

export function stoRow(
  fault: StoInList,
  prios: readonly Prio[],
  translate: TranslateService,
): Pick<RegisterRow, 'title' | 'lines' | 'prio'> {
  const { online_id, nr, objekt, datum, st_prioritaet } = fault;
  // colours alone don't tell everybody
  const prio = prios.find(({ id }) => id === Number(st_prioritaet));
  const beschreibung = fault.beschreibung ?? '';
  return {
    title: online_id > 0 ? `${nr} - ${beschreibung}` : beschreibung,
    lines: [
      { label: 'GENERAL.GENERAL.priority', text: prio?.name ?? '' },
      { label: 'GENERAL.FM.object', text: objekt },
      { label: 'STO.deadline', text: dateText(datum, 'HH:mm') },
      { label: 'STO.type', text: translate.instant(elementLabel(fault)) },
    ],
    prio: prioClass(prios, st_prioritaet),
  };
}
