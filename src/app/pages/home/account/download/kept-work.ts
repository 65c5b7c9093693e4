import type { Files } from '../../../../platform/files';
import type { Records } from '../../../../platform/sqlite/records';
import type { Db, DbService, Tx } from '../../../../services/db/db.service';
import { dump, type DumpedRows, restore } from '../../../../services/db/dump';
import {
  columnsOf,
  TABLE_NAMES,
  type TableName,
  tablesOfReset,
} from '../../../../services/db/schema';
import { ELEMENTS, PLACE_KINDS, type PlaceKind, PLACES } from '../../../../services/elements/kinds';
import { isTold, TOLD_BY_ACCOUNT } from '../../../../services/elements/spez';
import { AHEAD } from '../../../../services/elements/upload-state';
import { type Entered, enteredHere } from '../../../../services/records/entered-values';
import { asNoted, noteBrought } from '../../../../services/records/server-notes';
import { ACCOUNT_LISTS } from './account-lists';
import { checkData } from './unsent-work';

/** Of a record that the server sent all the same, the one from here stays. */
const REPLACE = 'INSERT OR REPLACE';

type Held = ReadonlyMap<number, Entered>;

const VALUES = ['target_id', 'spez_id', 'online_id', 'value'];

/**
 * Saves unsent work in files of its own, while the account's tables are made anew. Without any such
 * work there are no files.
 */
export async function keepWork(db: Db, files: Files): Promise<Blob[]> {
  if (!(await checkData(db))) return [];
  const kept = { 'dataf.json': moduleParts(), 'dataa.json': PLACE_KINDS.flatMap(collectedParts) };
  const saved: Blob[] = [];
  for (const [name, parts] of Object.entries(kept)) {
    await files.write(name, await dump(db, parts));
    saved.push(await files.read(name));
  }
  return saved;
}

/** By table the server's ids of what comes back from the files: its reply leaves them out. */
export async function keptIds(db: Db): Promise<Record<string, readonly number[]>> {
  const ids: Record<string, readonly number[]> = {};
  for (const { table, where } of PLACE_KINDS.flatMap(collectedParts)) {
    const { rows } = await db.query<{ online_id: number }>({
      sql: `SELECT online_id FROM ${table} WHERE (${where}) AND online_id > 0`,
      parameters: [],
    });
    ids[table] = rows.map(({ online_id }) => online_id);
  }
  // others may have changed them, and only the account tells it
  for (const kind of TOLD_BY_ACCOUNT) ids[ELEMENTS[kind].values] = [];
  return ids;
}

/** Puts the work of one file into the fresh tables; what is noted of it comes with the first one. */
export async function restoreWork(db: DbService, tx: Tx, file: Blob): Promise<void> {
  const kinds = new Map<TableName, PlaceKind>(
    PLACE_KINDS.map((kind) => [PLACES[kind].values, kind]),
  );
  await db.withRecords(file, async (records) => {
    // An update of the app may have brought other tables and columns.
    for (const table of TABLE_NAMES) {
      const kind = kinds.get(table);
      if (kind) await restoreValues(tx, records, kind);
      else await restore(tx, records, { table, columns: columnsOf(table), verb: REPLACE });
    }
  });
}

/** By kind what the places hold that stay, as far as the server knows them. */
export async function keptPlaces(tx: Db): Promise<ReadonlyMap<PlaceKind, Held>> {
  const kept = new Map<PlaceKind, Held>();
  for (const kind of PLACE_KINDS) {
    const ids = await knownAhead(tx, kind);
    const here = await enteredHere(tx, kind, ids);
    kept.set(kind, new Map(ids.map((id) => [id, here(id)])));
  }
  return kept;
}

/**
 * What the account has brought into an object that is out, or into another place that stays, is no work of
 * this device.
 */
export async function noteAccount(tx: Db, kept: ReadonlyMap<PlaceKind, Held>): Promise<void> {
  for (const [kind, before] of kept)
    await noteBrought(tx, kind, await knownAhead(tx, kind), before);
}

async function knownAhead(tx: Db, kind: PlaceKind): Promise<number[]> {
  const { rows } = await tx.query<{ id: number }>({
    sql: `SELECT id FROM ${PLACES[kind].table} WHERE online_id > 0 AND ${AHEAD[kind]}`,
    parameters: [],
  });
  return rows.map(({ id }) => id);
}

/** The wipe of the device calls it: kept work and backups name all that the account holds. */
export async function removeAccountFiles(
  files: Files,
  which = /^(data[af]\.|bkp_|bilder_)/,
): Promise<void> {
  for (const { name, isFile } of await files.list(''))
    if (isFile && which.test(name)) await files.removeFile(name);
}

/** The modules' work: whatever lies in tables that the server's reply doesn't fill. */
function moduleParts(): DumpedRows[] {
  const filled = new Set<TableName>(ACCOUNT_LISTS.map(([{ table }]) => table));
  const tables = tablesOfReset(2).filter((table) => !filled.has(table));
  return tables.map((table) => ({ table }));
}

function collectedParts(kind: PlaceKind): DumpedRows[] {
  const { table, values } = PLACES[kind];
  const where = AHEAD[kind];
  const ofThem = `${isTold(kind)} AND target_id IN (SELECT id FROM ${table} WHERE ${where})`;
  return [
    { table, where },
    { table: values, where: ofThem, columns: VALUES },
  ];
}

/**
 * The server may have sent the same fields, with ids of its own: each keeps one value. That is the one from
 * here where it was changed here. Where the server tells all fields, others have emptied what it lacks.
 */
async function restoreValues(tx: Tx, records: Records, kind: PlaceKind): Promise<void> {
  const table = PLACES[kind].values;
  if (!records.lists[table]?.count) return;
  const names = VALUES.join(', ');
  const fields = (of: string) => `(target_id, spez_id) IN (SELECT target_id, spez_id FROM ${of})`;
  const told = TOLD_BY_ACCOUNT.includes(kind)
    ? `target_id IN (SELECT target_id FROM ${table})`
    : fields(table);
  await tx.querybatch([statement(`CREATE TEMP TABLE kept_values (${names})`)]);
  await restore(tx, records, { table, columns: VALUES, into: 'kept_values' });
  await tx.querybatch([
    statement(`DELETE FROM kept_values
      WHERE ${told} AND rowid IN (${asNoted(kind, 'kept_values')})`),
    statement(`DELETE FROM ${table} WHERE ${fields('kept_values')}`),
    statement(`INSERT INTO ${table} (${names}) SELECT ${names} FROM kept_values`),
    statement('DROP TABLE kept_values'),
  ]);
}

const statement = (sql: string) => ({ sql, parameters: [] });
