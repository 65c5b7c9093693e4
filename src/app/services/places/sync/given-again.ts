import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { deletions } from '../../elements/deletions';
import { PLACE_KINDS, type PlaceKind, PLACES } from '../../elements/kinds';
import { idsIn } from '../../elements/references';
import { AHEAD } from '../../elements/upload-state';
import { sqlList } from '../../pictures/kinds';
import { getlastID } from '../../server/ids';
import type { IdPair } from '../../transfer/upload/id-pairs';
import { chosen } from './choices';
import type { Given } from './new-ids.service';
import { PHOTO_OWNER, rekey } from './rekey';

/**
 * After its data were restored a server gives ids once more, and what had them here is no longer
 * there. Mere copies go. Those with work on them become new records of this device again, which the
 * next upload sends.
 */
export async function makeWay(tx: Db, kind: PlaceKind, pairs: readonly IdPair[]): Promise<Given[]> {
  const sent = new Set(pairs.map(({ altID }) => altID));
  const taken = pairs.map(({ neuID }) => neuID).filter((id) => !sent.has(id));
  const { rows } = await tx.query<{ id: number; work: 0 | 1 }>({
    sql: `SELECT id, (${AHEAD[kind]} OR id IN (${named(kind)})) IS TRUE AS work
      FROM ${PLACES[kind].table} WHERE id IN (SELECT value FROM json_each(?))`,
    parameters: [JSON.stringify(taken)],
  });
  if (!rows.length) return [];
  const ids = (work: 0 | 1) => rows.filter((row) => row.work === work).map(({ id }) => id);
  await tx.querybatch(deletions(kind, ids(0)));
  // a form that is open on a copy must not store into the record that has its id now
  const gone = { kind, pairs: await withNewIds(tx, kind, ids(0)) };
  return [gone, ...(await renew(tx, kind, ids(1)))];
}

/** Selects the records that anything refers to. Field values alone come with any copy, notes with most. */
function named(kind: PlaceKind): string {
  const { values, references, bilder } = PLACES[kind];
  return [
    ...references.filter(({ table }) => ![values, 'lokal_notes'].includes(table)).map(idsIn),
    `SELECT record_id FROM lokal_notes WHERE kind = '${kind}' AND note = 'underway'`,
    `SELECT ${PHOTO_OWNER} FROM bilder_protokoll WHERE tp IN (${sqlList(bilder)})`,
  ].join(' UNION ALL ');
}

async function withNewIds(tx: Db, kind: PlaceKind, ids: readonly number[]): Promise<IdPair[]> {
  const first = await getlastID(tx, PLACES[kind].table, ids.length);
  return ids.map((altID, i) => ({ altID, neuID: first + i }));
}

async function renew(tx: Db, kind: PlaceKind, ids: readonly number[]): Promise<Given[]> {
  if (!ids.length) return [];
  const pairs = await withNewIds(tx, kind, ids);
  const fresh = pairs.map(({ neuID }) => neuID);
  await tx.querybatch([
    ...rekey(kind, pairs, { tosend: false }, new Set(ids)),
    qb
      .updateTable(PLACES[kind].table as 'vrk_raumbuch')
      .set({ online_id: 0 })
      .where('id', 'in', among(fresh)),
  ]);
  const given: Given[] = [{ kind, pairs }];
  if (kind !== 'objekte') return given;

  // an object goes up as a whole: by their old ids its rooms would overwrite those of others
  for (const each of PLACE_KINDS.filter((place) => place !== kind)) {
    const all = await tx.query(chosen(each, { objekte: fresh }));
    const known = all.rows.filter(({ online_id }) => online_id).map(({ id }) => id);
    given.push(...(await renew(tx, each, known)));
  }
  return given;
}
