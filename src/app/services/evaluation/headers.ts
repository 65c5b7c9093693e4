import type { Db } from '../db/db.service';
import type { Row } from '../db/schema';
import { insertMany } from '../db/statements';
import { getlastID } from '../server/ids';
import { converttoSQLiteDatetime, getlocalDate } from '../tools/dates';

/** What the elements of a quick check take over from it. */
export type HeaderSource = Pick<
  Row<'vrk_raumbuch_quickcheck'>,
  'id' | 'objekt_id' | 'typ' | 'cat_first' | 'quest_first'
>;

/**
 * Makes the header rows of elements of a quick check, in the transaction at hand: those of a sample
 * with the check, all others when they are shown first. Completes with the id of the first one.
 */
export async function addHeaders(
  tx: Db,
  check: HeaderSource,
  elements: readonly number[],
): Promise<number> {
  const table = 'vrk_raumbuch_quickcheck_detail';
  const first = await getlastID(tx, table, elements.length);
  const begehungsdatum = converttoSQLiteDatetime(getlocalDate());
  const rows = elements.map((element, i) => ({
    id: first + i,
    quickcheck_id: check.id,
    objekt_id: check.objekt_id ?? 0,
    [check.typ === 'raum' ? 'raum_id' : 'anlage_id']: element,
    begehungsdatum,
    bemerkung: '',
    quest_hide: '[]',
    cat_last: check.cat_first,
    quest_last: check.quest_first,
  }));
  await tx.querybatch([insertMany(table, rows)]);
  return first;
}
