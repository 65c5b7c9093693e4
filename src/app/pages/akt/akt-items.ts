import type { Db } from '../../services/db/db.service';
import { confirmedParts } from '../../services/evaluation/checks/parts';
import { getClass, type TrafficLight } from '../../services/evaluation/counts/traffic-light';
import { converttoJSDate } from '../../services/formats/dates';
import { capFirstLetter, plainText } from '../../services/formats/text';
import { listIn } from '../../services/lists/sent-list';
import {
  activityRows,
  type AktRow,
  type CheckParts,
  checkParts,
  type TourRow,
  tourRows,
} from './akt-rows';
import type { Planned } from './due';

/** What an activity is about: a task, a service check, a quick check, equipment, or something newer. */
type AktTyp = 'Tk' | 'Qs' | 'Ck' | 'Eq' | (string & {});

/**
 * An activity, or one part of an activity with a service check: general evaluation (Qs),
 * installations (Tb) or rooms (Rb).
 */
export interface AktItem extends Planned {
  readonly id: number;
  readonly name: string;
  readonly typ: AktTyp;
  readonly typ2: AktTyp;
  /** Keys of the words that say so. */
  readonly typtext: string;
  /** Kind of the elements: Raum, Anlage, Equipment or Objekt. */
  readonly qctyp: string;
  /** The check, and whether a quick check is a special one. */
  readonly akt_ref: number;
  readonly special: boolean;
  /** Object and location; empty when they are no longer known. */
  readonly objekt: string;
  readonly sort: string;
  readonly standort: string;
  /** Wall-clock digits; empty for none. */
  readonly end: string;
  /** Answered questions, questions and elements, with their colour. */
  readonly status: string;
  readonly cls: TrafficLight;
  readonly df: boolean;
  /** There is a page to do it on. The others are done elsewhere, and nothing here waits for them. */
  readonly hasPage: boolean;
  /** Its turn has come; always so outside a sequence, where it has no number. */
  readonly opens: boolean;
  readonly abfolge: number;
}

/** One date of a periodical activity, with those of its activities that are on the device. */
export interface Tour {
  readonly id: number;
  readonly rma_id: number;
  readonly name: string;
  readonly start: string;
  readonly end: string;
  /** As it was stored: the server knows the tour by it. */
  readonly startdatum2: string;
  readonly members: readonly AktItem[];
  readonly df: boolean;
  readonly show: boolean;
  readonly rma_besch: string;
  readonly rma_begr: string;
  readonly rma_userid: number;
}

export interface Activities {
  readonly AKTs: readonly AktItem[];
  readonly RM: readonly Tour[];
}

const KINDS: Readonly<Record<string, { typ: AktTyp; typtext: string }>> = {
  tk: { typ: 'Tk', typtext: 'ACTIVITIES.activity' },
  qs: { typ: 'Qs', typtext: 'QS.type1' },
  qc: { typ: 'Ck', typtext: 'CHECK.ofunit' },
  eq: { typ: 'Eq', typtext: 'EQUIPMENT.equipment' },
};

const WITH_PAGE: readonly AktTyp[] = ['Tk', 'Qs', 'Ck'];

const TASK_ELEMENTS: Readonly<Record<string, string>> = {
  raume: 'Raum',
  equipment: 'Equipment',
  objekt: 'Objekt',
};

/** What the questions of a task are about. */
export const taskElements = (qctyp: string): string => TASK_ELEMENTS[qctyp] ?? 'Anlage';

export function aktTyp(reftyp: string | null): AktTyp {
  return KINDS[reftyp ?? '']?.typ ?? capFirstLetter(reftyp ?? '');
}

/** One-time activities by their start, and tours by theirs. */
export async function loadActivities(db: Db): Promise<Activities> {
  const [rows, tours] = await Promise.all([activityRows(db), tourRows(db)]);
  const checks = rows.filter(({ akt_reftyp }) => akt_reftyp === 'qs').map(({ akt_ref }) => akt_ref);
  return assemble(rows, tours, await checkParts(db, checks));
}

function assemble(
  rows: readonly AktRow[],
  tours: readonly TourRow[],
  checks: CheckParts,
): Activities {
  const items = new Map(rows.map((row) => [row.akt_id, partsOf(row, checks)]));
  const named = new Set(tours.flatMap(({ detail }) => memberIds(detail)));
  // one that no tour names would be locked and nowhere to be seen
  const single = rows.filter(
    ({ akt_typ, akt_id }) => akt_typ !== 'regelmessig' || !named.has(akt_id),
  );
  return {
    AKTs: single.flatMap(({ akt_id }) => items.get(akt_id)!),
    RM: tours.map((tour) => {
      const sequence = tour.rma_abfolge === 1;
      const members = memberIds(tour.detail).flatMap((id, i) =>
        (items.get(id) ?? []).map((item) => ({ ...item, abfolge: sequence ? i + 1 : 0 })),
      );
      return tourOf(tour, sequence ? inSequence(members) : members);
    }),
  };
}

