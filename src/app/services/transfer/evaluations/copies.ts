import type { Db } from '../../db/db.service';
import { SENT } from '../../elements/kinds';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import type { Clash } from '../download/delivery';
import { asFetched } from './as-fetched';
import { type FileRemoval, removeChecks } from './check-removal';
import { findingsIn } from './findings';
import { knownId } from './sent-checks';

/** An evaluation of the server on this device. */
interface Copy {
  readonly id: number;
  /** The id by which the server knows it. */
  readonly known: number;
  /** Below 0 while its upload isn't finished, see `sent-checks.ts`. */
  readonly online_id: number | null;
  readonly name: string | null;
}

async function copiesOf(db: Db, record: CheckRecord, ids: readonly number[]): Promise<Copy[]> {
  const { table, key } = CHECKS[record];
  const { name } = SENT[record];
  const sql = `SELECT * FROM
      (SELECT ${key} AS id, ${knownId(key)} AS known, online_id, ${name} AS name
       FROM ${table})
    WHERE known IN (SELECT value FROM json_each(?)) ORDER BY known`;
  return (await db.query<Copy>({ sql, parameters: [JSON.stringify(ids)] })).rows;
}

const isWhole = ({ online_id }: Copy) => (online_id ?? 0) > 0;

/** Those of the server's evaluations whose copy here isn't as it came. */
export async function clashingCopies(
  db: Db,
  record: CheckRecord,
  ids: readonly number[],
): Promise<Clash[]> {
  const copies = await copiesOf(db, record, ids);
  const whole = copies.filter(isWhole).map(({ id }) => id);
  const same = await asFetched(db, record, whole);
  return copies
    .filter(({ id }) => !same.has(id))
    .map((copy) => ({
      online_id: copy.known,
      name: copy.name ?? '',
      // some of what was found in it is only here, and the server waits for it
      changed: !isWhole(copy),
      ...((copy.online_id ?? 0) < 0 && { why: 'partly' }),
    }));
}

/**
 * Takes away the copies that are replaced: all but those that `stay`. `fresh` are the evaluations to
 * store then. `asSent` are those of them that hold nothing from here: what was found in an evaluation can
 * outlive it, and must not go with an untouched copy.
 */
export async function makeRoom(
  tx: Db,
  record: CheckRecord,
  ids: readonly number[],
  stay: ReadonlySet<number>,
): Promise<{ fresh: ReadonlySet<number>; asSent: number[]; removeFiles: FileRemoval }> {
  const copies = await copiesOf(tx, record, ids);
  const replaced = copies.filter((copy) => isWhole(copy) && !stay.has(copy.known));
  const kept = new Set(copies.filter((copy) => !replaced.includes(copy)).map(({ known }) => known));
  const removeFiles = await removeChecks(
    tx,
    record,
    replaced.map(({ id }) => id),
  );
  const fresh = ids.filter((id) => !kept.has(id));
  const found = new Set((await findingsIn(tx, record, fresh)).map(({ evaluation }) => evaluation));
  return { fresh: new Set(fresh), asSent: fresh.filter((id) => !found.has(id)), removeFiles };
}
