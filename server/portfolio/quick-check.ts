import type { Row } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { scaleOf, templateNamed, variantNamed } from './checks.ts';
import { day } from './day.ts';
import { setting } from './lookup.ts';
import type { ElementRef } from './task-elements.ts';

type CheckRow = Row<'vrk_raumbuch_quickcheck'>;

const NEVER = '0000-00-00 00:00:00';

interface QuickCheck {
  readonly name: string;
  readonly template: string;
  readonly variant?: string;
  readonly objekt_id: number;
  readonly typ?: 'raum' | 'anlage';
  readonly elements: readonly number[];
  /** So many elements have all their answers, and the next one half of them. */
  readonly done?: number;
  readonly more?: Partial<CheckRow>;
}

/** What the server knows of a check by itself: devices don't send it. */
export function addedByServer(
  store: Store,
  { objekt_id, variant }: Partial<Pick<CheckRow, 'objekt_id' | 'variant'>>,
) {
  const object = store.first<{ kurzname: string }>(
    'SELECT kurzname FROM vrk_objekte WHERE id = ?',
    objekt_id,
  );
  const buildings = store.all(
    'SELECT id, bezeichnung FROM vrk_raumbuch_gebaeude WHERE objekt_id = ? ORDER BY bezeichnung',
    objekt_id,
  );
  return {
    objekt: object?.kurzname ?? '',
    bewertungohnenull: Number(setting(store, 'bewertungohnenull')),
    gebaeude: JSON.stringify(buildings),
    ...scaleOf(store, Number(variant)),
  };
}

/** Answers the id of the check. */
export function addQuickCheck(store: Store, check: QuickCheck): number {
  const { name, objekt_id, typ = 'raum', elements, done = 0, more } = check;
  const template = templateNamed(store, check.template);
  const variant = variantNamed(store, check.variant ?? 'Standard');
  const counts = check.variant === 'Fehlerzahl';
  const added = addedByServer(store, { objekt_id, variant });
  const quickcheck_id = store.insert('vrk_raumbuch_quickcheck', {
    ...added,
    objekt_id,
    bezeichnung: name,
    datum: `${day(-7)} 08:00:00`,
    offline: 0,
    offline_time: NEVER,
    offline_user: 0,
    hide: 0,
    cat_first: template.data,
    quest_first: template.quest_first,
    variant,
    user_id: 6,
    template_id: template.id,
    checkbeendigung: NEVER,
    typ,
    special: template.special,
    fehler: counts ? 1 : 0,
    elemente: JSON.stringify(elements),
    maxanzahl: elements.length,
    ...more,
  });

  const scale = counts ? '[]' : added.stufen;
  for (const [index, id] of elements.entries()) {
    // where each element has questions of its own, devices drop the header of an untouched one, unless
    // it was drawn for a sample
    if (template.special && more?.maxanzahl === 0 && index > done) continue;
    const place = { quickcheck_id, objekt_id, [`${typ}_id`]: id };
    const quickcheckd_id = store.insert('vrk_raumbuch_quickcheck_detail', {
      ...place,
      begehungsdatum: `${day(-7)} 08:00:00`,
      bemerkung: index ? '' : "Seit letztem Mal 'deutlich' besser",
      quest_hide: '[]',
      cat_last: template.data,
      quest_last: template.quest_first,
    });
    const questions = questionsOf(store, template, typ, id);
    for (const rating of ratingsOf(questions, scale, index, done))
      store.insert('vrk_raumbuch_questions', {
        ...place,
        ...rating,
        quickcheckd_id,
        jein: '',
        bemerkung: '',
        change: `${day(-7)} 08:10:00`,
      });
  }
  return quickcheck_id;
}

/** What the element at this place is rated: so many have all their answers, and the next one half of them. */
export function ratingsOf(
  questions: readonly number[],
  stufen: string,
  index: number,
  done: number,
) {
  if (index > done || !done) return [];
  const answered = index < done ? questions.length : Math.ceil(questions.length / 2);
  const levels = (JSON.parse(stufen) as unknown[]).length;
  return questions.slice(0, answered).map((quest_id, number) => ({
    quest_id,
    // the lowest level isn't offered; without levels it is a number of failures
    punkte: levels ? 1 + ((index + number) % (levels - 1)) : (index + number) % 3,
  }));
}

/** All of the template, or in a special one those for the element's own category. */
export const questionsOf = (
  store: Store,
  { quest_first, special }: Pick<Row<'vrk_audittemplate'>, 'quest_first' | 'special'>,
  typ: ElementRef['typ'],
  id: number,
): number[] =>
  store
    .all<{ id: number }>(
      `SELECT Q.id FROM json_each(?) R, json_each(R.value) E
       JOIN vrk_questions Q ON Q.id = E.value ->> 'id'
       WHERE ? = 0 OR Q.ref = (SELECT tech_id FROM server_elements S WHERE S.typ = ? AND S.id = ?)
       ORDER BY Q.pos, Q.id`,
      quest_first,
      special,
      typ,
      id,
    )
    .map((question) => question.id);