/** Somebody has to do it here yet. */
export function isToDo({ df, hasPage }: Pick<AktItem, 'df' | 'hasPage'>): boolean {
  return hasPage && !df;
}

/** The ids of a tour's activities in their order, also of those that have gone up already. */
function memberIds(detail: string | null): number[] {
  try {
    return (listIn(JSON.parse(detail || '[]')) ?? []).map(Number);
  } catch {
    return [];
  }
}

/** All up to the first unfinished one can be opened. */
function inSequence(members: readonly AktItem[]): AktItem[] {
  const next = members.findIndex(isToDo);
  return members.map((item, i) => ({ ...item, opens: next < 0 || i <= next }));
}

function tourOf(tour: TourRow, members: readonly AktItem[]): Tour {
  const { id, rma_id, rma_startdatum, rma_besch, rma_begr, rma_userid } = tour;
  return {
    id,
    rma_id,
    name: tour.rma_name ?? '',
    start: converttoJSDate(rma_startdatum),
    end: converttoJSDate(tour.rma_enddatum),
    startdatum2: rma_startdatum,
    members,
    df: !members.some(isToDo),
    show: tour.show === 1,
    rma_besch: rma_besch ?? '',
    rma_begr: rma_begr ?? '',
    rma_userid,
  };
}

function partsOf(row: AktRow, checks: CheckParts): AktItem[] {
  const item = itemOf(row);
  if (item.typ !== 'Qs') return [item];
  const ratings = [checks.Tb.get(item.akt_ref), checks.Rb.get(item.akt_ref)];
  const done = confirmedParts(row.akt_taetigkeitdata);
  const check = checks.general.get(item.akt_ref);
  const part = (of: Partial<AktItem>, df: boolean): AktItem => ({
    ...item,
    ...of,
    df,
  });
  const parts: AktItem[] = [];
  if (!ratings.some((rating) => rating?.hide === 1)) {
    // the activity has the numbers of the part that was open last
    const { cta, total } = check ?? { cta: row.ctaf, total: row.totf };
    const cls = getClass(cta, total, checks.irrelevant.has(item.akt_ref));
    const state = { status: `${cta}/${total}`, cls };
    parts.push(part(state, done('qs')));
  }
  const rated = [
    { typ2: 'Tb', typtext: 'QS.type2', qctyp: 'Anlage', list: 'bb' },
    { typ2: 'Rb', typtext: 'QS.type3', qctyp: 'Raum', list: 'rb' },
  ] as const;
  rated.forEach(({ list, ...of }, i) => {
    const state = ratings[i];
    if (state) parts.push(part({ ...of, ...progress(state) }, done(list)));
  });
  return parts;
}

function itemOf(row: AktRow): AktItem {
  const kind = KINDS[row.akt_reftyp ?? ''];
  const typ = aktTyp(row.akt_reftyp);
  // the column is declared as a number, but holds a text
  const elements = String(row.qctyp ?? '');
  const qctyp = typ === 'Tk' ? taskElements(elements) : capFirstLetter(elements);
  return {
    id: row.akt_id,
    name: row.akt_name ?? '',
    typ,
    typ2: typ,
    typtext:
      typ === 'Ck' && qctyp === 'Raum' ? 'CHECK.ofroom' : (kind?.typtext ?? 'ACTIVITIES.activity'),
    qctyp,
    akt_ref: row.akt_ref,
    special: row.qcspecial === 1,
    objekt: row.objekt_name ?? '',
    sort: row.sort_name ?? '',
    standort: plainText(row.standort),
    start: converttoJSDate(row.akt_startdatum),
    end: converttoJSDate(row.akt_enddatum),
    beacon: row.isbeacon === 1 ? row.sort_id : 0,
    ...progress(row),
    df: row.akt_status === 2,
    hasPage: WITH_PAGE.includes(typ),
    opens: true,
    abfolge: 0,
  };
}

function progress({ ctaf, totf, totu }: Pick<AktRow, 'ctaf' | 'totf' | 'totu'>) {
  return { status: [ctaf, totf, totu].join('/'), cls: getClass(ctaf, totf) };
}
