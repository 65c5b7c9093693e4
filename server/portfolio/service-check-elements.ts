import type { Store } from '../store.ts';
import { day } from './day.ts';
import { questionsOf } from './quick-check.ts';
import { answersOf } from './service-check-answers.ts';
import type { ElementRef } from './task-elements.ts';

const REMARK = 'Zugang nur mit "Hausmeister"';

const headerOf = (store: Store, check: number) =>
  store.first<{ audit_id: number; objekt_id: number; bezeichnung: string; datum: string }>(
    'SELECT id AS audit_id, objekt_id, name AS bezeichnung, ? AS datum FROM vrk_audits WHERE id = ?',
    day(-7),
    check,
  )!;

/**
 * Every question of an element's category: devices make all rows once it is shown. So many elements
 * have all their answers, and the next one half of them.
 */
function ratingsOf(store: Store, check: number, done = -1) {
  const answer = answersOf(store, check, true);
  const { quest_first } = store.first<{ quest_first: string }>(
    'SELECT quest_last AS quest_first FROM vrk_audits WHERE id = ?',
    check,
  )!;
  return ({ typ, id }: ElementRef, index: number) => {
    const questions = questionsOf(store, { quest_first, special: 1 }, typ, id);
    const answered = index < done ? questions.length : index > done ? 0 : questions.length >> 1;
    return questions.map((questid, number) => ({
      questid,
      ...(number < answered ? answer(index + number) : { punkte: -1, jein: '' }),
    }));
  };
}

export function addRatedRooms(
  store: Store,
  aid: number,
  rooms: readonly number[],
  done?: number,
): void {
  const bewertung_id = store.insert('vrk_raumbuch_bewertung', headerOf(store, aid));
  const ratings = ratingsOf(store, aid, done);
  for (const [index, raum_id] of rooms.entries()) {
    const place = { aid, bewertung_id, raum_id };
    store.insert('vrk_raum_reinigung', {
      ...place,
      begehungsdatum: day(-6),
      bemerkung: index ? '' : REMARK,
    });
    for (const rating of ratings({ typ: 'raum', id: raum_id }, index))
      store.insert('vrk_reinigung_questions', { ...place, ...rating, datum: day(-6), hfg: 2 });
  }
}

/** Installations and components. */
export function addRatedPlant(
  store: Store,
  aid: number,
  plant: readonly ElementRef[],
  done?: number,
): void {
  const header = { ...headerOf(store, aid), typ: 'betrieb' };
  const bewertung_id = store.insert('vrk_anlagen_bewertungen', header);
  const ratings = ratingsOf(store, aid, done);
  for (const [index, element] of plant.entries()) {
    const place = { aid, bewertung_id, [`${element.typ}_id`]: element.id };
    store.insert('vrk_anlagen_teile_betrieb', {
      ...place,
      bb_begehung: 'ja',
      bb_begehungsdatum: day(-6),
      bb_bewertung: 'ja',
      bb_bemerkung: index ? '' : REMARK,
    });
    for (const rating of ratings(element, index))
      store.insert('vrk_betrieb_questions', { ...place, ...rating });
  }
}
