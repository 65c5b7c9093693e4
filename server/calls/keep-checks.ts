import type { NewRow, RowUpdate, TableName } from '../../src/app/services/db/schema.ts';
import { type CallRequest, rowList } from './call.ts';
import { heldByOthers } from './locks.ts';
import { type DeviceRow, pick } from './master-data.ts';

/** A kind of check that comes with a header row for each of its elements, and their answers. */
export interface CheckKind {
  /** As locks call it. */
  readonly lock: string;
  /** What the lists of a request are called. */
  readonly lists: { readonly checks: string; readonly headers: string; readonly answers: string };
  /** Its id in its own rows, and in them the one that the server knows it by. */
  readonly key: string;
  readonly known: string;
  /** The columns of headers and answers that name it. */
  readonly owner: string;
  readonly headers: { table: TableName; key: string; columns: readonly string[] };
  /** `header` names the header row. */
  readonly answers: { table: TableName; header: string; columns: readonly string[] };
}

/**
 * Stores what came with checks and answers their ids on the device and here. What a colleague has
 * taken out stays as it is, and isn't named.
 */
export function keepChecks(
  request: CallRequest,
  kind: CheckKind,
  keep: (check: DeviceRow) => number,
): { old: number; id: number }[] {
  const { store, data, note } = request;
  const [headers, answers] = [rowList(data[kind.lists.headers]), rowList(data[kind.lists.answers])];
  const checks = rowList(data[kind.lists.checks]);
  const known = (check: DeviceRow) => Number(check[kind.known]);
  const held = heldByOthers(request, kind.lock, checks.map(known));
  const kept = checks
    .filter((check) => !held.includes(known(check)))
    .map((check) => {
      const [old, id] = [Number(check[kind.key]), keep(check)];
      const isOwn = (row: DeviceRow) => Number(row[kind.owner]) === old;
      keepElements(store, kind, id, headers.filter(isOwn), answers.filter(isOwn));
      return { old, id };
    });
  note(`${kept.length} ${kind.lock}${held.length ? `, ${held.length} refused` : ''}`);
  return kept;
}

/** The header rows and answers as the device has them now; what it removed is removed here too. */
function keepElements(
  store: CallRequest['store'],
  { owner, headers: { table, key, columns }, answers: answer }: CheckKind,
  check: number,
  headers: readonly DeviceRow[],
  answers: readonly DeviceRow[],
): void {
  const stored = store.all<{ id: number }>(
    `SELECT ${key} AS id FROM ${table} WHERE ${owner} = ?`,
    check,
  );
  const known = new Set(stored.map(({ id }) => id));
  const newIds = new Map(
    headers.map((header) => {
      const id = Number(header[key]);
      const values = { ...pick(header, columns), [owner]: check };
      if (!known.has(id)) return [id, store.insert(table, values as NewRow<typeof table>)];
      store.update(table, id, values as RowUpdate<typeof table>, key);
      return [id, id];
    }),
  );
  store.run(
    `DELETE FROM ${table} WHERE ${owner} = ? AND ${key} NOT IN (SELECT value FROM json_each(?))`,
    check,
    [...newIds.values()],
  );
  store.run(`DELETE FROM ${answer.table} WHERE ${owner} = ?`, check);
  for (const row of answers) {
    const header = Number(row[answer.header]);
    const values = {
      ...pick(row, answer.columns),
      [owner]: check,
      // one that never came stays as it is, so that a test sees it
      [answer.header]: newIds.get(header) ?? header,
    };
    store.insert(answer.table, values as NewRow<typeof answer.table>);
  }
}
