/*
 * Finds which faults and defects recorded at given rooms, installations or components can go up,
 * leaving out those that wait for their evaluation, and the queue ids of their pictures. The
 * pictures are looked up by the record ids found first, so both record queries have to end before.
 */
import { sql } from 'kysely';

import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { ELEMENTS } from '../../elements/kinds';
import { bildertasksfor } from '../../pictures/queue';
import { waiting } from '../evaluations/waiting';

/** Faults and defects, and the queue ids of their pictures. */
export interface ElementRecords {
  readonly stoids: readonly number[];
  readonly mglids: readonly number[];
  readonly bilderIds: readonly number[];
}

/**
 * What was recorded on these rooms, or on these installations and components, unless it waits for its
 * evaluation.
 */
export async function stomglbildertasks(
  db: Db,
  ids: readonly number[],
  column: 'anlage_id' | 'raum_id',
  bauteileids: readonly number[] = [],
): Promise<ElementRecords> {
  const on = async (kind: 'stoerungen' | 'mangel') => {
    // Both tables are queried through the type of `vrk_stoerung`, while the real name comes from
    // ELEMENTS, so the columns used here must exist in both.
    const { rows } = await db.query(
      qb
        .selectFrom(ELEMENTS[kind].table as 'vrk_stoerung')
        .select('id')
        .where((row) =>
          row.or([row(column, 'in', among(ids)), row('teil_id', 'in', among(bauteileids))]),
        )
        .where('id', 'not in', sql.raw<number>(`(SELECT id FROM (${waiting(kind)}))`))
        .orderBy('id'),
    );
    return rows.map(({ id }) => id);
  };
  const stoids = await on('stoerungen');
  const mglids = await on('mangel');
  const pictures = await Promise.all([
    bildertasksfor(db, 'mangel', 'lokalid', mglids),
    ...ELEMENTS.stoerungen.bilder.map((each) => bildertasksfor(db, each, 'lokalid', stoids)),
  ]);
  return { stoids, mglids, bilderIds: pictures.flat() };
}
