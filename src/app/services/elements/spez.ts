import { sql } from 'kysely';

import type { Db } from '../db/db.service';
import type { Row } from '../db/schema';
import { among, qb } from '../db/statements';
import { fieldsAsNoted } from '../records/server-notes';
import { type ElementKind, ELEMENTS } from './kinds';

export type SpezValue = Row<'vrk_spezifikation_value'>;

/**
 * Both are missing where no fields are defined for the kind, and the list where no value of any of the
 * records came here: the server keeps its own then.
 */
interface Spez {
  spezliste?: SpezValue[];
  spezids?: number[];
}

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

/** What was entered into the user-defined fields of these records. */
export async function getSpez(
  db: Db,
  kind: ElementKind,
  targets: readonly number[],
): Promise<Spez> {
  const definitions = await db.query(fieldsOf(kind).orderBy('gruppe').orderBy('pos'));
  if (!definitions.rows.length) return {};
  const spezids = definitions.rows.map(({ id }) => id);
  const values = await db.query(
    qb
      .selectFrom(valuesOf(kind))
      .selectAll()
      .where('target_id', 'in', among(targets))
      .where('spez_id', 'in', among(spezids))
      .where(sql.raw<boolean>(isTold(kind)))
      .orderBy('spez_id'),
  );
  const blank = await withoutValues(db, kind, targets);
  const none = blank.size > 0 && targets.every((id) => blank.has(id));
  return none ? { spezids } : { spezliste: values.rows, spezids };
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

/** Downloaded values of measures know only the server's id: gives them to the local records. */
export async function mnSpezSync(db: Db, mnids: readonly number[]): Promise<void> {
  try {
    await db.query(
      qb
        .updateTable('vrk_spezifikation_value_mn')
        .set((value) => ({
          target_id: value
            .selectFrom('vrk_massnahmen as M')
            .select('M.id')
            .whereRef('M.online_id', '=', 'vrk_spezifikation_value_mn.online_id')
            .limit(1)
            .$asScalar()
            .$notNull(),
        }))
        .where('target_id', '=', 0)
        .where('online_id', 'in', among<number | null>(mnids))
        .where('online_id', 'in', qb.selectFrom('vrk_massnahmen').select('online_id')),
    );
  } catch (error) {
    const reason = error instanceof Error ? error.message : error;
    throw new Error(`mnSpezSync Fehler: ${reason}`, { cause: error });
  }
}

/** The definitions of the kind's fields. */
function fieldsOf(kind: ElementKind) {
  const { speztyp } = ELEMENTS[kind];
  return qb.selectFrom('vrk_spezifikationen').select('id').where('speztyp', '=', speztyp);
}

/** All tables of values have the same columns. */
export function valuesOf(kind: ElementKind): 'vrk_spezifikation_value' {
  return ELEMENTS[kind].values as 'vrk_spezifikation_value';
}
