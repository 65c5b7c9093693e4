import type { Store } from '../store.ts';
import { ROOTS, categoryNamed } from './categories.ts';
import { addCheckMeasure } from './checks.ts';
import { answersOf, countProgress, generalQuestions } from './service-check-answers.ts';
import type { ElementRef } from './task-elements.ts';

/** Categories with names of their own and doubled ones, a hidden question, measures in all evaluations. */
export function addFindings(
  store: Store,
  aid: number,
  raum_id: number,
  plant: readonly ElementRef[],
): void {
  const [staff, proofs] = ['Personal', 'Nachweise'].map(
    (name) => categoryNamed(ROOTS.service, name).id,
  );
  const night = addDuplicate(store, aid, staff!, "Nachtschicht 'Süd'", 2);
  addDuplicate(store, aid, staff!, 'Vertretung', 0);
  const hidden = generalQuestions(store, aid).at(-1)!;
  store.update('vrk_audits', aid, {
    quest_hide: JSON.stringify([String(hidden.id)]),
    dupname: JSON.stringify([{ kid: String(proofs), name: 'Leistungsnachweise "2. Halbjahr"' }]),
  });
  countProgress(store, aid);

  const measure = (
    mn_art: string,
    beschreibung: string,
    more: Parameters<typeof addCheckMeasure>[1],
  ) => addCheckMeasure(store, { aid, objekt_id: 2, stufe_dup: -1, mn_art, beschreibung, ...more });
  const questid = (table: string, where: string, id: number) =>
    store.first<{ bewertung_id: number; quest_id: number }>(
      `SELECT bewertung_id, questid AS quest_id FROM ${table} WHERE aid = ? AND ${where} = ?`,
      aid,
      id,
    );
  const { id: quest_id } = generalQuestions(store, aid).find(({ ref }) => ref === staff)!;
  measure('ServiceCheck', 'Beschäftigte nachschulen', { stufe: staff, quest_id });
  measure('ServiceCheck', 'Schichtplan vorlegen', { stufe: staff, stufe_dup: night, quest_id });
  measure('Reinigung', 'Teppich grundreinigen', {
    raum_id,
    ...questid('vrk_reinigung_questions', 'raum_id', raum_id),
  });
  for (const { typ, id } of plant.slice(0, 2))
    measure('Anlagen', typ === 'anlage' ? 'Zugang freiräumen' : 'Plakette erneuern', {
      [`${typ}_id`]: id,
      ...questid('vrk_betrieb_questions', `${typ}_id`, id),
    });
}

/** A category once more, with so many answers. Answers its id. */
export function addDuplicate(
  store: Store,
  aid: number,
  ref: number,
  name: string,
  answered: number,
): number {
  const own = generalQuestions(store, aid).filter((question) => question.ref === ref);
  const questions = store.all<{ qid: string }>(
    `SELECT CAST(id AS TEXT) AS qid, CAST(pflicht AS TEXT) AS pflicht,
       CAST(fotopflicht AS TEXT) AS fotopflicht, name AS question
     FROM vrk_questions WHERE id IN (SELECT value FROM json_each(?)) ORDER BY pos`,
    own.map(({ id }) => id),
  );
  const quest_last = JSON.stringify(questions);
  const komponente = store.insert('vrk_audit_questions_dup_cat', { name, aid, ref, quest_last });
  const answer = answersOf(store, aid);
  for (const [index, { qid }] of questions.slice(0, answered).entries())
    store.insert('vrk_audit_questions_dup', {
      aid,
      qid: Number(qid),
      kid: ref,
      komponente,
      bemerkung: '',
      ...answer(index),
    });
  return komponente;
}
