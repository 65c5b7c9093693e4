import type { Db } from '../../db/db.service';
import type { ElementKind } from '../../elements/kinds';
import { withIds } from '../../elements/rows';
import { getSpez, type SpezValue } from '../../elements/spez';

/**
 * The records whose row or field values differ from what was read for the upload: somebody has gone
 * on working while they were on their way.
 */
export async function editedSince(
  db: Db,
  kind: ElementKind,
  rows: readonly { readonly id: number }[],
  values: readonly SpezValue[] = [],
): Promise<Set<number>> {
  const ids = rows.map(({ id }) => id);
  const now = await statesNow(db, kind, ids);
  const sent = states(rows, values);
  return new Set(ids.filter((id) => now.get(id) !== sent.get(id)));
}

/** By id a text that differs as soon as anything in the record's row or field values does. */
export async function statesNow(
  db: Db,
  kind: ElementKind,
  ids: readonly number[],
): Promise<ReadonlyMap<number, string>> {
  return states((await db.query(withIds(kind, ids))).rows, await getSpez(db, kind, ids));
}

function states(
  rows: readonly { readonly id: number }[],
  values: readonly SpezValue[] = [],
): Map<number, string> {
  const states = new Map(rows.map((row) => [row.id, JSON.stringify(row)]));
  for (const { target_id, spez_id, value } of values)
    states.set(target_id, `${states.get(target_id)} ${spez_id}=${value}`);
  return states;
}
