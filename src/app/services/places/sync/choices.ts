import { sql } from 'kysely';

import { among, qb } from '../../db/statements';
import { type PlaceKind, PLACES } from '../../elements/kinds';
import type { Rows } from '../../elements/rows';
import { atRest, OBJECT_OF, out, UNSENT } from '../../elements/upload-state';

/** All of these objects, which are out for data collection; or what changed in all the others. */
export type ObjectChoice = { readonly objekte: readonly number[] } | 'changed';

export function chosen(kind: PlaceKind, choice: ObjectChoice): Rows {
  const all = qb
    .selectFrom(PLACES[kind].table as 'vrk_raumbuch')
    .selectAll()
    .orderBy('id');
  const objekt = sql.raw<number>(OBJECT_OF[kind]);
  return choice === 'changed'
    ? all.where(objekt, 'in', atRest).where(sql.raw<boolean>(UNSENT[kind]))
    : all.where(objekt, 'in', out).where(objekt, 'in', among(choice.objekte));
}
