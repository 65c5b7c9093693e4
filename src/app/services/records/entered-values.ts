import type { Entries } from '../../platform/sqlite/records';
import type { Db } from '../db/db.service';
import { type TableName, TABLES } from '../db/schema';
import type { Column } from '../db/tables/columns';
import { type ElementKind, ELEMENTS, type PlaceKind, type SentKind } from '../elements/kinds';
import { decimalText } from '../formats/text';
import { FIELD_NAMES, type FieldName } from './field-names';

/*
 * What users have entered in a record, in the same form whether it is here or in the server's reply.
 */

/**
 * By field its value as a text: "hersteller", or "value 12" of a user-defined one, or "jein 0 7 0 45" of an
 * answer. One that isn't there is blank.
 */
export type Entered = Readonly<Record<string, string>>;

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
  /** What the server calls otherwise. */
  readonly called?: Readonly<Record<string, string>>;
  /** Times of a day count here; elsewhere the server may leave them out. */
  readonly timed?: readonly string[];
}

export interface Source {
  /** The call that tells what the server has of them now; places and packages have calls of their own. */
  readonly func?: string;
  readonly params?: { readonly typ?: string };
  /** What the call wants beside the ids. */
  readonly body?: object;
  /** The list of the records themselves, and the entry with their server id. */
  readonly records: readonly [list: string, id: string];
  readonly lists: Readonly<Record<string, List>>;
  /** The server doesn't keep all that goes up: what it lacks tells nothing. */
  readonly keepsLess?: boolean;
  /** Lists with ids that an upload changes: after one without an answer they tell nothing. */
  readonly renamed?: readonly string[];
}

/** Each names where it was given from the building down, then its question. */
const answers = (
  table: TableName,
  check: string,
  values: readonly string[],
  question = ['quest_id'],
): List => ({
  table,
  here: check,
  there: check,
  place: ['gebaeude_id', 'raum_id', 'anlage_id', ...question],
  values,
});

/** Records with the values of their fields. */
const recorded = <const K extends Exclude<ElementKind, 'zustandsbewertung'>>(
  kind: K,
  { data = 'data', id = 'online_id', spez = 'spez', owner = 'target_id' } = {},
  more: Pick<List, 'called' | 'timed'> = {},
) => ({
  records: [data, id] as const,
  lists: {
    [data]: {
      table: ELEMENTS[kind].table,
      here: 'id',
      there: id,
      place: [],
      values: Object.entries(FIELD_NAMES[kind]).flatMap(([column, name]) => (name ? column : [])),
      ...more,
    },
    [spez]: {
      table: ELEMENTS[kind].values,
      here: 'target_id',
      there: owner,
      place: ['spez_id'],
      values: ['value'],
      timed: ['value'],
    },
  },
});

/** They come in the same form from all calls that tell of them. */
const place = (kind: PlaceKind) =>
  recorded(kind, { data: 'records', id: 'id', spez: 'values', owner: 'target_id' });

const QUICK = ['jein', 'punkte', 'bemerkung', 'quest_hide'];
const ASSESSED = ['jein', 'punkte', 'bemerkung', 'zbd_bemerkung', 'hide'];

const RATED = ['jein', 'punkte', 'bemerkung'];
const MARKED = [...RATED, 'nichtrelevant'];

/** `null` is for what can't be compared: what is counted in an inventory isn't entered once more elsewhere. */
export const SOURCES = {
  objekte: place('objekte'),
  gebaeude: place('gebaeude'),
  raeume: place('raeume'),
  anlagen: place('anlagen'),
  teile: place('teile'),
  stoerungen: {
    func: 'downloadMst',
    params: { typ: 'sto' },
    body: { data2: [] },
    ...recorded(
      'stoerungen',
      { owner: 'stoerung_id' },
      { called: { geb_id: 'gebaeude_id' }, timed: ['datum'] },
    ),
  },
  mangel: {
    func: 'downloadMst',
    params: { typ: 'mgl' },
    body: { data2: [] },
    ...recorded('mangel', { owner: 'mangel_id' }),
  },
  ticket: {
    func: 'downloadMst',
    params: { typ: 'ticket' },
    body: { data2: [] },
    ...recorded('ticket'),
  },
  massnahmen: {
    func: 'downloadMn',
    params: { typ: 'Standart' },
    ...recorded('massnahmen', { id: 'id' }),
  },
  equipment: {
    func: 'downloadEq',
    ...recorded('equipment', { data: 'dataeq', id: 'id', spez: 'spezeq' }),
  },
  /** Readings come together by themselves. */
  energie: {
    func: 'downloadEnergie',
    ...recorded('energie', { data: 'dataeq', id: 'id', spez: 'spezeq', owner: 'e_id' }),
  },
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
  /**
   * They come in packages. What isn't relevant goes up without its points, and doubled categories get other
   * ids there, by which the check itself names hidden questions. What else is asked isn't compared: it comes
   * as a long text, which a server may write in another way.
   */
  servicecheck: {
    records: ['audits', 'id'],
    lists: {
      audits: answers('vrk_audits', 'id', ['quest_hide', 'dupname'], []),
      a_qdupkat: answers('vrk_audit_questions_dup_cat', 'aid', ['name'], ['id']),
      a_qdup: answers('vrk_audit_questions_dup', 'aid', MARKED, ['komponente', 'qid']),
      a_q: answers('vrk_audit_questions', 'auditid', MARKED, ['questid']),
      // no column is called `fk`: it tells a question from the same one above
      a_qfk: answers('vrk_audit_questionsfk', 'auditid', RATED, ['fk', 'questid']),
      rbb: answers('vrk_raum_reinigung', 'aid', ['bemerkung'], []),
      rbq: answers('vrk_reinigung_questions', 'aid', [...RATED, 'hide'], ['questid']),
      bbb: answers('vrk_anlagen_teile_betrieb', 'aid', ['bb_bemerkung'], ['teil_id']),
      bbq: {
        ...answers('vrk_betrieb_questions', 'aid', [...RATED, 'hide'], ['teil_id', 'questid']),
        called: { teil_id: 'tid' },
      },
    },
    keepsLess: true,
    renamed: ['audits', 'a_qdupkat', 'a_qdup'],
  },
  inventur: null,
} satisfies Record<SentKind, Source | null>;

