import type { Db } from '../../../services/db/db.service';
import type { Row } from '../../../services/db/schema';
import { qb } from '../../../services/db/statements';
import { converttoSQLiteDatetime, getlocalDate, later } from '../../../services/formats/dates';
import { FAULT } from '../../../services/records/defects';
import { elementOf, placedOn } from '../elements';
import type { Prio } from '../priorities';

type Written = Pick<Row<'vrk_stoerung'>, (typeof FAULT.written)[number]>;

/** A fault as forms work on it; `id` is 0 until it is saved. */
export interface Fault extends Omit<Written, 'st_prioritaet' | 'st_melder2_id'> {
  readonly id: number;
  readonly online_id: number | null;
  readonly bilder: number;
  /** Texts in the table, but ids all the same. */
  readonly st_prioritaet: number;
  /** Who has told of it: a user, nobody (0), or the e-mail address in `st_melder2` (-1). */
  readonly st_melder2_id: number;
}

/** What new faults start with. */
interface Start {
  readonly userId: number;
  readonly prio: Prio | undefined;
  readonly conf: (key: string) => string;
}

function wholeNumber(value: string | null): number {
  return Number.parseInt(value ?? '') || 0;
}

export function newFault({ userId, prio, conf }: Start, given: Partial<Fault>): Fault {
  const now = converttoSQLiteDatetime(getlocalDate());
  const fault: Fault = {
    id: 0,
    online_id: 0,
    bilder: 0,
    anlage_id: 0,
    teil_id: 0,
    raum_id: 0,
    geb_id: 0,
    objekt_id: 0,
    bearbeiter: userId,
    beschreibung: '',
    datum: now,
    cdate: now,
    st_melder: '',
    st_erfasser: '',
    st_prioritaet: prio?.id ?? 0,
    st_anmerkung: '',
    status: 0,
    create_time: now,
    create_user: userId,
    edit_time: now,
    edit_user: userId,
    kat: wholeNumber(conf('techstruktur_stoerungen_standard')),
    katmain: wholeNumber(conf('techstruktur_stoerungen_standardmain')),
    adress_id: 0,
    st_melder2: '',
    st_melder2_id: 0,
    quest_id: 0,
    ref_id: 0,
    akt_id: 0,
    ...given,
  };
  return withDeadline(fault, prio);
}

/** By the deadline somebody has to have reacted. Without a priority it stays as it is. */
export function withDeadline(fault: Fault, prio: Prio | undefined): Fault {
  if (!prio) return fault;
  const { rz, re } = prio;
  const isUnit = re === 'm' || re === 'h' || re === 'd';
  const datum = isUnit ? later(fault.cdate, wholeNumber(rz), re) : fault.cdate;
  return datum ? { ...fault, datum: converttoSQLiteDatetime(datum) } : fault;
}

/** Nothing when it is gone. */
export async function storedFault(db: Db, id: number): Promise<Fault | undefined> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_stoerung')
      .select(['id', 'online_id', 'bilder', ...FAULT.written])
      .where('id', '=', id),
  );
  const row = rows.at(0);
  return (
    row && {
      ...row,
      st_prioritaet: wholeNumber(row.st_prioritaet),
      st_melder2_id: wholeNumber(row.st_melder2_id),
    }
  );
}

export function rowOf(fault: Fault): Written {
  return {
    ...FAULT.stored(fault),
    st_prioritaet: String(fault.st_prioritaet),
    st_melder2_id: String(fault.st_melder2_id),
  };
}

/** What a new fault is on. */
export function placed(typ: string, element: number, objekt_id: number): Partial<Fault> {
  const { gebaeude_id: geb_id, ...place } = placedOn(typ, element, objekt_id);
  return { ...place, geb_id };
}

/** The element that a fault is on. */
export function faultElement(fault: Fault) {
  return elementOf({ ...fault, gebaeude_id: fault.geb_id });
}
