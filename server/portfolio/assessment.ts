import type { Row } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { templateNamed, variantNamed } from './checks.ts';
import { day } from './day.ts';
import { addedByServer, questionsOf, ratingsOf } from './quick-check.ts';

type AssessmentRow = Row<'vrk_zustandsbewertung'>;

interface Assessment {
  readonly name: string;
  readonly template: string;
  /** Without one it is yes or no. */
  readonly variant?: string;
  readonly objekt_id: number;
  readonly typ: 'objekt' | 'gebaeude' | 'raum' | 'anlage';
  readonly elements: readonly number[];
  /** So many elements have all their answers, and the next one half of them. */
  readonly done?: number;
  readonly more?: Partial<AssessmentRow>;
}

/** What the server knows of an assessment by itself: devices don't send it. */
export function addedToAssessment(
  store: Store,
  { objekt_id, variante_id }: Partial<Pick<AssessmentRow, 'objekt_id' | 'variante_id'>>,
) {
  const { gebaeude: _, ...added } = addedByServer(store, { objekt_id, variant: variante_id });
  const scale = store.first<{ noten: number }>(
    'SELECT stufen_noten AS noten FROM vrk_variants WHERE id = ?',
    variante_id,
  );
  return { ...added, ...(scale ?? { noten: 0, maxpoints: 1 }) };
}

/** Answers the id of the assessment. */
export function addAssessment(store: Store, assessment: Assessment): number {
  const { name, objekt_id, typ, elements, done = 0, more } = assessment;
  const template = templateNamed(store, assessment.template);
  const variante_id = assessment.variant ? variantNamed(store, assessment.variant) : 0;
  const added = addedToAssessment(store, { objekt_id, variante_id });
  const zb_id = store.insert('vrk_zustandsbewertung', {
    ...added,
    objekt_id,
    variante_id,
    zb_admin: 4,
    zb_bezeichnung: name,
    zb_typ: typ,
    zb_datum: `${day(-14)} 09:00:00`,
    cat_first: template.data,
    quest_first: template.quest_first,
    template_id: template.id,
    jein: variante_id ? 0 : 1,
    ...more,
  });

  // an installation is only asked about what it is
  const asked = { ...template, special: typ === 'anlage' ? 1 : 0 };
  for (const [index, id] of elements.entries()) {
    const place = { zb_id, objekt_id, [`${typ}_id`]: id };
    const zbd_id = store.insert('vrk_zustandsbewertung_detail', {
      ...place,
      zbd_bemerkung: index ? '' : "Begehung mit Frau O'Neill",
      zbd_datum: `${day(-14)} 09:00:00`,
    });
    const questions = questionsOf(store, asked, 'anlage', id);
    for (const { quest_id, punkte } of ratingsOf(questions, added.stufen, index, done))
      store.insert('vrk_zustandsbewertung_questions', {
        ...place,
        zbd_id,
        quest_id,
        bemerkung: '',
        ...(variante_id ? { jein: '', punkte } : { jein: punkte ? 'ja' : 'nein', punkte: -1 }),
      });
  }
  return zb_id;
}
