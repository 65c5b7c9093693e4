import type { ColumnType } from 'kysely';

/** What date columns hold where there is no date. */
export const NO_DATE = '0000-00-00';
export const NO_DATETIME = '0000-00-00 00:00:00';

/**
 * Which reset empties a table: 1 what every download of the account brings again, 2 everything the
 * account's work left here, 3 the user row and what he has typed and not saved. The event log and the locks
 * (0) outlive them all.
 */
export type ResetLevel = 0 | 1 | 2 | 3;

export interface Column<Type> {
  readonly sql: string;
  /** What the column holds where an insert leaves it out. */
  readonly preset?: string | number | null;
  /** Carries the type only; never set. */
  readonly type?: Type;
}

/** An insert must give this column. */
type Given<T> = Column<ColumnType<T, T, T>>;
/** An insert may leave this column out. */
type Defaulted<T> = Column<ColumnType<T, T | undefined, T>>;

type Maker<T> = {
  /** `Only` where not every value may stand in it. */
  <Only extends T>(): Given<Only>;
  (value: T): Defaulted<T>;
};

function column(type: string, notNull: boolean, value: string | number | null | undefined) {
  const parts = [type];
  if (notNull) parts.push('NOT NULL');
  if (value !== undefined && value !== null) parts.push(`DEFAULT '${value}'`);
  return { sql: parts.join(' ').trim(), preset: value };
}

const required = <T extends string | number>(type: string) =>
  ((value?: T) => column(type, true, value)) as Maker<T>;
const nullable =
  <T extends string | number>(type: string) =>
  (value?: T): Defaulted<T | null> =>
    column(type, false, value);

export const key = (): Defaulted<number> => ({ sql: 'INTEGER NOT NULL PRIMARY KEY AUTOINCREMENT' });
export const textKey = (): Given<string> => ({ sql: 'TEXT NOT NULL PRIMARY KEY' });
export const int = required<number>('INTEGER');
export const intOrNull = nullable<number>('INTEGER');
export const real = required<number>('REAL');
export const realOrNull = nullable<number>('REAL');
export const text = required<string>('TEXT');
export const textOrNull = nullable<string>('TEXT');
export const date = required<string>('DATE');
export const dateOrNull = nullable<string>('DATE');
export const datetime = required<string>('DATETIME');
export const datetimeOrNull = nullable<string>('DATETIME');
/** Without a declared type the column gives back exactly what was stored, number or text. */
export const untyped = (value: string): Defaulted<string | number | null> =>
  column('', false, value);

/** One value of a user-defined field; `target_id` 0 holds what was entered for a record not yet saved. */
export const fieldValues = () => ({
  id: key(),
  target_id: int(0),
  spez_id: int(),
  online_id: intOrNull(0),
  value: textOrNull(),
});

interface Table<Columns> {
  readonly level: ResetLevel;
  readonly columns: Columns;
}

export const table = <Columns extends Record<string, Column<unknown>>>(
  level: ResetLevel,
  columns: Columns,
): Table<Columns> => ({ level, columns });
