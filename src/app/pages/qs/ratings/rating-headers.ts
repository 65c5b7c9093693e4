import { sql } from 'kysely';

import { insertMany, qb } from '../../../services/db/statements';
import type { Headers } from '../../../services/evaluation/checks/headers';
import { EVALUATIONS } from '../../../services/evaluation/checks/kinds';
import { converttoSQLiteDate, getlocalDate } from '../../../services/formats/dates';

/** What the answers tell here. */
const NO_CHOICE = { cat_last: '', quest_last: '', quest_hide: '' };

/** The header rows of the rooms of a service check, or of its installations and components. */
export function ratingHeaders(
  typ: 'rb' | 'tb',
  aid: number,
  bewertung_id: number,
): Required<Headers> {
  const { date, remark, values, ...header } = EVALUATIONS[typ].header;
  const table = header.table as 'vrk_raum_reinigung';
  const headers: Required<Headers> = {
    async find(db, element, itemtyp) {
      const { rows } = await db.query(
        qb
          .selectFrom(table)
          .select(['id', sql.ref<string>(remark).as('bemerkung')])
          .where('aid', '=', aid)
          .where(itemtyp as 'raum_id', '=', element),
      );
      return rows.length ? { ...rows[0], ...NO_CHOICE } : undefined;
    },
    async add(tx, element, itemtyp) {
      const today = converttoSQLiteDate(getlocalDate());
      const row = { aid, bewertung_id, [itemtyp]: element, [date]: today, ...values };
      await tx.querybatch([insertMany(table, [row])]);
      return (await headers.find(tx, element, itemtyp))!;
    },
    async save(tx, id, { bemerkung }) {
      if (bemerkung === undefined) return;
      await tx.query(
        qb
          .updateTable(table)
          .set({ [remark]: bemerkung })
          .where('id', '=', id),
      );
    },
    async remove(tx, id) {
      await tx.query(qb.deleteFrom(table).where('id', '=', id));
    },
  };
  return headers;
}
