import type { Store } from '../store.ts';
import { addAssessment } from './assessment.ts';
import { ROOTS, categoryNamed } from './categories.ts';
import { addConditionTemplates } from './condition-templates.ts';
import { addCheckMeasure } from './checks.ts';
import { day } from './day.ts';
import { addNamedValues, lock, priorityId } from './lookup.ts';
import { roomsOf } from './quick-checks.ts';

const idsOf = (store: Store, sql: string, ...values: number[]): number[] =>
  store.all<{ id: number }>(sql, ...values).map(({ id }) => id);

/** One of each kind, one that a colleague has, and in a large account one of a whole hospital. */
export function addAssessments(store: Store): void {
  addConditionTemplates(store);
  // defects name assessments that are long gone, and no assessment shares its number with an element
  store.run(
    "INSERT INTO sqlite_sequence VALUES ('vrk_zustandsbewertung', 80), ('vrk_zustandsbewertung_detail', 900)",
  );
  const [activity] = idsOf(
    store,
    "SELECT akt_id AS id FROM vrk_aktivitaeten WHERE akt_name = 'Verkehrssicherung Außenanlagen'",
  );
  addAssessment(store, {
    name: 'Grundstück Kita',
    template: 'Zustand des Objekts',
    objekt_id: 3,
    typ: 'objekt',
    elements: [3],
    done: 1,
    more: { akt_id: activity! },
  });
  addAssessment(store, {
    name: 'Gebäude Grundschule',
    template: 'Zustand der Gebäude',
    variant: 'Standard',
    objekt_id: 1,
    typ: 'gebaeude',
    elements: idsOf(store, 'SELECT id FROM vrk_raumbuch_gebaeude WHERE objekt_id = 1 ORDER BY id'),
    done: 1,
  });
  const offices = roomsOf(store, 2, 'Büro', 99);
  const rooms = [...offices.slice(0, 2), ...offices.slice(-1), ...roomsOf(store, 2, 'WC', 1)];
  const town = addAssessment(store, {
    name: 'Räume Rathaus',
    template: 'Zustand des Innenausbaus',
    variant: 'Ampel',
    objekt_id: 2,
    typ: 'raum',
    elements: rooms,
    done: 1,
  });
  addFindings(store, town, rooms[0]!);
  addAssessment(store, {
    name: 'Anlagen Grundschule',
    template: 'Zustand der Technik',
    variant: 'Schulnoten',
    objekt_id: 1,
    typ: 'anlage',
    elements: idsOf(
      store,
      'SELECT id FROM vrk_anlagen WHERE objekt_id = 1 AND NOT archiviert ORDER BY id LIMIT 4',
    ),
    done: 1,
  });
  const taken = addAssessment(store, {
    name: 'Grundstück Rathaus',
    template: 'Zustand des Objekts',
    objekt_id: 2,
    typ: 'objekt',
    elements: [2],
  });
  lock(store, 'zb', taken);
  const [hospital] = idsOf(store, "SELECT id FROM vrk_objekte WHERE kurzname LIKE 'Klinikum%'");
  if (hospital) addLargeAssessment(store, hospital);
}

/** Asks 40 questions of each of the 500 rooms. */
function addLargeAssessment(store: Store, objekt_id: number): void {
  const elements = idsOf(
    store,
    'SELECT id FROM vrk_raumbuch WHERE objekt_id = ? AND geschoss > 0',
    objekt_id,
  );
  addAssessment(store, {
    name: 'Zustand Klinikum',
    template: 'Große Zustandsbewertung',
    variant: 'Standard',
    objekt_id,
    typ: 'raum',
    elements,
    done: elements.length - 20,
  });
}

/** What was found in a room beside its answers: measures, defects, a hidden question. */
function addFindings(store: Store, zb_id: number, raum_id: number): void {
  addNamedValues(store, 'vrk_spezifikation_value_zb', 'zustandsbewertung', zb_id, {
    Anlass: 'Jahresbegehung',
  });
  const answers = store.all<{ zbq_id: number; quest_id: number }>(
    'SELECT zbq_id, quest_id FROM vrk_zustandsbewertung_questions WHERE zb_id = ? AND raum_id = ?',
    zb_id,
    raum_id,
  );
  const [first, hidden] = [answers[0]!, answers.at(-1)!];
  const change = (id: number, row: object) =>
    store.update('vrk_zustandsbewertung_questions', id, row, 'zbq_id');
  change(first.zbq_id, { bemerkung: 'Naht vor der "Teeküche" offen' });
  change(hidden.zbq_id, { hide: 1, punkte: -1 });

  const [stufe] = idsOf(store, 'SELECT ref AS id FROM vrk_questions WHERE id = ?', first.quest_id);
  const measure = { aid: zb_id, mn_art: 'zb', objekt_id: 2, raum_id, stufe: stufe! };
  const beschreibung = 'Belag verschweißen';
  addCheckMeasure(store, { ...measure, quest_id: first.quest_id, beschreibung, kosten: 240.5 });
  addCheckMeasure(store, { ...measure, beschreibung: 'Belag erneuern', beauftragter: 4 });

  const building = store.first<{ gebaeude: number }>(
    'SELECT gebaeude FROM vrk_raumbuch WHERE id = ?',
    raum_id,
  )!;
  for (const [index, bezeichnung] of ["Sockelleiste 'Nord' lose", 'Riss über der Tür'].entries()) {
    const photos = index ? [] : ['sockel.jpg'];
    const defect = store.insert('vrk_mangel', {
      objekt_id: 2,
      gebaeude_id: building.gebaeude,
      raum_id,
      zb_id,
      bezeichnung,
      status: index,
      datum_ma: day(-14),
      datum: day(160 + index),
      bemerkung_nf1: '',
      bemerkung_nf2: '',
      anmerkung: 'Vor dem Anstrich beheben',
      begruendung: index ? 'Setzung, laut Statiker harmlos' : '',
      mangeltyp: 'zb',
      mangeltech_id: categoryNamed(ROOTS.defects, 'Zustand').id,
      mangel_prio: priorityId(store, 3, 'niedrig'),
      eskuser1: 4,
      eskuser2: 1,
      ersteller_id: 6,
      bilder: photos.length,
      bilderliste: JSON.stringify(photos),
    });
    addNamedValues(store, 'vrk_mangel_spez', 'mangel', defect, { Gefährdung: 'gering' });
  }
}
