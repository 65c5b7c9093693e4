import type { Row } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { ROOTS } from './categories.ts';
import { day } from './day.ts';
import { BLANK_MEASURE } from './measures.ts';
import { addNamedValues, priorityId } from './lookup.ts';

/** How a variant rates, as checks keep it. */
export function scaleOf(store: Store, variant: number) {
  const scale = store.first<{ stufen_value: string; stufen_maxpoints: number }>(
    `SELECT S.stufen_value, S.stufen_maxpoints FROM vrk_variants V
     JOIN vrk_variants_stufen S ON S.stufen_id = V.stufen_id WHERE V.id = ?`,
    variant,
  );
  return { stufen: scale?.stufen_value ?? '[]', maxpoints: (scale?.stufen_maxpoints ?? 0) / 5 };
}

export const variantNamed = (store: Store, name: string): number =>
  store.first<{ id: number }>('SELECT id FROM vrk_variants WHERE name = ?', name)!.id;

export const templateNamed = (store: Store, name: string) =>
  store.first<Row<'vrk_audittemplate'>>('SELECT * FROM vrk_audittemplate WHERE name = ?', name)!;

/** What a service check takes over from its template and from its way of rating. */
function basis(store: Store, template: string) {
  const { id, data, quest_first } = templateNamed(store, template);
  const questions = JSON.parse(quest_first) as Record<string, { id: number }[]>;
  const variant = variantNamed(store, 'Standard');
  return {
    template: id,
    categories: data,
    questions: quest_first,
    firstOf: (root: number) => questions[root]![0]!.id,
    variant,
    ...scaleOf(store, variant),
  };
}

export function addCheckMeasure(store: Store, row: Partial<Row<'vrk_massnahmen'>>): void {
  const id = store.insert('vrk_massnahmen', {
    ...BLANK_MEASURE,
    mn_art: '',
    beschreibung: '',
    prio: priorityId(store, 0, 'mittel'),
    ultimatum: day(14),
    erstellt: `${day(-3)} 09:00:00`,
    ...row,
  });
  addNamedValues(store, 'vrk_spezifikation_value_mn', 'massnahmen', id, {
    'Angebot liegt vor': '1',
  });
}

/** A service check with ratings of a room and of an installation, in a package of its own. */
export function addServiceCheck(
  store: Store,
  { name, objekt_id, raum_id }: { name: string; objekt_id: number; raum_id: number },
): number {
  const { categories, questions, firstOf, template, ...scale } = basis(
    store,
    'Jahresprüfung Dienstleister',
  );
  const pakete_id = store.insert('vrk_pakete', { name, objekt_id, info: name, qs: '' });
  const id = store.insert('vrk_audits', {
    ...scale,
    variant: String(scale.variant),
    name,
    objekt_id,
    pakete_id,
    erstellt: `${day(-7)} 08:00:00`,
    atemp: template,
    jein: 0,
    cat_last: categories,
    quest_first: questions,
    quest_last: questions,
    quest_hide: '[]',
    cat_lastfk: '[]',
    quest_lastfk: '[]',
    stufenfk: '[]',
    dupname: '[]',
    bewertungohnenull: 1,
    bb: ROOTS.plant,
    rb: ROOTS.rooms,
  });
  store.update('vrk_pakete', pakete_id, { qs: String(id) });
  store.insert('vrk_audit_questions', {
    auditid: id,
    questid: firstOf(ROOTS.service),
    punkte: 3,
    bemerkung: "Nachweis 'Glas' fehlt",
  });
  addCheckMeasure(store, {
    aid: id,
    mn_art: 'ServiceCheck',
    objekt_id,
    stufe_dup: -1,
    quest_id: firstOf(ROOTS.service),
    beschreibung: 'Leistungsnachweis nachreichen',
  });

  const rating = { objekt_id, audit_id: id, bezeichnung: name, datum: day(-7) };
  const rooms = store.insert('vrk_raumbuch_bewertung', rating);
  store.insert('vrk_raum_reinigung', { aid: id, bewertung_id: rooms, raum_id });
  store.insert('vrk_reinigung_questions', {
    aid: id,
    bewertung_id: rooms,
    raum_id,
    questid: firstOf(ROOTS.rooms),
    punkte: -1,
  });
  const plant = store.insert('vrk_anlagen_bewertungen', { ...rating, typ: 'anlage' });
  const [{ id: anlage_id }] = store.all<{ id: number }>('SELECT id FROM vrk_anlagen LIMIT 1');
  store.insert('vrk_anlagen_teile_betrieb', { aid: id, bewertung_id: plant, anlage_id });
  store.insert('vrk_betrieb_questions', {
    aid: id,
    bewertung_id: plant,
    anlage_id,
    questid: firstOf(ROOTS.plant),
    punkte: -1,
  });
  return id;
}
