import type { SqlValue } from './statement';

/** What a JSON text with lists of records holds. The records themselves stay with the database. */
export interface Records {
  readonly id: number;
  readonly lists: Readonly<Record<string, RecordList>>;
  /** What is no list of records, such as the server's reason for a refusal. */
  readonly rest: Readonly<Record<string, unknown>>;
}

interface RecordList {
  readonly count: number;
  /** The names of all entries that its records have. */
  readonly columns: readonly string[];
}

/** How the records of one list become rows. */
export interface RecordInsert {
  readonly list: string;
  readonly sql: string;
  /** One for each value of the statement. */
  readonly values: readonly Source[];
}

export interface Source {
  /** The record's entry; of several names the first one that it has. */
  readonly from: readonly string[];
  /** Stands in for an entry that is missing, and for null where the column can't be empty. */
  readonly missing?: SqlValue;
  readonly nullable?: boolean;
  /** Stands in for an empty text. */
  readonly empty?: SqlValue;
}

export type Entries = Readonly<Record<string, SqlValue | undefined>>;
type List = [name: string, records: readonly Entries[]];

const texts = new Map<number, ReadonlyMap<string, readonly Entries[]>>();
let last = 0;

/**
 * Takes an object of lists, as the server sends them, or a list of such objects, as files have them:
 * there the first list of a name counts. Runs beside the page, which it would hold up.
 */
export async function readRecords(json: Blob): Promise<Records> {
  const content: unknown = JSON.parse(await json.text());
  const parts = Array.isArray(content) ? content.toReversed() : [content];
  const entries = parts.flatMap((part) => Object.entries(part ?? {}));
  const lists = new Map(entries.filter((entry): entry is List => isRecords(entry[1])));
  texts.set(++last, lists);
  return {
    id: last,
    lists: Object.fromEntries([...lists].map(([name, list]) => [name, describe(list)])),
    rest: Object.fromEntries(entries.filter(([name]) => !lists.has(name))),
  };
}

export function forgetRecords(id: number): void {
  texts.delete(id);
}

/** The rows for the statement, or those of a part of the list. */
export function rowsOf(
  id: number,
  { list, values }: RecordInsert,
  start = 0,
  end?: number,
): SqlValue[][] {
  const records = texts.get(id)?.get(list) ?? [];
  return records.slice(start, end).map((record) => rowOf(record, values));
}

export function rowOf(record: Entries, values: readonly Source[]): SqlValue[] {
  return values.map((source) => valueOf(record, source));
}

function isRecords(value: unknown): boolean {
  return Array.isArray(value) && value.every((each) => typeof each === 'object' && each !== null);
}

function describe(list: readonly Entries[]): RecordList {
  const columns = new Set<string>();
  for (const record of list) for (const name in record) columns.add(name);
  return { count: list.length, columns: [...columns] };
}

function valueOf(record: Entries, { from, missing = null, nullable, empty }: Source): SqlValue {
  let value: SqlValue | undefined;
  for (const name of from) {
    value = record[name];
    if (value !== undefined) break;
  }
  if (value === undefined || (value === null && !nullable)) return missing;
  return value === '' && empty !== undefined ? empty : value;
}
