import type { CodeKind } from '../codes/stored-codes';
import type { Db } from '../db/db.service';
import { ELEMENTS } from '../elements/kinds';
import { AHEAD, UNSENT } from '../elements/upload-state';
import { noteHere } from './server-notes';

/** What has an upload ahead has been changed before: the device no longer has it as the server does. */
const WORKED_ON: Record<CodeKind, string> = {
  // a kind without a column `in_bearbeitung` needs 'true', as its download has noted it
  ...UNSENT,
  raeume: AHEAD.raeume,
  anlagen: AHEAD.anlagen,
  teile: AHEAD.teile,
};

/**
 * Call it before records are changed or marked, in the same transaction: up to their first change they
 * stand here as they came from the server. An installation goes up with its components.
 */
export async function noteBeforeChange(
  tx: Db,
  kind: CodeKind,
  ids: readonly number[],
): Promise<void> {
  if (!ids.length) return;
  const among = (column: string) => `${column} IN (SELECT value FROM json_each(?))`;
  if (kind === 'teile') {
    const owners = `SELECT anlage_id AS id FROM vrk_anlagen_teile WHERE ${among('id')}`;
    return noteBeforeChange(tx, 'anlagen', await idsOf(tx, owners, ids));
  }
  const untouched = `SELECT id FROM ${ELEMENTS[kind].table} WHERE ${among('id')} AND NOT ${WORKED_ON[kind]}`;
  const own = await idsOf(tx, untouched, ids);
  await noteHere(tx, kind, own);
  if (kind !== 'anlagen') return;
  const parts = `SELECT id FROM vrk_anlagen_teile WHERE online_id > 0 AND ${among('anlage_id')}`;
  await noteHere(tx, 'teile', await idsOf(tx, parts, own));
}

async function idsOf(tx: Db, sql: string, ids: readonly number[]): Promise<number[]> {
  const { rows } = await tx.query<{ id: number }>({ sql, parameters: [JSON.stringify(ids)] });
  return rows.map(({ id }) => id);
}
