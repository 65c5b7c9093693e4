import type { Store } from '../store.ts';
import { ROOTS, leavesOf } from './categories.ts';
import { lock } from './lookup.ts';
import { roomsOf } from './quick-checks.ts';
import { countProgress } from './service-check-answers.ts';
import { addFindings } from './service-check-findings.ts';
import { addPackage, addServiceCheck } from './service-check.ts';
import type { ElementRef } from './task-elements.ts';

/** No kind of record shares its numbers with another, or a mix-up would stay unseen. */
const FIRST_IDS = {
  vrk_audits: 80,
  vrk_pakete: 500,
  vrk_raumbuch_bewertung: 2300,
  vrk_anlagen_bewertungen: 3400,
  vrk_audit_questions_dup_cat: 4100,
};

/** Questions that no template has, to exchange others for; the last two are for one kind of check. */
const SPARE_QUESTIONS: readonly (readonly [root: number, name: string, art: number])[] = [
  [ROOTS.rooms, 'Sind Fenster und Rahmen sauber?', 0],
  [ROOTS.plant, 'Liegt das Betriebstagebuch aus?', 0],
  [ROOTS.service, 'Gibt es offene Beschwerden?', 0],
  [ROOTS.safety, 'Wurde seit der letzten Prüfung unterwiesen?', 0],
  [ROOTS.service, 'Sind Leitern und Hubsteiger geprüft?', 2],
  [ROOTS.safety, 'Ist die Freischaltung geregelt?', 3],
];

/** Packages of checks that a device can take over. */
export function addServiceChecks(store: Store): void {
  for (const [name, id] of Object.entries(FIRST_IDS)) {
    store.run('DELETE FROM sqlite_sequence WHERE name = ?', name);
    store.run('INSERT INTO sqlite_sequence (name, seq) VALUES (?, ?)', name, id);
  }
  for (const [root, name, art] of SPARE_QUESTIONS)
    for (const { id: ref } of leavesOf(root))
      store.insert('vrk_questions', {
        ref,
        name,
        art,
        pos: 9,
        kommentar: '',
        auswahl: '',
        typ: 'checkbox',
      });
  for (const { id } of leavesOf(ROOTS.safety))
    store.insertAll('vrk_massnahmen_katalog', [
      { cat_id: id, stamm: 1, text: "Unterweisung 'vor Ort' wiederholen" },
      { cat_id: id, stamm: 0, text: 'Betriebsanweisung aushängen' },
    ]);

  addTownHall(store);
  addSurvey(store);
  addSchool(store);
  const taken = addPackage(store, 1, 'Sonderreinigung Grundschule');
  lock(
    store,
    'qs',
    addServiceCheck(store, {
      name: 'Sonderreinigung Grundschule',
      template: 'Stichprobe Dienstleister',
      variant: 'Ampel',
      objekt_id: 1,
      pakete_id: taken,
    }),
  );
}

/** Two checks in one package: one is half done and has all that a check can have, the other is new. */
function addTownHall(store: Store): void {
  const pakete_id = addPackage(
    store,
    2,
    'Jahresprüfung Rathaus',
    "Termin mit 'Morgenstern' am Eingang",
  );
  const place = { objekt_id: 2, pakete_id };
  const plant = store
    .all<{ id: number; teil: number }>(
      `SELECT A.id, min(T.id) AS teil FROM vrk_anlagen A JOIN vrk_anlagen_teile T ON T.anlage_id = A.id
       WHERE A.objekt_id = 2 AND NOT A.archiviert GROUP BY A.id ORDER BY A.id LIMIT 2`,
    )
    .flatMap(({ id, teil }): ElementRef[] => [
      { typ: 'anlage', id },
      { typ: 'teil', id: teil },
    ]);
  const rooms = roomsOf(store, 2, 'Büro', 2).concat(roomsOf(store, 2, 'WC', 1));
  const check = addServiceCheck(store, {
    ...place,
    name: 'Unterhaltsreinigung Rathaus',
    template: 'Objektprüfung',
    variant: 'Standard',
    answered: 11,
    rooms,
    plant,
    done: 1,
    more: { auditart: 1 },
  });
  addFindings(store, check, rooms[0]!, plant);
  addServiceCheck(store, {
    ...place,
    name: 'Glasreinigung Rathaus',
    template: 'Stichprobe Dienstleister',
  });
}

/** All is answered but the questionnaire, of which only the answered questions come back. */
function addSurvey(store: Store): void {
  const name = 'Nutzerbefragung Kita';
  const check = addServiceCheck(store, {
    name,
    template: 'Reinigung mit Fragebogen',
    variant: 'Ampel',
    objekt_id: 3,
    pakete_id: addPackage(store, 3, name),
    answered: 99,
    rooms: roomsOf(store, 3, 'WC', 1),
    done: 1,
  });
  store.run(
    `UPDATE vrk_audit_questions SET nichtrelevant = 1, punkte = -1, jein = ''
     WHERE id = (SELECT max(id) FROM vrk_audit_questions WHERE auditid = ?)`,
    check,
  );
  countProgress(store, check);
  const answered = store.all<{ id: number }>(
    `SELECT E.value ->> 'id' AS id FROM vrk_audits A, json_each(A.quest_lastfk) R, json_each(R.value) E
     WHERE A.id = ? LIMIT 2`,
    check,
  );
  for (const [index, { id }] of answered.entries())
    store.insert('vrk_audit_questionsfk', {
      auditid: check,
      questid: id,
      punkte: index + 2,
      bemerkung: index ? '' : 'Die Eltern sind "sehr zufrieden"',
    });
}

/** One in percent, whose lists are written otherwise, and one that has no general evaluation to do. */
function addSchool(store: Store): void {
  const pakete_id = addPackage(store, 1, 'Stichproben Grundschule', 'Zwei kurze Prüfungen');
  const place = { objekt_id: 1, pakete_id };
  const percent = addServiceCheck(store, {
    ...place,
    name: 'Hausmeisterdienst Grundschule',
    template: 'Jahresprüfung Dienstleister',
    variant: 'Fehlerzahl',
    answered: 2,
    rooms: roomsOf(store, 1, 'Klassenraum', 2),
    done: 1,
  });
  const { cat_last, quest_last } = store.rows('vrk_audits').find(({ id }) => id === percent)!;
  store.update('vrk_audits', percent, {
    cat_last: otherwise(cat_last),
    quest_last: otherwise(quest_last),
  });
  addServiceCheck(store, {
    ...place,
    name: 'Räume Grundschule',
    template: 'Jahresprüfung Dienstleister',
    variant: 'Standard',
    rooms: roomsOf(store, 1, 'Klassenraum', 2),
    plant: [],
    done: 0,
    more: { hide: 1 },
  });
}

/** The same list with texts in place of numbers, and with a member that the app doesn't know. */
const otherwise = (list: string) =>
  JSON.stringify(
    JSON.parse(list, (_, value: unknown) => {
      if (typeof value === 'number') return String(value);
      const isEntry = typeof value === 'object' && value && 'id' in value;
      return isEntry ? { ...value, gewichtung: '1' } : value;
    }),
  );
