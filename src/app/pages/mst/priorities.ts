import type { TranslateService } from '@ngx-translate/core';

import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import type { TrafficLight } from '../../services/evaluation/counts/traffic-light';

/** Whose priorities they are: of measures, faults, defects or tickets. */
type PrioTyp = '0' | '1' | '3' | '4';

export interface Prio {
  readonly id: number;
  /** With the reaction time or a short text. */
  readonly name: string;
  readonly color: string;
  /** Above 0 for the one that a new record gets. */
  readonly standard: number;
  /** Reaction time and its unit. */
  readonly rz: string;
  readonly re: string;
}

/** For one, and for several. */
const UNITS: Readonly<Record<string, readonly [string, string]>> = {
  m: ['GENERAL.minute', 'GENERAL.minutes'],
  h: ['GENERAL.hour', 'GENERAL.hours'],
  d: ['GENERAL.day', 'GENERAL.days'],
};
const COLOURS: Readonly<Record<string, TrafficLight>> = { red: 'rc', yellow: 'yc', green: 'gc' };

/** The priorities of one kind of record, for its lists and forms. */
export async function getPrio(db: Db, translate: TranslateService, typ: PrioTyp): Promise<Prio[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_prioritaeten')
      .selectAll()
      .where('typ', '=', Number(typ))
      .orderBy('pos')
      .orderBy('name'),
  );
  const time = (rz: string, unit?: readonly [string, string]) =>
    `${rz} ${unit ? translate.instant(unit[Number(rz) === 1 ? 0 : 1]) : ''}`;
  return rows.map(({ id, name, text, color, standard, isttermin, ...row }) => {
    const { reaktionszeit: rz, reaktionseinheit: re } = row;
    const label = typ === '1' && isttermin === 0 ? time(rz, UNITS[re]) : text;
    return { id, name: `${name} (${label})`, color, standard, rz, re };
  });
}

/** The priority of new records; of several that are marked, the last one. */
export function standardPrio(prios: readonly Prio[]): Prio | undefined {
  return prios.findLast(({ standard }) => standard > 0);
}

/** The class of a record in a list. Some tables hold the priority's id as a text. */
export function prioClass(prios: readonly Prio[], id: number | string | null): TrafficLight | '' {
  const prio = prios.find((each) => each.id === Number(id));
  return (prio && COLOURS[prio.color]) ?? '';
}
