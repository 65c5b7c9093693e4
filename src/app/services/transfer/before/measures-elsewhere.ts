import type { Db } from '../../db/db.service';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import { sqlList } from '../../pictures/kinds';
import type { Reply } from '../../records/entered-values';
import type { Server } from '../../server/call';
import { listsIn } from '../evaluations/packages';
import { knownId } from '../evaluations/sent-checks';
import { type Changed, compare, type KnownRecord } from './changed-elsewhere';

/** A measure of a check, with what its server is asked for: that check, or the package it is in. */
interface OfCheck extends KnownRecord {
  readonly record: CheckRecord;
  readonly asked: number;
}

/**
 * No call tells of the measures of checks alone. Without the `lists` an answer says nothing; without any package
 * there may be none.
 */
const DOWNLOADS = {
  quickcheck: { func: 'downloadQC', ids: 'data1', asked: knownId('id'), lists: ['qc'] },
  servicecheck: { func: 'downloadPakete', ids: 'data', asked: 'pakete_id', lists: [] },
  zustandsbewertung: { func: 'downloadZB', ids: 'data1', asked: knownId('zb_id'), lists: ['zb'] },
} as const satisfies Record<CheckRecord, object>;

const RECORDS = Object.keys(DOWNLOADS) as CheckRecord[];

/** Those among the measures that the server knows with their check. */
export async function measuresOfChecks(db: Db, ids: readonly number[]): Promise<OfCheck[]> {
  const ofEach = RECORDS.map((record) => {
    const { table, key, massnahmen } = CHECKS[record];
    return `SELECT M.*, 'massnahmen' AS kind, '${record}' AS record, asked
      FROM vrk_massnahmen AS M
        JOIN (SELECT ${key} AS owner, ${DOWNLOADS[record].asked} AS asked FROM ${table}) ON owner = aid
      WHERE mn_art IN (${sqlList(massnahmen)}) AND online_id > 0
        AND id IN (SELECT value FROM json_each(?1))`;
  });
  const sql = ofEach.join(' UNION ALL ');
  return (await db.query<OfCheck>({ sql, parameters: [JSON.stringify(ids)] })).rows;
}

/** Those that somebody else has changed meanwhile. */
export async function measuresElsewhere(
  db: Db,
  server: Server,
  measures: readonly OfCheck[],
): Promise<readonly Changed[]> {
  const changed = RECORDS.map(async (record) => {
    const own = measures.filter((each) => each.record === record);
    if (!own.length) return [];
    const { func, ids, lists } = DOWNLOADS[record];
    const body = { [ids]: [...new Set(own.map(({ asked }) => asked))] };
    const reply = await server.call<Reply>(func, {}, { body, lists });
    const { mn, mnspez } = Array.isArray(reply) ? listsIn(reply) : reply;
    return compare(db, 'massnahmen', own, { data: mn, spez: mnspez });
  });
  return (await Promise.all(changed)).flat();
}
