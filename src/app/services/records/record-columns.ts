import { type Names, type ReplyList, replyList, type Sources } from '../db/reply-list';
import type { ColumnName, Row, TableName } from '../db/schema';

/** Each is a text with the names of columns, with blanks between them. */
interface Lists {
  /** What forms write. */
  readonly written?: string;
  /** Of that, what the server may not give back as a change had it: it sets it itself, or leaves it out. */
  readonly notBack?: string;
  /** What goes up, in the order in which the server wants it. */
  readonly sent?: string;
  /** Of that, what doesn't come down again. */
  readonly onlySent?: string;
  readonly onlyReceived?: string;
  /** What this device keeps for itself, or has no use for. */
  readonly neither?: string;
}

type In<L, List extends keyof Lists> = Names<L[List & keyof L] & string>;

/** Columns that are in no list, and names that are in a wrong one. */
type Misplaced<T extends TableName, L> =
  | Exclude<ColumnName<T>, In<L, 'sent' | 'onlyReceived' | 'neither'>>
  | Exclude<In<L, keyof Lists>, ColumnName<T>>
  | Exclude<In<L, 'onlySent'>, In<L, 'sent'>>
  | (In<L, 'sent'> & In<L, 'onlyReceived' | 'neither'>)
  | (In<L, 'onlyReceived'> & In<L, 'neither'>);

type Changeable<L> = Exclude<
  In<L, 'written'> & In<L, 'sent'>,
  In<L, 'onlySent'> | In<L, 'notBack'>
>;

/** What the server calls otherwise. */
type Called<T extends TableName> = Partial<Record<ColumnName<T>, string>>;

type Values<T extends TableName, Column> = Pick<Row<T>, Column & keyof Row<T>>;

interface RecordColumns<T extends TableName, L> {
  readonly written: readonly (In<L, 'written'> & ColumnName<T>)[];
  /** What users can change of a record that the server has, and what comes back as it went up. */
  readonly changeable: readonly (Changeable<L> & ColumnName<T>)[];
  /** What of a form is stored. */
  stored(form: { readonly [column in In<L, 'written'>]: unknown }): Values<T, In<L, 'written'>>;
  /** What of a row goes up. */
  entry(row: Values<T, In<L, 'sent'>>): Record<string, unknown>;
  /** A list in a reply with such records. `other` says where a column doesn't just take its entry. */
  replyList(list: string, other?: Sources<T>): ReplyList<T>;
}

/**
 * Says what becomes of the columns of a table. One that nobody has thought of doesn't compile: it is
 * "missing" then.
 */
export function recordColumns<T extends TableName, const L extends Lists>(
  table: T,
  lists: L & { readonly called?: Called<T> } & {
    readonly [column in Misplaced<T, L>]: 'belongs into one of the lists';
  },
): RecordColumns<T, L> {
  const { written = '', notBack = '', sent = '', onlySent = '', onlyReceived = '' }: Lists = lists;
  const names = (text: string) => text.split(' ').filter(Boolean) as ColumnName<T>[];
  const called: Called<T> = lists.called ?? {};
  const received = names(`${sent} ${onlyReceived}`).filter(
    (name) => !names(onlySent).includes(name),
  );
  const sources = Object.fromEntries(received.map((name) => [name, called[name] ?? name]));
  const picked = (columns: ColumnName<T>[], from: object, others: Called<T> = {}) =>
    Object.fromEntries(
      columns.map((name) => [others[name] ?? name, (from as Record<string, unknown>)[name]]),
    );
  return {
    written: names(written) as never,
    changeable: names(written).filter(
      (name) => names(sent).includes(name) && !names(`${onlySent} ${notBack}`).includes(name),
    ) as never,
    stored: (form) => picked(names(written), form) as never,
    entry: (row) => picked(names(sent), row, called),
    replyList: (list, other) => replyList(list, table, received, { ...sources, ...other }),
  };
}
