import type { Row } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { ROOTS } from './categories.ts';
import { scaleOf, templateNamed, variantNamed } from './checks.ts';
import { day } from './day.ts';
import { setting } from './lookup.ts';
import { answersOf, countProgress, generalQuestions } from './service-check-answers.ts';
import { addRatedPlant, addRatedRooms } from './service-check-elements.ts';
import type { ElementRef } from './task-elements.ts';

type CheckRow = Row<'vrk_audits'>;

interface ServiceCheck {
  readonly name: string;
  readonly template: string;
  /** Without one, answers are yes or no. */
  readonly variant?: string;
  readonly objekt_id: number;
  readonly pakete_id: number;
  /** So many questions of the general evaluation have an answer. */
  readonly answered?: number;
  /** What is evaluated beside it; an empty list is an evaluation that nobody has begun. */
  readonly rooms?: readonly number[];
  readonly plant?: readonly ElementRef[];
  /** So many rooms and so many installations have all their answers, and the next ones half of them. */
  readonly done?: number;
  readonly more?: Partial<CheckRow>;
}

/** What the server knows of a check by itself: devices don't send it. */
export function addedToServiceCheck(
  store: Store,
  { variant, variantfk, atemp }: Partial<Pick<CheckRow, 'variant' | 'variantfk' | 'atemp'>>,
) {
  const grades = store.first<{ stufen_value: string; points: number }>(
    `SELECT S.stufen_value, S.stufen_maxpoints / iif(S.stufen_noten, 1, 5) AS points
     FROM vrk_variants V JOIN vrk_variants_stufen S ON S.stufen_id = V.stufen_id WHERE V.id = ?`,
    variantfk,
  );
  const template = store.first<Pick<CheckRow, 'relevant' | 'relevant_text' | 'relevant_color'>>(
    'SELECT relevant, relevant_text, relevant_color FROM vrk_audittemplate WHERE id = ?',
    atemp,
  );
  return {
    ...(Number(variant) ? scaleOf(store, Number(variant)) : { stufen: '[]', maxpoints: 6 }),
    stufenfk: grades?.stufen_value ?? '[]',
    maxpointsfk: grades?.points ?? 0,
    bewertungohnenull: Number(setting(store, 'bewertungohnenull')),
    ...template,
  };
}

export const addPackage = (store: Store, objekt_id: number, name: string, info = name): number =>
  store.insert('vrk_pakete', { name, objekt_id, info, qs: '' });

/** Puts a check into its package and answers its id. */
export function addServiceCheck(store: Store, check: ServiceCheck): number {
  const { name, objekt_id, pakete_id, answered = 0, rooms, plant, done, more } = check;
  const template = templateNamed(store, check.template);
  const variant = check.variant ? variantNamed(store, check.variant) : 0;
  const hasSurvey = template.fragenkatalog > 0;
  const variantfk = hasSurvey ? Number(setting(store, 'fragenkatalogvariant')) : 0;
  const id = store.insert('vrk_audits', {
    ...addedToServiceCheck(store, { variant: String(variant), variantfk, atemp: template.id }),
    name,
    objekt_id,
    pakete_id,
    admin: 6,
    erstellt: `${day(-7)} 08:00:00`,
    done: day(21),
    begleiter: "Herr O'Hara",
    vertragspartner: 1,
    atemp: template.id,
    variant: String(variant),
    variantfk,
    jein: variant ? 0 : 1,
    cat_last: template.data,
    quest_first: template.quest_first,
    quest_last: template.quest_first,
    quest_hide: '[]',
    cat_lastfk: hasSurvey ? setting(store, 'cat_lastfk') : '[]',
    quest_lastfk: hasSurvey ? setting(store, 'quest_lastfk') : '[]',
    dupname: '[]',
    rb: rooms ? ROOTS.rooms : 0,
    bb: plant ? ROOTS.plant : 0,
    ...more,
  });
  store.run(
    "UPDATE vrk_pakete SET qs = qs || iif(qs = '', '', ',') || ? WHERE id = ?",
    String(id),
    pakete_id,
  );

  const answer = answersOf(store, id);
  for (const [index, { id: questid }] of generalQuestions(store, id).slice(0, answered).entries())
    store.insert('vrk_audit_questions', {
      auditid: id,
      questid,
      bemerkung: index ? '' : "Nachweis 'Glas' fehlt",
      change: `${day(-6)} 10:15:00`,
      ...answer(index),
    });
  if (rooms) addRatedRooms(store, id, rooms, done);
  if (plant) addRatedPlant(store, id, plant, done);
  countProgress(store, id);
  return id;
}