export type SourceKind = {
  [K in SentKind]: (typeof SOURCES)[K] extends null ? never : K;
}[SentKind];

export const canBeCompared = (kind: string): kind is SourceKind =>
  !!(SOURCES as Readonly<Record<string, Source | null>>)[kind];

export type Reply = Readonly<Record<string, readonly Entries[] | null | undefined>>;

/** By the ids that the records have here. */
export async function enteredHere(
  db: Db,
  kind: SourceKind,
  ids: readonly number[],
): Promise<(id: number) => Entered> {
  const rows: Record<string, readonly Entries[]> = {};
  const lists: Source['lists'] = SOURCES[kind].lists;
  for (const [name, { table, here }] of Object.entries(lists)) {
    const sql = `SELECT * FROM ${table} WHERE ${here} IN (SELECT value FROM json_each(?))`;
    rows[name] = (await db.query<Entries>({ sql, parameters: [JSON.stringify(ids)] })).rows;
  }
  return enteredIn(kind, 'here', rows);
}

/** By the ids that name the records on that side. What the server leaves out of a record isn't in it. */
export function enteredIn(
  kind: SourceKind,
  side: 'here' | 'there',
  reply: Reply,
): (id: number) => Entered {
  const found = new Map<number, Record<string, string>>();
  const lists: Source['lists'] = SOURCES[kind].lists;
  for (const [name, list] of Object.entries(lists)) {
    const { columns }: { columns: Readonly<Record<string, Column<unknown>>> } = TABLES[list.table];
    const entryOf = (column: string) => (side === 'there' && list.called?.[column]) || column;
    for (const row of reply[name] ?? []) {
      const id = Number(row[list[side]]);
      const fields = found.get(id) ?? {};
      found.set(id, fields);
      // defects call the field otherwise
      const where = list.place.map((column) => Number(row[entryOf(column)] ?? row['spez'] ?? 0));
      for (const column of list.values) {
        const entry = entryOf(column);
        if (!(entry in row)) continue;
        const type = columns[column]?.sql ?? '';
        const text = textOf(row[entry], type);
        // somebody can enter a "0" into a text
        const isEntered = text === '0' && !where.length && type.startsWith('TEXT');
        const blank = isBlank(column, text) && !isEntered;
        if (!blank || !where.length) fields[[column, ...where].join(' ')] = blank ? '' : text;
      }
    }
  }
  return (id) => found.get(id) ?? {};
}

/** A field of the record itself: the server may leave it out, which says nothing of it. */
export const isOwnField = (field: string): boolean => !field.includes(' ');

/** The same texts for what a server may write differently than it got it. */
export function inOneForm(kind: SourceKind, entered: Entered): Entered {
  const lists: Source['lists'] = SOURCES[kind].lists;
  const timed = new Set(Object.values(lists).flatMap((list) => list.timed ?? []));
  const names: Readonly<Record<string, FieldName | null>> = {
    ...(kind in FIELD_NAMES && FIELD_NAMES[kind as keyof typeof FIELD_NAMES]),
  };
  const fields = Object.entries(entered).map(([field, text]) => {
    const [column] = field.split(' ');
    const typed = plainText(text, timed.has(column));
    // room "1.1" is another one than "1.10"
    const isDecimal = names[column]?.decimal;
    const isNumber = isDecimal ?? !(column in names);
    const number = isDecimal || column === 'value' ? withPoint(typed) : typed;
    const plain = isNumber ? plainNumber(number) : typed;
    return [field, isBlank(column, plain) ? '' : plain];
  });
  return Object.fromEntries(fields);
}

/** What stands in a column where nothing was entered, if not 0. A user-defined field can hold that. */
const BLANK: Readonly<Record<string, string>> = { punkte: '-1', value: '' };

const isBlank = (column: string, text: string) => ['', '[]', BLANK[column] ?? '0'].includes(text);

/** "0012" is a code, unless the column holds numbers. */
function textOf(value: Entries[string] | undefined, type: string): string {
  const text = `${value ?? ''}`;
  const isNumber = !type.startsWith('TEXT') && !!text.trim() && !Number.isNaN(Number(text));
  return isNumber ? `${Number(text)}` : text;
}

/** Only "1,500" can be another number than "1.500". */
const WITH_COMMA = /^-?(?:\d+|\d{1,3}(?:\.\d{3})+),(?!\d{3}$)\d+$/;

/** The server may hold "12,5" where a form makes 12.5 of it. User-defined fields keep what was typed. */
const withPoint = (text: string) => (WITH_COMMA.test(text) ? decimalText(text) : text);

const DAY = /^(\d{4}-\d\d-\d\d)(?:[T ]([\d:.]+)Z?)?$/;

function plainText(entered: string, timed: boolean): string {
  const text = entered.replace(/\s+/g, ' ').trim();
  const [, day, time = ''] = DAY.exec(text) ?? [];
  if (['0000-00-00', '1970-01-01'].includes(day)) return '';
  if (day) return timed && /[1-9]/.test(time) ? `${day} ${time.slice(0, 5)}` : day;
  return text;
}

const plainNumber = (text: string) => (/^-?\d+\.\d+$/.test(text) ? `${Number(text)}` : text);
