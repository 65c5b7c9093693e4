import type { Db } from '../../../../services/db/db.service';
import { among, qb } from '../../../../services/db/statements';
import { ELEMENTS } from '../../../../services/elements/kinds';
import { noted } from '../../../../services/elements/notes';
import { changedHere } from '../../../../services/records/server-notes';
import { photosTaken } from '../../../../services/transfer/evaluations/as-fetched';

/** What people take over to look at it, and then leave as it is. */
export type LookedAt = 'stoerungen' | 'mangel' | 'ticket' | 'massnahmen';

/**
 * Those of the server's records that hold nothing from here: no change, no photo and nothing typed. One that the
 * server may no longer have as it is here isn't among them.
 */
export async function untouched(db: Db, kind: LookedAt): Promise<number[]> {
  const { table, bilder } = ELEMENTS[kind];
  const known = qb
    .selectFrom(table as 'vrk_mangel')
    .select('id')
    .where('online_id', '>', 0);
  const ids = (await db.query(known)).rows.map(({ id }) => id);
  const forms = qb.selectFrom('lokal_unfinished').select('record_id').where('kind', '=', kind);
  const typed = (await db.query(forms.where('record_id', 'in', among(ids)))).rows;
  const touched = new Set([
    ...(await changedHere(db, kind, ids)),
    ...(await photosTaken(db, bilder, 'lokalid', ids)).map(({ id }) => id),
    ...typed.map(({ record_id }) => record_id),
    ...(await noted(db, 'notLocked', kind)),
  ]);
  return ids.filter((id) => !touched.has(id));
}
