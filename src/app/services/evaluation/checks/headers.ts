import type { Db } from '../../db/db.service';
import type { Row } from '../../db/schema';
import { insertMany, qb } from '../../db/statements';
import { PLACES } from '../../elements/kinds';
import { converttoSQLiteDatetime, getlocalDate } from '../../formats/dates';
import { getlastID } from '../../server/ids';
import type { Evaluated } from '../answers/answers';

type Itemtyp = Evaluated['itemtyp'];

/** Where a kind of evaluation keeps what it knows of an element besides the answers. */
export interface Headers {
  find(db: Db, element: number, itemtyp: Itemtyp): Promise<HeaderRow | undefined>;
  add(tx: Db, element: number, itemtyp: Itemtyp): Promise<HeaderRow>;
  save(tx: Db, id: number, values: Partial<HeaderRow>): Promise<void>;
  /** Without it the row stays when nothing was entered for the element. */
  remove?(tx: Db, id: number): Promise<void>;
}

/** What a check keeps about one of its elements besides the answers. */
export interface HeaderRow {
  /** `komp` of the questions, unless they have another one. */
  id: number;
  /** The main remark. */
  bemerkung: string;
  /** The element's own choice of categories and questions, and what is hidden of these: JSON texts. Empty where the answers tell it. */
  cat_last: string;
  quest_last: string;
  quest_hide: string;
}

const TABLE = 'vrk_raumbuch_quickcheck_detail';
const header = qb
  .selectFrom(TABLE)
  .select(['id', 'bemerkung', 'cat_last', 'quest_last', 'quest_hide']);

/** What the elements of a quick check take over from it. */
type HeaderSource = Pick<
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
  const first = await getlastID(tx, TABLE, elements.length);
  const begehungsdatum = converttoSQLiteDatetime(getlocalDate());
  const rows = elements.map((element, i) => ({
    id: first + i,
    quickcheck_id: check.id,
    objekt_id: check.objekt_id ?? 0,
    [elementColumn(check)]: element,
    begehungsdatum,
    bemerkung: '',
    quest_hide: '[]',
    cat_last: check.cat_first,
    quest_last: check.quest_first,
  }));
  await tx.querybatch([insertMany(TABLE, rows)]);
  return first;
}

export function quickCheckHeaders(check: HeaderSource): Required<Headers> {
  return {
    async find(db, element) {
      const { rows } = await db.query(
        header.where('quickcheck_id', '=', check.id).where(elementColumn(check), '=', element),
      );
      return rows.at(0);
    },
    async add(tx, element) {
      const id = await addHeaders(tx, check, [element]);
      return (await tx.query(header.where('id', '=', id))).rows[0];
    },
    async save(tx, id, values) {
      await tx.query(qb.updateTable(TABLE).set(values).where('id', '=', id));
    },
    async remove(tx, id) {
      await tx.query(qb.deleteFrom(TABLE).where('id', '=', id));
    },
  };
}

export const elementColumn = ({ typ }: Pick<HeaderSource, 'typ'>) =>
  PLACES[typ === 'raum' ? 'raeume' : 'anlagen'].column;
