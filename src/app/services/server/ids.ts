import { type Db, DbService } from '../db/db.service';
import { columnsOf, type TableName, TABLES } from '../db/schema';
import { qb } from '../db/statements';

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

/** The highest id in the table that was made on the device. */
export async function highestID(db: Db, table: TableName): Promise<number | null> {
  const key = columnsOf(table).find((column) => isKey(table, column));
  const { rows } = await db.query<{ id: number | null }>({
    sql: `SELECT max("${key}") AS id FROM ${table} WHERE "${key}" >= ?`,
    parameters: [FIRST_LOCAL_ID],
  });
  return rows[0]?.id ?? null;
}

function isKey(table: TableName, column: string): boolean {
  const columns: Record<string, { sql: string }> = TABLES[table].columns;
  return columns[column].sql.includes('PRIMARY KEY');
}

/** In the transaction at hand, or in one of its own: overlapping calls then take turns. */
function atOnce<T>(db: Db, work: (tx: Db) => Promise<T>): Promise<T> {
  return db instanceof DbService ? db.transaction(work) : work(db);
}
