import type { Db } from '../../db/db.service';
import { hasRows } from '../../db/has-rows';
import type { ColumnName } from '../../db/schema';
import type { SqlValue } from '../../db/statements';
import { ELEMENTS } from '../../elements/kinds';
import { RESTS_IN_STOCK } from '../../elements/upload-state';
import { folded } from '../../lists/lists';
import type { Params } from '../../server/address';

/** In a filter, what belongs to no object: 0 is all of it. */
export const NO_OBJECT = -1;

/** What a long list is narrowed by; further entries are texts, by the columns that they stand in. */
export type StockFilter = Params & {
  readonly objekt_id: number;
  /** 0 for all of them. */
  readonly gebaeude_id: number;
  /** Those alone that were changed on this device. */
  readonly changed: number;
};

type StockElement = 'energie' | 'equipment';
type Column<E> = E extends StockElement ? ColumnName<(typeof ELEMENTS)[E]['table']> : never;

/** How the records of a module are listed, by where they are. */
export interface StockList<E extends StockElement = StockElement> {
  readonly element: E;
  /** What their rows show besides the path in `bezeichnung2`. */
  readonly columns: readonly Column<E>[];
  /** The column with their building. */
  readonly building: Column<E>;
}

export interface StockRow {
  readonly id: number;
  readonly online_id: number;
  readonly bezeichnung2: string | null;
  /** It is part of the whole stock, and nobody has changed it here. */
  readonly sent: 0 | 1;
  readonly [column: string]: SqlValue;
}

/** The whole stock is on the device, not just what was taken over one by one. */
export function stockIsHere(db: Db, element: StockElement): Promise<boolean> {
  return hasRows(db, ELEMENTS[element].table, 'online = 0');
}

/** All records on the device, or those that pass the filter. */
export async function stockRows(
  db: Db,
  { element, columns, building }: StockList,
  filter?: StockFilter,
): Promise<StockRow[]> {
  const conditions = ['true'];
  const parameters: number[] = [];
  const only = (column: string, value: number) => {
    conditions.push(`${column} = ?`);
    parameters.push(value);
  };
  const { objekt_id = 0, gebaeude_id = 0, changed = 0, ...texts } = filter ?? {};
  if (changed) only('in_bearbeitung', 1);
  if (objekt_id) only('objekt_id', objekt_id === NO_OBJECT ? 0 : objekt_id);
  if (gebaeude_id) only(building, gebaeude_id);
  const names = ['id', 'online_id', 'bezeichnung2', `${RESTS_IN_STOCK} AS sent`, ...columns];
  const { rows } = await db.query<StockRow>({
    sql: `SELECT ${names.join()} FROM ${ELEMENTS[element].table}
      WHERE ${conditions.join(' AND ')} ORDER BY bezeichnung2`,
    parameters,
  });
  // SQLite takes "Ü" and "ü" for different letters
  const wanted = Object.entries(texts)
    .map(([column, text]) => [column, folded(text)] as const)
    .filter(([, text]) => text);
  return rows.filter((row) => wanted.every(([column, text]) => folded(row[column]).includes(text)));
}

/** The objects that the records belong to. */
export async function stockObjects(db: Db, element: StockElement): Promise<ReadonlySet<number>> {
  const { rows } = await db.query<{ objekt_id: number }>({
    sql: `SELECT DISTINCT objekt_id FROM ${ELEMENTS[element].table}`,
    parameters: [],
  });
  return new Set(rows.map(({ objekt_id }) => objekt_id));
}
