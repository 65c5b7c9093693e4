import type { Store } from '../store.ts';
import { ROOTS, categoryNamed } from './categories.ts';
import { addCheckMeasure, templateNamed } from './checks.ts';
import { day } from './day.ts';
import { addNamedValues, lock, priorityId } from './lookup.ts';
import { addQuickCheck, questionsOf } from './quick-check.ts';

/** The check of an activity, whose first room has one answer and a measure. Answers its id. */
export function addClassroomCheck(store: Store, rooms: readonly number[]): number {
  const id = addQuickCheck(store, {
    name: 'Klassenräume',
    template: 'Raumreinigung',
    objekt_id: 1,
    elements: rooms,
  });
  const header = store.first<{ id: number }>(
    'SELECT id FROM vrk_raumbuch_quickcheck_detail WHERE quickcheck_id = ?',
    id,
  )!;
  const questions = questionsOf(store, templateNamed(store, 'Raumreinigung'), 'raum', rooms[0]!);
  const place = { objekt_id: 1, raum_id: rooms[0]!, quest_id: questions[0]! };
  store.insert('vrk_raumbuch_questions', {
    ...place,
    quickcheck_id: id,
    quickcheckd_id: header.id,
    jein: '',
    punkte: 2,
    bemerkung: 'Ecken nachwischen',
    change: `${day(-7)} 08:10:00`,
  });
  addCheckMeasure(store, {
    ...place,
    aid: id,
    mn_art: 'QuickCheck',
    beschreibung: 'Ecken nachwischen',
  });
  return id;
}

/** So many rooms of one kind in an object. */
export const roomsOf = (store: Store, objekt_id: number, kind: string, count: number): number[] =>
  store
    .all<{ id: number }>(
      'SELECT id FROM vrk_raumbuch WHERE objekt_id = ? AND tech_id = ? AND NOT archiviert ORDER BY id LIMIT ?',
      objekt_id,
      categoryNamed(ROOTS.rooms, kind).id,
      count,
    )
    .map(({ id }) => id);

/** Checks that a device can take over, by themselves. */
export function addQuickChecks(store: Store): void {
  // faults name checks up to 9 by chance, and no check shares its number with one of its elements
  const sequence = 'UPDATE sqlite_sequence SET seq = ? WHERE name = ?';
  store.run(sequence, 40, 'vrk_raumbuch_quickcheck');
  store.run(sequence, 600, 'vrk_raumbuch_quickcheck_detail');

  const hygiene = [
    ...roomsOf(store, 1, 'Klassenraum', 2),
    ...roomsOf(store, 1, 'WC', 1),
    ...roomsOf(store, 1, 'Treppenhaus', 1),
  ];
  addFindings(
    store,
    addQuickCheck(store, {
      name: 'Hygiene Grundschule',
      template: 'Hygienebegehung',
      objekt_id: 1,
      elements: hygiene,
      done: 1,
      more: { begleiter: "Frau O'Neill" },
    }),
    hygiene[0]!,
  );

  const offices = roomsOf(store, 2, 'Büro', 3).concat(roomsOf(store, 2, 'WC', 2));
  addQuickCheck(store, {
    name: 'Reinigung Rathaus',
    template: 'Raumreinigung nach Raumart',
    objekt_id: 2,
    elements: offices,
    done: offices.length,
    // one that a device has made before; it can't be deleted there
    more: { appqc_id: 12, vertragshalter: 1 },
  });

  addQuickCheck(store, {
    name: 'Fehlerzählung Kita',
    template: 'Hygienebegehung',
    variant: 'Fehlerzahl',
    objekt_id: 3,
    elements: roomsOf(store, 3, 'WC', 2).concat(roomsOf(store, 3, 'Gruppenraum', 1)),
    done: 1,
    more: { annahmezahl: 3 },
  });

  const plant = store.all<{ id: number }>(
    'SELECT id FROM vrk_anlagen WHERE objekt_id = 1 AND NOT archiviert ORDER BY id LIMIT 4',
  );
  addQuickCheck(store, {
    name: 'Technik Grundschule',
    template: 'Technikrundgang nach Anlagenart',
    objekt_id: 1,
    typ: 'anlage',
    elements: plant.map(({ id }) => id),
    done: 1,
    more: { maxanzahl: 0 },
  });

  const taken = addQuickCheck(store, {
    name: 'Glasreinigung Rathaus',
    template: 'Raumreinigung',
    objekt_id: 2,
    elements: offices.slice(0, 2),
  });
  lock(store, 'qc', taken);
}

/** What was found in a room beside its answers: measures, a fault, a defect, a hidden question. */
function addFindings(store: Store, check: number, raum_id: number): void {
  const answers = store.all<{ id: number; quest_id: number; quickcheckd_id: number }>(
    'SELECT id, quest_id, quickcheckd_id FROM vrk_raumbuch_questions WHERE raum_id = ? AND quickcheck_id = ?',
    raum_id,
    check,
  );
  const [first, hidden] = [answers[0]!, answers.at(-1)!];
  store.update('vrk_raumbuch_questions', first.id, { bemerkung: 'Streifen unter den "Tischen"' });
  store.run('DELETE FROM vrk_raumbuch_questions WHERE id = ?', hidden.id);
  store.update('vrk_raumbuch_quickcheck_detail', hidden.quickcheckd_id, {
    quest_hide: JSON.stringify([String(hidden.quest_id)]),
  });

  const place = { objekt_id: 1, raum_id };
  const measure = { ...place, aid: check, mn_art: 'QuickCheck' };
  const beschreibung = 'Boden grundreinigen';
  addCheckMeasure(store, { ...measure, quest_id: first.quest_id, beschreibung });
  addCheckMeasure(store, { ...measure, beschreibung: 'Vorhänge waschen', kosten: 80 });

  const reported = `${day(-7)} 08:20:00`;
  const category = categoryNamed(ROOTS.faults, 'Wasserhahn tropft');
  store.insert('vrk_stoerung', {
    ...place,
    beschreibung: 'Wasserhahn am Waschbecken tropft',
    cdate: reported,
    create_time: reported,
    edit_time: reported,
    datum: `${day(120)} 12:00:00`,
    create_user: 6,
    bearbeiter: 4,
    st_prioritaet: String(priorityId(store, 1, 'mittel')),
    kat: category.id,
    katmain: category.ref,
    st_melder2_id: '0',
    quest_id: first.quest_id,
    ref_id: check,
    bilderliste: '[]',
  });
  const defect = store.insert('vrk_mangel', {
    ...place,
    bezeichnung: 'Fensterbank gerissen',
    status: 0,
    datum_ma: day(-7),
    datum: day(150),
    bemerkung_nf1: '',
    bemerkung_nf2: '',
    mangeltyp: 'normal',
    mangeltech_id: categoryNamed(ROOTS.defects, 'Arbeitssicherheit').id,
    mangel_prio: priorityId(store, 3, 'niedrig'),
    ersteller_id: 6,
    qc_id: check,
    bilderliste: '[]',
  });
  addNamedValues(store, 'vrk_mangel_spez', 'mangel', defect, { Gefährdung: 'mittel' });
}
