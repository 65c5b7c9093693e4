import { sql } from 'kysely';

import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { type Evaluation, EVALUATIONS } from '../checks/kinds';
import type { Evaluated } from './answers';
import { isThere } from './photos-there';
import { type Frage, newFrage } from './question';

/** What an element is asked. */
interface OwnQuestions {
  /** Its own choice. */
  readonly questions: readonly number[];
  readonly hidden: readonly number[];
}

/**
 * The questions of an element in one category, with their answers: its own choice, and whatever else
 * has been answered there. Of some kinds only the latter, once there is any.
 */
export async function questionsOf(
  db: Db,
  { typ, check, katref, itemkompref, itemtyp, itemref }: Evaluated,
  { questions, hidden }: OwnQuestions,
): Promise<Frage[]> {
  const { answers, asksWhatIsAnswered, demandsPhotos }: Evaluation = EVALUATIONS[typ];
  const given = qb
    .selectFrom(answers.table as 'vrk_raumbuch_questions')
    .select([
      sql.ref<number>(answers.question).as('quest_id'),
      'punkte',
      'jein',
      'bemerkung',
      'bilder',
      'bildernamen',
      'hide',
    ])
    .where(sql.ref(answers.check), '=', check)
    .where(sql.ref(itemtyp), '=', itemref);
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_questions as Q')
      .leftJoin(given.as('A'), 'A.quest_id', 'Q.id')
      .select(['Q.id', 'Q.name', 'Q.pflicht', 'Q.fotopflicht', 'Q.kommentar'])
      .select(['A.quest_id', 'A.punkte', 'A.jein', 'A.bemerkung', 'A.hide'])
      .select(['A.bilder', 'A.bildernamen'])
      .where('Q.ref', '=', katref)
      .where((row) => row.or([row('Q.id', 'in', among(questions)), row('A.quest_id', '>', 0)]))
      .orderBy('Q.pos')
      .orderBy('Q.name'),
  );
  const answered = asksWhatIsAnswered ? rows.filter(({ quest_id }) => quest_id) : [];
  const asked = answered.length ? answered : rows;
  return asked.map(({ id, name, pflicht, fotopflicht, kommentar, quest_id, ...answer }) => {
    const punkte = Math.max(answer.punkte ?? -1, -1);
    return newFrage({
      id,
      name,
      ref: katref,
      komp: itemkompref,
      pf: pflicht,
      ...(demandsPhotos && { fpf: fotopflicht, photoThere: isThere(answer.bildernamen) }),
      kommentar,
      punkte,
      // one tap on its save button says that there is no failure
      punkte2: Math.max(punkte, 0),
      jein: answer.jein ?? '',
      bemerkung: answer.bemerkung ?? '',
      bilder: answer.bilder ?? 0,
      stored: !!quest_id,
      disabled: quest_id ? answer.hide === 1 : hidden.includes(id),
      sto: 0,
    });
  });
}
