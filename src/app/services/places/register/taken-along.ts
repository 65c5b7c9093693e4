import type { Db } from '../../db/db.service';
import { PLACES } from '../../elements/kinds';
import type { RecordIds } from '../../transfer/before/unclear-answers.service';
import { type ElementRecords, stomglbildertasks } from '../../transfer/modules/element-records';
import { chosen } from '../sync/choices';
import { withPlaces } from '../sync/unsent';
import { type Chosen, componentsOf } from './upload-data';

export const idsOfRows = (rows: readonly { readonly id: number }[]) => rows.map(({ id }) => id);

/** The components of installations, and the faults and defects that the server can assign. */
export async function belongings(
  db: Db,
  kind: 'anlagen' | 'raeume',
  records: readonly Chosen[],
): Promise<{ parts: readonly Chosen[]; found: ElementRecords }> {
  const known = (rows: readonly Chosen[]) =>
    idsOfRows(rows.filter(({ online_id }) => online_id > 0));
  const parts = kind === 'anlagen' ? await componentsOf(db, idsOfRows(records)) : [];
  const { column } = PLACES[kind];
  return { parts, found: await stomglbildertasks(db, known(records), column, known(parts)) };
}

/** All that goes up with these records. */
export async function takenAlong(
  db: Db,
  kind: 'anlagen' | 'raeume',
  records: readonly Chosen[],
): Promise<RecordIds> {
  const { parts, found } = await belongings(db, kind, records);
  const places = await placesAlong(db, kind, records, parts);
  return { ...Object.fromEntries(places), stoerungen: found.stoids, mangel: found.mglids };
}

/** By kind the records, their components and the new places that they lie in; new buildings go with any room. */
export async function placesAlong(
  db: Db,
  kind: 'anlagen' | 'raeume',
  records: readonly Chosen[],
  parts: readonly Chosen[],
) {
  const created = kind === 'raeume' ? (await db.query(chosen('gebaeude', 'changed'))).rows : [];
  const places = await withPlaces(db, kind, idsOfRows(records));
  await withPlaces(db, 'teile', idsOfRows(parts), places);
  return withPlaces(db, 'gebaeude', idsOfRows(created), places);
}
