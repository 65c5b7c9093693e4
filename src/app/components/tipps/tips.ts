import type { Db } from '../../services/db/db.service';
import { among, qb } from '../../services/db/statements';

export async function questionsWithTips(
  db: Db,
  questions: readonly number[],
): Promise<ReadonlySet<number>> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_questions_tipps')
      .innerJoin('vrk_questions', 'vrk_questions.id', 'quest_id')
      .where('quest_id', 'in', among(questions))
      .select('quest_id')
      .distinct(),
  );
  return new Set(rows.map(({ quest_id }) => quest_id));
}
