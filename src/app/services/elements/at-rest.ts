import { qb } from '../db/statements';

/** The objects that aren't out for data collection: what changes in them goes up one by one. */
export const atRest = qb.selectFrom('vrk_objekte').select('id').where('in_bearbeitung', '=', 0);
