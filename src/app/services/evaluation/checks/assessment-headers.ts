import type { Db } from '../../db/db.service';
import type { Row } from '../../db/schema';
import { insertMany, qb } from '../../db/statements';
import { PLACES } from '../../elements/kinds';
import { converttoSQLiteDatetime, getlocalDate } from '../../formats/dates';
import { getlastID } from '../../server/ids';
import type { HeaderRow, Headers } from './headers';

const TABLE = 'vrk_zustandsbewertung_detail';

type Assessment = Pick<Row<'vrk_zustandsbewertung'>, 'zb_id' | 'objekt_id' | 'zb_typ'>;

/** What can be assessed. */
export const ASSESSED = [PLACES.objekte, PLACES.gebaeude, PLACES.raeume, PLACES.anlagen] as const;

/** The column by which an assessment names its elements. */
function columnOf({ zb_typ }: Pick<Assessment, 'zb_typ'>) {
  return (ASSESSED.find(({ typ }) => typ === zb_typ) ?? PLACES.objekte).column;
}

/** An element of a condition assessment. */
export interface AssessedElement extends Assessment {
  readonly element: number;
}

/** Makes the header rows of elements. Completes with the id of the first one. */
export async function addAssessmentHeaders(
  tx: Db,
  elements: readonly AssessedElement[],
): Promise<number> {
  const first = await getlastID(tx, TABLE, elements.length);
  const zbd_datum = converttoSQLiteDatetime(getlocalDate());
  const rows = elements.map(({ zb_id, objekt_id, zb_typ, element }, i) => ({
    zbd_id: first + i,
    zb_id,
    objekt_id,
    [columnOf({ zb_typ })]: element,
    zbd_bemerkung: '',
    zbd_datum,
  }));
  await tx.querybatch([insertMany(TABLE, rows)]);
  return first;
}

/** All elements are asked the same. What is hidden stands in the answers. */
const SAME = { cat_last: '', quest_last: '', quest_hide: '' };

/** An element that was only looked at keeps its row: by these the server knows the elements. */
export function assessmentHeaders(check: Assessment): Headers {
  return {
    async find(db, element) {
      const { rows } = await db.query(
        qb
          .selectFrom(TABLE)
          .select(['zbd_id as id', 'zbd_bemerkung as bemerkung'])
          .where('zb_id', '=', check.zb_id)
          .where(columnOf(check), '=', element)
          .orderBy('zbd_id'),
      );
      return rows.length ? { ...rows[0], ...SAME } : undefined;
    },
    async add(tx, element) {
      const id = await addAssessmentHeaders(tx, [{ ...check, element }]);
      return { id, bemerkung: '', ...SAME };
    },
    async save(tx, id, { bemerkung }: Partial<HeaderRow>) {
      if (bemerkung === undefined) return;
      const update = qb.updateTable(TABLE).set({ zbd_bemerkung: bemerkung });
      await tx.query(update.where('zbd_id', '=', id));
    },
  };
}
