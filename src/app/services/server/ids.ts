import { type Db, DbService } from '../db/db.service';
import { keyColumn, type TableName } from '../db/schema';
import { qb } from '../db/statements';
import { PLACES } from '../elements/kinds';
import { idsIn } from '../elements/references';

/** Ids made on the device start here, apart from those of the server. */
export const FIRST_LOCAL_ID = 1000000;

/**
 * The id for a new record, or the first of `count` ids in a row. Works inside a transaction too.
 * It never gives an id that isn't free: when none can be had, it fails with the database's error.
 */
export function getlastID(db: Db, table: TableName, count = 1): Promise<number> {
  return atOnce(db, async (tx) => {
    const counter = await tx.query(
      qb.selectFrom('vrk_lastids').select('lastid').where('tabelle', '=', table),
    );
    const last = counter.rows[0]?.lastid ?? (await highestID(tx, table)) ?? FIRST_LOCAL_ID - 1;
    const lastid = last + count;
    if (counter.rows.length) await setlastID(tx, table, lastid);
    else await tx.query(qb.insertInto('vrk_lastids').values({ tabelle: table, lastid }));
    return last + 1;
  });
}

/** Moves the counter of a table that has one. For several ids at once, ask `getlastID` for them. */
export async function setlastID(db: Db, table: TableName, lastid: number): Promise<void> {
  await db.query(qb.updateTable('vrk_lastids').set({ lastid }).where('tabelle', '=', table));
}

/**
 * The highest id made on the device that the table holds or that something still names: given to a
 * new record, it would bring along what waits for another one.
 */
export async function highestID(db: Db, table: TableName): Promise<number | null> {
  const place = Object.values(PLACES).find((each) => each.table === table);
  const columns = [{ table, fieldname: keyColumn(table) }, ...(place?.references ?? []), ...MIXED];
  const { rows } = await db.query<{ id: number | null }>({
    sql: `SELECT max(id) AS id FROM (${columns.map(localIDs).join(' UNION ALL ')})`,
    parameters: [],
  });
  return rows[0]?.id ?? null;
}

/**
 * Photos and notes name records of many kinds, and what was found in an evaluation can outlive that; to
 * respect each number for all kinds costs nothing.
 */
const MIXED = [
  ...['qc_id', 'qs_id', 'zb_id'].map((fieldname) => ({ table: 'vrk_mangel', fieldname })),
  { table: 'vrk_stoerung', fieldname: 'ref_id' },
  ...['lokalid', 'onlineid', 'objekt_id', 'itemid'].map((fieldname) => ({
    table: 'bilder_protokoll',
    fieldname,
  })),
  { table: 'lokal_notes', fieldname: 'record_id' },
  { table: 'lokal_unfinished', fieldname: 'record_id' },
];

const localIDs = (column: Parameters<typeof idsIn>[0]) =>
  `SELECT max(id) AS id FROM (${idsIn(column)}) WHERE id >= ${FIRST_LOCAL_ID}`;

/** In the transaction at hand, or in one of its own: overlapping calls then take turns. */
function atOnce<T>(db: Db, work: (tx: Db) => Promise<T>): Promise<T> {
  return db instanceof DbService ? db.transaction(work) : work(db);
}
