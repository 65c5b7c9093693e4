import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { type Answers, EVALUATIONS } from '../checks/kinds';
import { generalRule } from './levels';

/*
 * Photos stay on the server when a service check comes back. An answer that couldn't have gone up without
 * one needs no second: this stands in its `bildernamen` until its question is hidden or exchanged.
 */
const ON_SERVER = 'server';

export const isThere = (bildernamen: string | null | undefined) => bildernamen === ON_SERVER;
export const noteThere = (photoThere: boolean) => (photoThere ? ON_SERVER : '');

const GENERAL: readonly Answers[] = [EVALUATIONS.qs.answers, EVALUATIONS.qs.duplicates];
const PARTS = (['fk', 'rb', 'tb'] as const).map((typ): Answers => EVALUATIONS[typ].answers);

/** For the transaction that stores the checks. */
export async function notePhotosThere(tx: Db, checks: readonly number[]): Promise<void> {
  const answersIn = ({ table, check }: Answers, ids: readonly number[]) =>
    qb
      .updateTable(table as 'vrk_audit_questions')
      .set({ bildernamen: ON_SERVER })
      .where(check as 'auditid', 'in', among(ids))
      .where((row) => row.or([row('punkte', '>=', 0), row('jein', '<>', '')]));
  const demanding = qb.selectFrom('vrk_questions').select('id').where('fotopflicht', '=', 1);
  const audits = qb.selectFrom('vrk_audits').select(['id', 'stufen', 'maxpoints', 'jein']);
  const { rows } = await tx.query(audits.where('id', 'in', among(checks)));
  await tx.querybatch([
    ...[...GENERAL, ...PARTS].map((answers) =>
      answersIn(answers, checks).where(answers.question as 'questid', 'in', demanding),
    ),
    ...rows.flatMap((row) => {
      const { jein, frageergebnisfail } = generalRule(row, true);
      const poor = jein ? [] : frageergebnisfail;
      return GENERAL.map((answers) =>
        answersIn(answers, [row.id]).where('punkte', 'in', among(poor)),
      );
    }),
  ]);
}
