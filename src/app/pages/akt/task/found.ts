import type { Db } from '../../../services/db/db.service';
import type { ColumnName } from '../../../services/db/schema';
import { qb } from '../../../services/db/statements';

/** What an activity has found at an element, by the column that names it. */
interface At {
  readonly akt_id: number;
  readonly column: ColumnName<'vrk_stoerung'> & ColumnName<'vrk_mangel'>;
  readonly id: number;
}

/** The number of faults by question; those of the whole element stand under 0. */
export async function faultsAt(db: Db, at: At): Promise<ReadonlyMap<number, number>> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_stoerung')
      .select(['quest_id', ({ fn }) => fn.countAll<number>().as('count')])
      .where('akt_id', '=', at.akt_id)
      .where(at.column, '=', at.id)
      .groupBy('quest_id'),
  );
  return new Map(rows.map(({ quest_id, count }) => [quest_id, count]));
}

export async function defectsAt(db: Db, at: At): Promise<number> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_mangel')
      .select(({ fn }) => fn.countAll<number>().as('count'))
      .where('akt_id', '=', at.akt_id)
      .where(at.column, '=', at.id),
  );
  return rows[0].count;
}
