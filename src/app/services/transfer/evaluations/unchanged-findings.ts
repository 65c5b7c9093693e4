import type { Db, DbService } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { deletions } from '../../elements/deletions';
import { ELEMENTS } from '../../elements/kinds';
import type { CheckRecord } from '../../evaluation/checks/checks';
import { log } from '../../log';
import type { Pictures } from '../../pictures/pictures.service';
import { changedHere } from '../../records/server-notes';
import type { RecordIds } from '../before/unclear-answers.service';
import { setKnown } from '../modules/put-away';
import type { IdPair } from '../upload/id-pairs';
import { photosTaken } from './as-fetched';
import { FINDINGS, findingsIn, idsOf } from './findings';

/*
 * Measures and defects come along with their evaluation. What wasn't changed here doesn't go back with it:
 * others may have gone on with it on the server.
 */

/** What comes along, and whether its photos do too: then the server wants the record with each new one. */
const COMING = { massnahmen: { photos: false }, mangel: { photos: true } } as const;

export type Coming = keyof typeof COMING;

/** By kind what was found in evaluations and goes up with them. */
export async function foundIds(
  db: Db,
  record: CheckRecord,
  ids: readonly number[],
): Promise<RecordIds> {
  const found = await findingsIn(db, record, ids);
  const all = Object.fromEntries(FINDINGS.map((kind) => [kind, idsOf(found, kind)]));
  for (const kind of Object.keys(COMING) as Coming[]) {
    const same = await unchanged(db, kind, all[kind]);
    all[kind] = all[kind].filter((id) => !same.includes(id));
  }
  return all;
}

async function unchanged(db: Db, kind: Coming, ids: readonly number[]): Promise<number[]> {
  const changed = await changedHere(db, kind, ids);
  const { photos } = COMING[kind];
  const taken = photos ? await photosTaken(db, ELEMENTS[kind].bilder, 'lokalid', ids) : [];
  return ids.filter((id) => !changed.has(id) && !taken.some((photo) => photo.id === id));
}

/**
 * Takes the unchanged ones off the device: the server has them, and only their photos are still due.
 * Completes with their ids.
 */
export async function putAwayUnchanged(
  db: DbService,
  pictures: Pictures,
  kind: Coming,
  ids: readonly number[],
): Promise<IdPair[]> {
  const { table, bilder } = ELEMENTS[kind];
  const pairs = await db.transaction(async (tx) => {
    const same = await unchanged(tx, kind, ids);
    const stored = qb.selectFrom(table as 'vrk_mangel').select(['id', 'online_id']);
    const { rows } = await tx.query(stored.where('id', 'in', among(same)));
    const known = rows.map(({ id, online_id }) => ({ altID: id, neuID: online_id ?? 0 }));
    await tx.querybatch([...setKnown(kind, bilder, known), ...deletions(kind, same)]);
    return known;
  });
  if (!COMING[kind].photos) return pairs;
  const same = pairs.map(({ altID }) => altID);
  // a copy of a photo that stays behind is no failure
  for (const each of bilder)
    await pictures.delBilder(each, same).catch((error) => log('putAwayUnchanged', error));
  return pairs;
}
