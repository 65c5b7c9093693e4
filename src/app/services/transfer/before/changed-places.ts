import type { Db } from '../../db/db.service';
import { type PlaceKind, PLACES } from '../../elements/kinds';
import { OBJECT_OF, OUT } from '../../elements/upload-state';
import { changedHere, knownOf } from '../../records/server-notes';
import type { KnownRecord } from './changed-elsewhere';
import type { RecordIds } from './unclear-answers.service';

/*
 * The known places that an upload changes on the server. What is here as it was there stays out of it.
 */

/** A place with its object. */
export interface Place extends KnownRecord {
  readonly objekt: number;
  /** Of a component, its installation. */
  readonly anlage_id?: number;
}

export const IN_OBJECTS = ['gebaeude', 'raeume', 'anlagen', 'teile'] as const;

/** What goes up of the changed records of a register, and the column that names these. */
const OF_REGISTERS = [
  ['raeume', 'raeume', 'id'],
  ['anlagen', 'anlagen', 'id'],
  ['teile', 'anlagen', 'anlage_id'],
] as const;

/** With records that were changed in a register. */
export async function placesOfRegister(
  db: Db,
  records: readonly KnownRecord[],
): Promise<readonly Place[]> {
  const found: Place[] = [];
  for (const [kind, owner, column] of OF_REGISTERS) {
    const ids = records.filter((record) => record.kind === owner).map(({ id }) => id);
    found.push(...(await changed(db, kind, column, ids)));
  }
  return found;
}

/** Among the records, in objects that are out. */
export async function placesInObjects(db: Db, records: RecordIds): Promise<readonly Place[]> {
  const found: Place[] = [];
  for (const kind of IN_OBJECTS) {
    const ids = [...(records[kind] ?? [])];
    if (ids.length)
      found.push(...(await changed(db, kind, `${OBJECT_OF[kind]} IN ${OUT} AND id`, ids)));
  }
  return found;
}

/** Those that were changed here, as far as it is noted what they were. */
async function changed(
  db: Db,
  kind: PlaceKind,
  which: string,
  ids: readonly number[],
): Promise<readonly Place[]> {
  const { rows } = await db.query<Place>({
    sql: `SELECT *, '${kind}' AS kind, ${OBJECT_OF[kind]} AS objekt FROM ${PLACES[kind].table}
      WHERE online_id > 0 AND ${which} IN (SELECT value FROM json_each(?))`,
    parameters: [JSON.stringify(ids)],
  });
  const own = await changedHere(
    db,
    kind,
    rows.map(({ id }) => id),
  );
  const noted = await knownOf(db, kind, [...own]);
  return rows.filter(({ id }) => noted.has(id));
}
