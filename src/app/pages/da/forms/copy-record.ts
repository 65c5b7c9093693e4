import type { Db, DbService } from '../../../services/db/db.service';
import type { Row } from '../../../services/db/schema';
import { insertMany, type SqlValue, type Statement } from '../../../services/db/statements';
import { type PlaceKind, PLACES } from '../../../services/elements/kinds';
import { valuesOf } from '../../../services/elements/spez';
import { getlastID } from '../../../services/server/ids';

export type CopiedKind = Extract<PlaceKind, 'raeume' | 'anlagen' | 'teile'>;
type Source = Readonly<Record<string, SqlValue>> & { readonly id: number };

/** What belongs to the record alone, and starts anew with the copy. */
const ITS_OWN = Object.fromEntries(
  ['online_id', 'bilder', 'bildernamen', 'in_bearbeitung', 'archiviert', 'printed']
    .concat('aks', 'gew_begin', 'gew_ende')
    .map((column) => [column, undefined]),
);

interface Copying {
  /** Stands after its name. */
  readonly suffix: string;
  /** Makes the code of the copy and, by their place in the list, of the components in it. */
  readonly code: (component?: number) => string;
  /** What stands in the source's form, and is only stored with the copy. */
  readonly entered?: Readonly<Record<string, unknown>>;
  readonly saveFields?: (id: number, tx: Db) => Promise<unknown>;
}

/**
 * Copies a record with the values of its fields, an installation with its components: all of it or,
 * with a failure, nothing. Completes with the copy's id; with 0 when the record is gone.
 */
export function copyRecord(
  db: DbService,
  kind: CopiedKind,
  id: number,
  { suffix, code, entered, saveFields }: Copying,
): Promise<number> {
  const { name } = PLACES[kind];
  return db.transaction(async (tx) => {
    const [source] = await rowsOf(tx, kind, 'id', id);
    if (!source) return 0;
    const row: Source = { ...source, ...entered, barcode: code() };
    const copy = await add(tx, kind, [{ ...row, [name]: `${row[name]} (${suffix})` }]);
    await saveFields?.(copy, tx);
    if (kind === 'anlagen') {
      const parts = await rowsOf(tx, 'teile', 'anlage_id', id);
      const copies = parts.map((part, i) => ({ ...part, anlage_id: copy, barcode: code(i) }));
      if (parts.length) await add(tx, 'teile', copies);
    }
    return copy;
  });
}

async function rowsOf(
  tx: Db,
  kind: CopiedKind,
  column: 'id' | 'anlage_id',
  id: number,
): Promise<Source[]> {
  const { table, name } = PLACES[kind];
  const { rows } = await tx.query<Source>({
    sql: `SELECT * FROM ${table} WHERE ${column} = ? ORDER BY ${name}`,
    parameters: [id],
  });
  return rows;
}

/** The rows under ids of their own, the first of which it completes with. */
async function add(tx: Db, kind: CopiedKind, rows: readonly Source[]): Promise<number> {
  const { table } = PLACES[kind];
  const first = await getlastID(tx, table, rows.length);
  // a room has no quantity
  const counted = (row: Source) => kind !== 'raeume' && { anzahl: row['anzahl'] || 1 };
  const copies = rows.map((row, i) => ({ ...row, ...ITS_OWN, ...counted(row), id: first + i }));
  await tx.querybatch([
    insertMany(table as 'vrk_anlagen', copies as unknown as Row<'vrk_anlagen'>[]),
    copyValues(
      kind,
      rows.map(({ id }, i) => [id, first + i]),
    ),
  ]);
  return first;
}

function copyValues(
  kind: CopiedKind,
  ids: readonly (readonly [old: number, copy: number])[],
): Statement {
  const table = valuesOf(kind);
  return {
    sql: `INSERT INTO ${table} (target_id, spez_id, value)
      SELECT json_extract(pair.value, '$[1]'), V.spez_id, V.value
      FROM json_each(?) AS pair
      JOIN ${table} AS V ON V.target_id = json_extract(pair.value, '$[0]')`,
    parameters: [JSON.stringify(ids)],
  };
}
