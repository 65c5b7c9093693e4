import { type Db } from '../db/db.service';
import { among, qb } from '../db/statements';
import { bildertasksfor } from '../pictures/queue';

/** Faults and defects, and the queue ids of their pictures. */
export interface ElementRecords {
  readonly stoids: readonly number[];
  readonly mglids: readonly number[];
  readonly bilderIds: readonly number[];
}

/** What was recorded on these rooms, or on these installations and components. */
export async function stomglbildertasks(
  db: Db,
  ids: readonly number[],
  column: 'anlage_id' | 'raum_id',
  bauteileids: readonly number[] = [],
): Promise<ElementRecords> {
  const on = async (table: 'vrk_stoerung' | 'vrk_mangel') => {
    const { rows } = await db.query(
      qb
        .selectFrom(table as 'vrk_stoerung')
        .select('id')
        .where((row) =>
          row.or([row(column, 'in', among(ids)), row('teil_id', 'in', among(bauteileids))]),
        )
        .orderBy('id'),
    );
    return rows.map(({ id }) => id);
  };
  const stoids = await on('vrk_stoerung');
  const mglids = await on('vrk_mangel');
  const bilderIds = [
    ...(await bildertasksfor(db, 'mangel', 'lokalid', mglids)),
    ...(await bildertasksfor(db, 'stobilder', 'lokalid', stoids)),
  ];
  return { stoids, mglids, bilderIds };
}
