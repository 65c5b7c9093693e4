import type { Statement } from '../../db/statements';
import { NEW } from '../../elements/upload-state';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import { FIRST_LOCAL_ID } from '../../server/ids';
import type { ParentPair } from '../modules/module-records';
import { type FINDINGS, foundIn } from './findings';

type Kind = (typeof FINDINGS)[number];

/**
 * Selects what waits for its evaluation, as `id` and `evaluation`: the server has to know that first,
 * so they go up together.
 */
export function waiting(kind: Kind): string {
  const ofEach = (Object.keys(CHECKS) as CheckRecord[]).map((record) => {
    const { table, key } = CHECKS[record];
    const waits =
      kind === 'massnahmen'
        ? // the server's own numbers can be as high
          `evaluation NOT IN (SELECT ${key} FROM ${table} WHERE online_id = ${key})`
        : // these can do without one that was deleted here
          `${NEW} AND evaluation IN (SELECT ${key} FROM ${table})`;
    return `SELECT id, evaluation FROM (${foundIn(record, kind)})
      WHERE evaluation >= ${FIRST_LOCAL_ID} AND ${waits}`;
  });
  return ofEach.join(' UNION ALL ');
}

/** Finds those among the records. `sent` are the evaluations that the server has just named. */
export function waitingAmong(
  kind: Kind,
  ids: readonly number[],
  sent: readonly ParentPair[] = [],
): Statement {
  // other pairs are of parts of evaluations
  const named = sent.filter(({ typ = 'qs' }) => typ === 'qs').map(({ altID }) => Number(altID));
  return {
    sql: `SELECT id FROM (${waiting(kind)}) WHERE id IN (SELECT value FROM json_each(?))
      AND evaluation NOT IN (SELECT value FROM json_each(?))`,
    parameters: [JSON.stringify(ids), JSON.stringify(named)],
  };
}
