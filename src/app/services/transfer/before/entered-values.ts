import { md5 } from 'js-md5';

import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../db/db.service';
import type { TableName } from '../../db/schema';
import { ELEMENTS } from '../../elements/kinds';
import type { Note } from '../../elements/notes';
import { valuesOf } from '../../elements/spez';
import { DEFECT, MEASURE, TICKET } from '../../records/defects';
import { EQUIPMENT, METER } from '../../records/equipment';

/*
 * What users have entered in a record, in the same form whether it is here or in the server's reply.
 */

/** A list in the server's reply, and the table that it fills. */
interface List {
  readonly table: TableName;
  /** What names the record: a column here, an entry there. */
  readonly here: string;
  readonly there: string;
  /** What tells the entries of a record apart. */
  readonly place: readonly string[];
  /** What users can change. */
  readonly values: readonly string[];
}

export interface Source {
  readonly func: string;
  readonly params?: { readonly typ?: string };
  /** What the call wants beside the ids. */
  readonly body?: object;
  /** The list of the records themselves, and the entry with their server id. */
  readonly records: readonly [list: string, id: string];
  readonly lists: Readonly<Record<string, List>>;
}

const answers = (table: TableName, check: string, values: readonly string[]): List => ({
  table,
  here: check,
  there: check,
  place: ['gebaeude_id', 'raum_id', 'anlage_id', 'quest_id'],
  values,
});

/** Records with the values of their fields. */
const recorded = (
  kind: 'mangel' | 'ticket' | 'massnahmen' | 'energie' | 'equipment',
  values: readonly string[],
  { data = 'data', id = 'online_id', spez = 'spez', owner = 'target_id' } = {},
): Pick<Source, 'records' | 'lists'> => ({
  records: [data, id],
  lists: {
    [data]: { table: ELEMENTS[kind].table, here: 'id', there: id, place: [], values },
    [spez]: {
      table: valuesOf(kind),
      here: 'target_id',
      there: owner,
      place: ['spez_id'],
      values: ['value'],
    },
  },
});

const QUICK = ['jein', 'punkte', 'bemerkung', 'quest_hide'];
const ASSESSED = ['jein', 'punkte', 'bemerkung', 'zbd_bemerkung', 'hide'];

/** Of service checks the server gives each package to one device only. */
export const SOURCES = {
  quickcheck: {
    func: 'downloadQC',
    records: ['qc', 'id'],
    lists: {
      fragen: answers('vrk_raumbuch_questions', 'quickcheck_id', QUICK),
      detail: answers('vrk_raumbuch_quickcheck_detail', 'quickcheck_id', QUICK),
    },
  },
  zustandsbewertung: {
    func: 'downloadZB',
    records: ['zb', 'zb_id'],
    lists: {
      zbq: answers('vrk_zustandsbewertung_questions', 'zb_id', ASSESSED),
      zbd: answers('vrk_zustandsbewertung_detail', 'zb_id', ASSESSED),
    },
  },
  mangel: {
    func: 'downloadMst',
    params: { typ: 'mgl' },
    body: { data2: [] },
    ...recorded('mangel', DEFECT.changeable, { owner: 'mangel_id' }),
  },
  ticket: {
    func: 'downloadMst',
    params: { typ: 'ticket' },
    body: { data2: [] },
    ...recorded('ticket', TICKET.changeable),
  },
  massnahmen: {
    func: 'downloadMn',
    params: { typ: 'Standart' },
    ...recorded('massnahmen', MEASURE.changeable, { id: 'id' }),
  },
  equipment: {
    func: 'downloadEq',
    ...recorded('equipment', EQUIPMENT.changeable, { data: 'dataeq', id: 'id', spez: 'spezeq' }),
  },
  /** Readings come together by themselves. */
  energie: {
    func: 'downloadEnergie',
    ...recorded('energie', METER.changeable, {
      data: 'dataeq',
      id: 'id',
      spez: 'spezeq',
      owner: 'e_id',
    }),
  },
} satisfies Record<string, Source>;

export type SourceKind = keyof typeof SOURCES;

export type Reply = Readonly<Record<string, readonly Entries[] | null | undefined>>;

export async function enteredHere(db: Db, kind: SourceKind, ids: readonly number[]) {
  const rows: Record<string, readonly Entries[]> = {};
  const lists: Source['lists'] = SOURCES[kind].lists;
  for (const [name, { table, here }] of Object.entries(lists)) {
    const sql = `SELECT * FROM ${table} WHERE ${here} IN (SELECT value FROM json_each(?))`;
    rows[name] = (await db.query<Entries>({ sql, parameters: [JSON.stringify(ids)] })).rows;
  }
  return enteredIn(kind, 'here', rows);
}

/** Gives the values of a record, each as a digest with its place. Blank ones may never go up. */
export function enteredIn(
  kind: SourceKind,
  side: 'here' | 'there',
  reply: Reply,
): (id: number) => Note {
  const found = new Map<number, Set<string>>();
  const lists: Source['lists'] = SOURCES[kind].lists;
  for (const [name, list] of Object.entries(lists))
    for (const row of reply[name] ?? []) {
      const id = Number(row[list[side]]);
      const values = found.get(id) ?? new Set();
      found.set(id, values);
      // defects call the field otherwise
      const place = list.place.map((column) => Number(row[column] ?? row['spez'] ?? 0));
      for (const column of list.values) {
        const value = plain(row[column], column === 'value');
        if (['', '[]', column === 'punkte' ? '-1' : '0'].includes(value)) continue;
        values.add(md5(JSON.stringify([...place, column, value])).slice(0, 8));
      }
    }
  return (id) => `server ${[...(found.get(id) ?? [])].sort().join(' ')}`;
}

const DAY = /^(\d{4}-\d\d-\d\d)(?:[T ]([\d:.]+)Z?)?$/;

/**
 * The same text for what a server may write differently than it got it. Only users' own fields can mean
 * a time of the day.
 */
function plain(value: Entries[string] | undefined, timed: boolean): string {
  const text = `${value ?? ''}`.replace(/\s+/g, ' ').trim();
  const [, day, time = ''] = DAY.exec(text) ?? [];
  if (['0000-00-00', '1970-01-01'].includes(day)) return '';
  if (day) return timed && /[1-9]/.test(time) ? `${day} ${time.slice(0, 5)}` : day;
  return /^-?\d+\.\d+$/.test(text) ? `${Number(text)}` : text;
}
