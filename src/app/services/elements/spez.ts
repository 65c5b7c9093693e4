import { sql } from 'kysely';

import type { Db } from '../db/db.service';
import type { Row } from '../db/schema';
import { among, qb } from '../db/statements';
import { fieldsAsNoted } from '../records/server-notes';
import { type ElementKind, ELEMENTS } from './kinds';

export type SpezValue = Row<'vrk_spezifikation_value'>;

/** What others enter in the fields of these comes with the account alone: no other call tells it. */
export const TOLD_BY_ACCOUNT: readonly ElementKind[] = ['objekte', 'gebaeude'];

/**
 * The condition for values that an upload takes along. An empty one stands for a field that was emptied
 * here: once the server knows the record, it may keep what it isn't told to forget.
 */
export function isTold(kind: ElementKind): string {
  const { table, key } = ELEMENTS[kind];
  const known = `SELECT ${key} FROM ${table} WHERE online_id > 0`;
  return `(value <> '' OR (value = '' AND target_id IN (${known})))`;
}

/**
 * What was entered into the user-defined fields of these records, also in those that were added since this
 * device got its account: the server empties what the list lacks. There is none where no fields are defined
 * for the kind or no value of any of the records came here: the server keeps its own then.
 */
export async function getSpez(
  db: Db,
  kind: ElementKind,
  targets: readonly number[],
): Promise<SpezValue[] | undefined> {
  const { speztyp } = ELEMENTS[kind];
  const fields = qb.selectFrom('vrk_spezifikationen').select('id').where('speztyp', '=', speztyp);
  if (!(await db.query(fields.limit(1))).rows.length) return undefined;
  const values = await db.query(
    qb
      .selectFrom(valuesOf(kind))
      .selectAll()
      .where('target_id', 'in', among(targets))
      .where('spez_id', '>', 0)
      .where(sql.raw<boolean>(isTold(kind)))
      .orderBy('spez_id'),
  );
  const blank = await withoutValues(db, kind, targets);
  const none = blank.size > 0 && targets.every((id) => blank.has(id));
  return none ? undefined : values.rows;
}

/**
 * The records by the requests that they go up in. A server can put the list of values in place of all that
 * it has of the records beside it: those whose values never came here need a request without one.
 */
export async function inRequests(
  db: Db,
  kind: ElementKind,
  ids: readonly number[],
): Promise<readonly (readonly number[])[]> {
  const blank = await withoutValues(db, kind, ids);
  const parts = [ids.filter((id) => !blank.has(id)), ids.filter((id) => blank.has(id))];
  return parts.filter((part) => part.length);
}

/**
 * Those that the server knows, while there is no value of theirs here, or none was changed where nobody can
 * tell what others have entered since.
 */
export async function withoutValues(
  db: Db,
  kind: ElementKind,
  ids: readonly number[],
): Promise<ReadonlySet<number>> {
  const { table, key, values, speztyp } = ELEMENTS[kind];
  const { rows } = await db.query<{ id: number }>({
    sql: `SELECT ${key} AS id FROM ${table} WHERE ${key} IN (SELECT value FROM json_each(?))
      AND online_id > 0 AND ${key} NOT IN (SELECT target_id FROM ${values})
      AND EXISTS (SELECT 1 FROM vrk_spezifikationen WHERE speztyp = ?)`,
    parameters: [JSON.stringify(ids), speztyp],
  });
  const same = TOLD_BY_ACCOUNT.includes(kind) ? await fieldsAsNoted(db, kind, ids) : [];
  return new Set([...rows.map(({ id }) => id), ...same]);
}

/** All tables of values have the same columns. */
export function valuesOf(kind: ElementKind): 'vrk_spezifikation_value' {
  return ELEMENTS[kind].values as 'vrk_spezifikation_value';
}
