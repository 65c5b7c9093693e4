import { type Db } from '../db/db.service';
import { among, qb } from '../db/statements';
import { CHECKS } from '../evaluation/checks';
import { bildertasksfor } from '../pictures/queue';

/** Faults and defects, and the queue ids of their pictures. */
export interface ElementRecords {
  readonly stoids: readonly number[];
  readonly mglids: readonly number[];
  readonly bilderIds: readonly number[];
}

type Evaluation = (typeof CHECKS)[keyof typeof CHECKS];
const onDevice = ({ table, key }: Evaluation) =>
  qb.selectFrom(table as 'vrk_audits').select(key as 'id');

/** The columns that name evaluations, with those that are here. */
const EVALUATIONS = {
  vrk_stoerung: [{ column: CHECKS.quickcheck.stoerung, here: onDevice(CHECKS.quickcheck) }],
  vrk_mangel: Object.values(CHECKS).map((each) => ({ column: each.mangel, here: onDevice(each) })),
};

/**
 * What was recorded on these rooms, or on these installations and components. What was found in an
 * evaluation that is still here goes up with that, which the server has to know first.
 */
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
        .where((row) =>
          row.and(
            EVALUATIONS[table].map(({ column, here }) => row(column as 'ref_id', 'not in', here)),
          ),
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
