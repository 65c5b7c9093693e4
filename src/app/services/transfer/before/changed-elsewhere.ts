import { md5 } from 'js-md5';

import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../db/db.service';
import type { TableName } from '../../db/schema';
import { among, insertMany, qb } from '../../db/statements';
import { ELEMENTS } from '../../elements/kinds';
import type { Note } from '../../elements/notes';
import { valuesOf } from '../../elements/spez';
import { DEFECT, MEASURE, TICKET } from '../../records/defects';
import { EQUIPMENT, METER } from '../../records/equipment';
import type { Server } from '../../server/call';

/*
 * A lock is the user's, who may have the same record on a second device. What the server has of it is
 * noted when it comes, so that no upload takes the place of something newer without a word.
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

interface Source {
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
const KINDS = {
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

type Kind = keyof typeof KINDS;

type Reply = Readonly<Record<string, readonly Entries[] | null | undefined>>;

export const canBeElsewhere = (kind: string): kind is Kind => kind in KINDS;

/**
 * For the transaction that stores them. `ids` has by server id the one that each has here, `reply` the
 * lists as they came.
 */
export async function noteServer(
  tx: Db,
  kind: Kind,
  reply: Reply,
  ids: ReadonlyMap<number, number>,
): Promise<void> {
  const there = enteredIn(kind, 'there', reply);
  const notes = [...ids].map(([id, record_id]) => ({ kind, record_id, note: there(id) }));
  await tx.querybatch([
    qb
      .deleteFrom('lokal_notes')
      .where('kind', '=', kind)
      .where('record_id', 'in', among([...ids.values()]))
      .where('note', 'like', 'server %'),
    insertMany('lokal_notes', notes),
  ]);
}

/** The same for single records with the values of their fields. */
export function noteRecords(
  tx: Db,
  kind: Kind,
  records: readonly Entries[],
  values: Reply[string],
  ids: ReadonlyMap<number, number>,
): Promise<void> {
  const [data, spez] = Object.keys(KINDS[kind].lists);
  return noteServer(tx, kind, { [data]: records, [spez]: values }, ids);
}

/**
 * Call it when records leave, and all places have the server's ids: at the next try it may have them,
 * though no answer says so.
 */
export async function noteSent(db: Db, kind: Kind, ids: readonly number[]): Promise<void> {
  const known = await notesOf(db, kind, ids);
  if (!known.size) return;
  const here = await enteredHere(db, kind, [...known.keys()]);
  const own = [...known].filter(([id, notes]) => !notes.includes(here(id)));
  const notes = own.map(([record_id]) => ({ kind, record_id, note: here(record_id) }));
  await db.querybatch([insertMany('lokal_notes', notes)]);
}

/**
 * Those of the records, which are about to go up, that have something on the server which neither came
 * from there nor went up from here.
 */
export async function changedElsewhere(
  db: Db,
  server: Server,
  kind: Kind,
  records: readonly { readonly id: number; readonly online_id: number }[],
): Promise<ReadonlySet<number>> {
  const ids = records.map(({ id }) => id);
  const known = await notesOf(db, kind, ids);
  const asked = records.filter(({ id }) => known.has(id));
  if (!asked.length) return new Set();
  const here = await enteredHere(db, kind, [...known.keys()]);
  const { func, params = {}, body, records: list }: Source = KINDS[kind];
  const data1 = asked.map(({ online_id }) => online_id);
  const reply = await server.call<Reply>(func, params, { body: { data1, ...body } });
  const offered = new Set(reply[list[0]]?.map((each) => Number(each[list[1]])));
  const there = enteredIn(kind, 'there', reply);
  const changed = asked.filter(
    ({ id, online_id }) =>
      offered.has(online_id) && !isOf(there(online_id), [...known.get(id)!, here(id)]),
  );
  return new Set(changed.map(({ id }) => id));
}

async function notesOf(
  db: Db,
  kind: Kind,
  ids: readonly number[],
): Promise<ReadonlyMap<number, readonly string[]>> {
  const { rows } = await db.query(
    qb
      .selectFrom('lokal_notes')
      .select(['record_id', 'note'])
      .where('kind', '=', kind)
      .where('record_id', 'in', among(ids))
      .where('note', 'like', 'server %'),
  );
  const notes = new Map<number, string[]>();
  for (const { record_id, note } of rows)
    notes.set(record_id, [...(notes.get(record_id) ?? []), note]);
  return notes;
}

/** As in one of the states, but for what was emptied since: no upload takes that away from the server. */
function isOf(now: string, states: readonly string[]): boolean {
  const values = new Set(now.split(' '));
  const known = new Set(states.flatMap((state) => state.split(' ')));
  return (
    [...values].every((value) => known.has(value)) &&
    states.some((state) => state.split(' ').every((value) => values.has(value)))
  );
}

async function enteredHere(db: Db, kind: Kind, ids: readonly number[]) {
  const rows: Record<string, readonly Entries[]> = {};
  const lists: Source['lists'] = KINDS[kind].lists;
  for (const [name, { table, here }] of Object.entries(lists)) {
    const sql = `SELECT * FROM ${table} WHERE ${here} IN (SELECT value FROM json_each(?))`;
    rows[name] = (await db.query<Entries>({ sql, parameters: [JSON.stringify(ids)] })).rows;
  }
  return enteredIn(kind, 'here', rows);
}

/** Gives the values of a record, each as a digest with its place. Blank ones may never go up. */
function enteredIn(kind: Kind, side: 'here' | 'there', reply: Reply): (id: number) => Note {
  const found = new Map<number, Set<string>>();
  const lists: Source['lists'] = KINDS[kind].lists;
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
