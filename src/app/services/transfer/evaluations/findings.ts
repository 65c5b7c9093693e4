import type { Db } from '../../db/db.service';
import { among, type BatchElement, qb } from '../../db/statements';
import { type CheckRecord, CHECKS } from '../../evaluation/checks';
import { listed } from '../../pictures/kinds';
import type { RecordIds } from '../unclear-answers.service';

/** What can be found in an evaluation. */
export const FINDINGS = ['massnahmen', 'stoerungen', 'mangel'] as const;

/** A measure, fault or defect that was found in an evaluation. */
interface Finding {
  readonly kind: (typeof FINDINGS)[number];
  readonly id: number;
  readonly evaluation: number;
}

/** What was found in these evaluations. */
export async function findingsIn(
  db: Db,
  record: CheckRecord,
  ids: readonly number[],
): Promise<Finding[]> {
  const check = CHECKS[record];
  const found = [
    `SELECT 'massnahmen' AS kind, id, aid AS evaluation FROM vrk_massnahmen
      WHERE mn_art IN (${listed(check.massnahmen)})`,
    `SELECT 'mangel', id, ${check.mangel} FROM vrk_mangel`,
    ...('stoerung' in check
      ? [`SELECT 'stoerungen', id, ${check.stoerung} FROM vrk_stoerung`]
      : []),
  ];
  const { rows } = await db.query<Finding>({
    sql: `SELECT * FROM (${found.join(' UNION ALL ')})
      WHERE evaluation IN (SELECT value FROM json_each(?)) ORDER BY id`,
    parameters: [JSON.stringify(ids)],
  });
  return rows;
}

/** The same by kind, for the question before an upload. */
export async function foundIds(
  db: Db,
  record: CheckRecord,
  ids: readonly number[],
): Promise<RecordIds> {
  const found = await findingsIn(db, record, ids);
  return Object.fromEntries(FINDINGS.map((kind) => [kind, idsOf(found, kind)]));
}

export function idsOf(findings: readonly Finding[], kind: Finding['kind']): number[] {
  return findings.filter((each) => each.kind === kind).map(({ id }) => id);
}

/** Deletes evaluations with their answers. What was found in them is deleted by itself. */
export function deleteChecks(record: CheckRecord, ids: readonly number[]): BatchElement[] {
  const check = CHECKS[record];
  const deletions: BatchElement[] = [...check.below, { table: check.table, check: check.key }].map(
    (each) =>
      qb
        .deleteFrom(each.table as 'vrk_raumbuch_questions')
        .where(each.check as 'quickcheck_id', 'in', among(ids)),
  );
  if ('shared' in check) {
    const { table, by } = check.shared;
    const used = qb.selectFrom(check.table).select(by);
    deletions.push(qb.deleteFrom(table).where('id', 'not in', used));
  }
  return deletions;
}
