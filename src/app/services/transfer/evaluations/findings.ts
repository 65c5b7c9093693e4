import type { Db } from '../../db/db.service';
import { among, type BatchElement, qb } from '../../db/statements';
import { ELEMENTS } from '../../elements/kinds';
import { withoutNotes } from '../../elements/notes';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import { sqlList } from '../../pictures/kinds';

/** What can be found in an evaluation. */
export const FINDINGS = ['massnahmen', 'stoerungen', 'mangel'] as const;

/** A measure, fault or defect that was found in an evaluation. */
interface Finding {
  readonly kind: (typeof FINDINGS)[number];
  readonly id: number;
  readonly evaluation: number;
}

/** Selects what was found in evaluations: `id`, `online_id` and `evaluation`, the id of that. */
export function foundIn(record: CheckRecord, kind: Finding['kind']): string {
  const check = CHECKS[record];
  const select = (column: string, where: string) =>
    `SELECT id, online_id, ${column} AS evaluation FROM ${ELEMENTS[kind].table} WHERE ${where}`;
  if (kind === 'massnahmen') return select('aid', `mn_art IN (${sqlList(check.massnahmen)})`);
  if (kind === 'mangel') return select(check.mangel, 'true');
  return 'stoerung' in check ? select(check.stoerung, 'true') : select('0', 'false');
}

/** What was found in these evaluations. */
export async function findingsIn(
  db: Db,
  record: CheckRecord,
  ids: readonly number[],
): Promise<Finding[]> {
  const found = FINDINGS.map(
    (kind) => `SELECT '${kind}' AS kind, id, evaluation FROM (${foundIn(record, kind)})`,
  );
  const { rows } = await db.query<Finding>({
    sql: `SELECT * FROM (${found.join(' UNION ALL ')})
      WHERE evaluation IN (SELECT value FROM json_each(?)) ORDER BY id`,
    parameters: [JSON.stringify(ids)],
  });
  return rows;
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
  deletions.push(withoutNotes(record, ids));
  return deletions;
}
