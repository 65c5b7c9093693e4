import type { Db, DbService } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import {
  addAssessmentHeaders,
  type AssessedElement,
} from '../../evaluation/checks/assessment-headers';
import { readIds } from '../../evaluation/checks/selection';

/** The rooms and installations that the assessments list, opened or not. */
async function elementsOf(db: Db, ids: readonly number[]): Promise<AssessedElement[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_zustandsbewertung')
      .select(['zb_id', 'objekt_id', 'zb_typ', 'elemente'])
      .where('zb_id', 'in', among(ids))
      .where('zb_typ', 'in', ['raum', 'anlage'])
      .orderBy('zb_id'),
  );
  return rows.flatMap(({ elemente, ...assessment }) =>
    readIds(elemente).map((element) => ({ ...assessment, element })),
  );
}

export async function assessedInstallations(db: Db, ids: readonly number[]): Promise<number[]> {
  const elements = await elementsOf(db, ids);
  return elements.filter(({ zb_typ }) => zb_typ === 'anlage').map(({ element }) => element);
}

/**
 * Makes the header rows of elements that were never opened. The server gets no other list of the
 * elements: without them it would lose these.
 */
export function addMissingHeaders(db: DbService, ids: readonly number[]): Promise<void> {
  return db.transaction(async (tx) => {
    const headers = qb
      .selectFrom('vrk_zustandsbewertung_detail')
      .select(['zb_id', 'raum_id', 'anlage_id']);
    const { rows } = await tx.query(headers.where('zb_id', 'in', among(ids)));
    const there = new Set(rows.map((row) => `${row.zb_id} ${row.raum_id || row.anlage_id}`));
    const missing = (await elementsOf(tx, ids)).filter(
      ({ zb_id, element }) => !there.has(`${zb_id} ${element}`),
    );
    if (missing.length) await addAssessmentHeaders(tx, missing);
  });
}
