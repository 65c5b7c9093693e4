import type { Db } from '../../../services/db/db.service';
import type { Row } from '../../../services/db/schema';
import { qb } from '../../../services/db/statements';
import {
  converttoJSDate,
  converttoSQLiteDatetime,
  getlocalDate,
  later,
} from '../../../services/formats/dates';
import { DEFECT } from '../../../services/records/defects';
import type { DefectInfo } from '../../../services/state/parameters.service';
import { placedOn } from '../elements';

type Written = Pick<Row<'vrk_mangel'>, (typeof DEFECT.written)[number]>;

/** A defect as its form works on it; `id` is 0 until it is saved. */
export interface Defect extends Written {
  readonly id: number;
  readonly online_id: number | null;
  readonly bilder: number;
}

/** The state that needs a reason. */
const REJECTED = 4;

export function needsReason({ status }: Pick<Defect, 'status'>): boolean {
  return status === REJECTED;
}

/** What new defects start with. */
interface Start {
  readonly userId: number;
  /** The priority's id, 0 for none. */
  readonly prio: number;
  /** Days until the deadline. */
  readonly days: number;
}

export function newDefect(info: DefectInfo, { userId, prio, days }: Start): Defect {
  const now = converttoSQLiteDatetime(getlocalDate());
  const parents = { zb_id: 0, qs_id: 0, qc_id: 0, akt_id: 0 };
  return {
    id: 0,
    online_id: 0,
    bilder: 0,
    ...placedOn(info.typ, info.selectedItem, info.selectedObjekt_id),
    bezeichnung: '',
    change: now,
    ...scheduled(now, days),
    status: 0,
    adress_id: 0,
    bemerkung_nf1: '',
    bemerkung_nf2: '',
    mangeltyp: info.mangeltyp,
    mangeltech_id: info.mangeltech_id,
    ersteller_id: userId,
    ...parents,
    ...(info.ref_typ ? { [info.ref_typ]: info.ref_id } : {}),
    mangel_prio: prio,
    anmerkung: '',
    eskuser1: 0,
    eskuser2: 0,
    eskuser3: 0,
    eskuser4: 0,
    begruendung: '',
  };
}

/** The date of a defect moves its deadline. */
export function scheduled(date: string, days: number): Pick<Defect, 'datum_ma' | 'datum'> {
  return {
    datum_ma: converttoSQLiteDatetime(date),
    datum: converttoSQLiteDatetime(later(date, days, 'd')),
  };
}

/** Nothing when it is gone. */
export async function storedDefect(db: Db, id: number): Promise<Defect | undefined> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_mangel')
      .select(['id', 'online_id', 'bilder', ...DEFECT.written])
      .where('id', '=', id),
  );
  const row = rows.at(0);
  return row && { ...row, datum: withTime(row.datum), datum_ma: withTime(row.datum_ma) };
}

/** The server may send days alone. */
function withTime(date: string): string {
  return converttoSQLiteDatetime(converttoJSDate(date));
}

export function rowOf(defect: Defect): Written {
  return {
    ...DEFECT.stored(defect),
    begruendung: needsReason(defect) ? defect.begruendung : '',
  };
}
