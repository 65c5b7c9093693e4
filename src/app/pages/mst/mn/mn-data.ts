import type { Db } from '../../../services/db/db.service';
import { type ColumnName, NO_DATE, NO_DATETIME, type Row } from '../../../services/db/schema';
import { qb } from '../../../services/db/statements';
import { MEASURE_ORIGINS } from '../../../services/evaluation/checks/measure-origins';
import { converttoSQLiteDate, getlocalDate } from '../../../services/formats/dates';
import type { Unclear } from '../../../services/formats/numbers';
import { MEASURE } from '../../../services/records/defects';
import type { MeasureInfo } from '../../../services/state/parameters.service';
import { placedOn } from '../elements';

/** The responsible persons, in their order. */
export const PEOPLE = [
  'auftraggeber',
  'beauftragter',
  'beauftragter2',
  'beauftragter3',
  'beauftragter4',
] as const satisfies readonly ColumnName<'vrk_massnahmen'>[];

/** What a new measure takes over from the newest one of its evaluation. */
const COPIED = ['prio', 'ultimatum', ...PEOPLE] as const;

/** A measure as its form works on it; `id` is 0 until it is saved. */
export interface Measure extends Omit<MeasureRow, 'kosten'> {
  readonly id: number;
  readonly online_id: number;
  readonly bilder: number;
  readonly kosten: MeasureRow['kosten'] | Unclear;
}

type MeasureRow = Pick<Row<'vrk_massnahmen'>, (typeof MEASURE.written)[number]>;

/** What the next measure of an evaluation starts with. */
export async function newestOf(
  db: Db,
  { reftyp, refid }: Pick<MeasureInfo, 'reftyp' | 'refid'>,
): Promise<Pick<Measure, (typeof COPIED)[number]> | undefined> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_massnahmen')
      .select(COPIED)
      .where('mn_art', '=', reftyp)
      .where('aid', '=', refid)
      .orderBy('id', 'desc')
      .limit(1),
  );
  return rows.at(0);
}

/** What a standard measure can be for. */
export async function measureCategories(
  db: Db,
): Promise<Pick<Row<'vrk_categories'>, 'id' | 'name' | 'ref' | 'level'>[]> {
  const all = qb.selectFrom('vrk_categories').select(['id', 'name', 'ref', 'level']);
  return (await db.query(all.orderBy('pos'))).rows;
}

export function newMeasure(info: MeasureInfo, given: Partial<Measure>): Measure {
  const { komp }: { bilder: string; komp?: string } = MEASURE_ORIGINS[info.reftyp];
  return {
    id: 0,
    online_id: 0,
    bilder: 0,
    aid: info.refid,
    mn_art: info.reftyp,
    stufe: info.catid,
    stufe_dup: komp === 'stufe_dup' ? info.komp : -1,
    bewertung_id: komp === 'bewertung_id' ? info.komp : 0,
    quest_id: info.questid,
    ...placedOn(info.typ ?? '', info.selectedItem, info.selectedObjekt_id),
    beschreibung: '',
    kommentar: '',
    kosten: 0,
    prio: 0,
    ref: 0,
    auftraggeber: 0,
    beauftragter: 0,
    beauftragter2: 0,
    beauftragter3: 0,
    beauftragter4: 0,
    bearbeiter3: 0,
    infoan: 0,
    adress_id: 0,
    erstellt: NO_DATETIME,
    ultimatum: NO_DATE,
    done: NO_DATE,
    done_by: 0,
    done_by_datum: NO_DATE,
    nkt1: NO_DATE,
    nkt2: NO_DATE,
    erledigt: 0,
    erledigt2: 0,
    ...given,
  };
}

/** Nothing when it is gone. */
export async function storedMeasure(db: Db, id: number): Promise<Measure | undefined> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_massnahmen')
      .select(['id', 'online_id', 'bilder', ...MEASURE.written])
      .where('id', '=', id),
  );
  return rows.at(0);
}

export function rowOf(mn: Measure): MeasureRow {
  return { ...MEASURE.stored(mn), kosten: (mn.kosten as MeasureRow['kosten']) || 0 };
}

/** The done switch: today it was carried out, or on the day that was picked, or it wasn't at all. */
export function switched(mn: Measure, done: boolean): Partial<Measure> {
  const date = done ? converttoSQLiteDate(getlocalDate()) : NO_DATE;
  const picked = done && mn.done_by_datum > NO_DATE;
  const erledigt = done ? 100 : 0;
  return {
    done: date,
    done_by_datum: picked ? mn.done_by_datum : date,
    erledigt,
    // by this one the server knows what is done
    erledigt2: erledigt,
  };
}
