import type { Store } from '../store.ts';

/** In the order of the check, with their categories. */
export const generalQuestions = (store: Store, check: number) =>
  store.all<{ id: number; ref: number }>(
    `SELECT Q.id, Q.ref FROM vrk_audits A, json_each(A.quest_last) R, json_each(R.value) E
     JOIN vrk_questions Q ON Q.id = CAST(E.value ->> 'id' AS INTEGER)
     WHERE A.id = ? AND CAST(R.key AS INTEGER) NOT IN (A.rb, A.bb)`,
    check,
  );

/** Gives answers that the check's way of rating allows: rooms and installations never have percentages. */
export function answersOf(store: Store, check: number, rated = false) {
  const { jein, maxpoints, levels } = store.first<Record<'jein' | 'maxpoints' | 'levels', number>>(
    'SELECT jein, maxpoints, json_array_length(stufen) AS levels FROM vrk_audits WHERE id = ?',
    check,
  )!;
  return (index: number) => {
    if (jein) return { punkte: -1, jein: index % 4 === 3 ? 'nein' : 'ja' };
    if (maxpoints >= 100 && !rated) return { punkte: 100 - ((index * 15) % 101), jein: '' };
    // the lowest level isn't offered
    return { punkte: 1 + (index % (levels - 1)), jein: '' };
  };
}

/** Says in a check how much of its general evaluation is done. */
export function countProgress(store: Store, check: number): void {
  store.run(
    `WITH answers AS (
       SELECT auditid AS aid, jein, punkte, nichtrelevant, questid AS name FROM vrk_audit_questions
       UNION ALL SELECT aid, jein, punkte, nichtrelevant, qid || '_duplikat_' || komponente || '_'
         FROM vrk_audit_questions_dup)
     UPDATE vrk_audits SET
       cta = (SELECT count(*) FROM answers
         WHERE aid = vrk_audits.id AND NOT nichtrelevant AND (punkte >= 0 OR jein <> '')),
       total = (SELECT coalesce(sum((E.value ->> 'fragen') * (1 + (SELECT count(*)
             FROM vrk_audit_questions_dup_cat D WHERE D.aid = vrk_audits.id AND D.ref = K.id))), 0)
           FROM json_each(cat_last) E
           JOIN vrk_categories K ON K.id = CAST(E.value ->> 'id' AS INTEGER) AND K.level = 3
           JOIN vrk_categories P ON P.id = K.ref AND P.ref NOT IN (rb, bb))
         - (SELECT count(*) FROM answers WHERE aid = vrk_audits.id AND nichtrelevant
             AND CAST(name AS TEXT) NOT IN (SELECT CAST(value AS TEXT) FROM json_each(quest_hide)))
         - json_array_length(quest_hide)
     WHERE id = ?`,
    check,
  );
}
