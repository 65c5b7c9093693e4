import type { Store } from '../store.ts';
import { addCheckMeasure } from './checks.ts';
import { day } from './day.ts';
import type { Locations } from './locations.ts';
import { lock } from './lookup.ts';
import { addClassroomCheck } from './quick-checks.ts';
import { addPackage, addServiceCheck } from './service-check.ts';
import { generalQuestions } from './service-check-answers.ts';
import { type Task, addActivity, addTask } from './task.ts';
import type { ElementRef } from './task-elements.ts';
import { ALL_TOPICS } from './task-questions.ts';

/** How many elements the largest task has, where there are so many. */
const LARGEST = 300;

/** When an activity can be done, in days from today. */
const on = (offset: number, from = '00:00', to = '23:59') => ({
  akt_startdatum: `${day(offset)} ${from}:00`,
  akt_enddatum: `${day(offset)} ${to}:00`,
});

/** Work for days to come: single activities of each kind, and tours. */
export function addActivities(store: Store, at: Locations): void {
  // No activity shares its number with its task, or a mix-up would stay unseen.
  store.run("INSERT INTO sqlite_sequence VALUES ('vrk_aktivitaeten', 700), ('vrk_tx', 300)");
  addSingle(store, at);
  addWithChecks(store, at);
  addTours(store, at);
}

const idsOf = (store: Store, sql: string, ...values: number[]) =>
  store.all<{ id: number }>(sql, ...values).map(({ id }) => id);

const roomsOf = (store: Store, objekt_id: number, count: number, from = 0) =>
  idsOf(
    store,
    'SELECT id FROM vrk_raumbuch WHERE objekt_id = ? AND geschoss > 0 AND NOT archiviert ORDER BY id LIMIT ? OFFSET ?',
    objekt_id,
    count,
    from,
  );

const rooms = (...values: Parameters<typeof roomsOf>): Task => ({
  kind: 'raume',
  elements: roomsOf(...values).map((id) => ({ typ: 'raum', id })),
  topics: ['Zustand', 'Sicherheit', 'Nachweise'],
});

/** Installations, each before its components. */
function plant(store: Store, count: number, from = 0): Task {
  const ids = idsOf(
    store,
    'SELECT id FROM vrk_anlagen WHERE NOT archiviert ORDER BY id LIMIT ? OFFSET ?',
    count,
    from,
  );
  const elements = ids.flatMap((id): ElementRef[] => [
    { typ: 'anlage', id },
    ...idsOf(store, 'SELECT id FROM vrk_anlagen_teile WHERE anlage_id = ?', id).map(
      (part): ElementRef => ({ typ: 'teil', id: part }),
    ),
  ]);
  return { kind: 'anlagen', elements, topics: ALL_TOPICS };
}

function addSingle(store: Store, at: Locations): void {
  const add = (akt_name: string, sort_id: number, when: object, task: Task, more = {}) =>
    addTask(store, { akt_name, sort_id, ...when, ...more }, task);

  add('Rundgang Erdgeschoss', at.schulhof, on(0), rooms(store, 1, 6, 4), {
    akt_besch: "Fenster schließen, Heizkörper auf '2' stellen & Licht löschen.",
  });
  add('Wartung Haustechnik', at.schulhof, on(0), plant(store, 3), { akt_prio: 2 });
  add('Leitern und Geräte prüfen', at.turnhalle, on(-3, '08:00', '12:00'), {
    kind: 'equipment',
    elements: idsOf(store, 'SELECT id FROM vrk_equipment').map((id) => ({ typ: 'equipment', id })),
    topics: ['Zustand', 'Nachweise'],
  });
  add('Verkehrssicherung Außenanlagen', at.garten, on(0), {
    kind: 'objekt',
    elements: [1, 2, 3].map((id) => ({ typ: 'objekt', id })),
    topics: ['Zustand', 'Sicherheit'],
  });
  add('Filterwechsel', at.schulhof, on(1, '07:00', '15:00'), plant(store, 2, 3));
  add('Heizungskeller kontrollieren', at.heizung, on(0), rooms(store, 1, 2), { isbeacon: 1 });
  add('Lager im Außendepot sichten', 9999, on(0), rooms(store, 3, 1, 3));
  const all = plant(store, LARGEST);
  const elements = all.elements.slice(0, LARGEST);
  add('Jahresinspektion Technik', at.ratssaal, on(0), { ...all, elements });
  const taken = add('Dachrinnen reinigen', at.garten, on(0), rooms(store, 3, 1));
  lock(store, 'akt', taken);
}

function addWithChecks(store: Store, at: Locations): void {
  const [first, ...others] = roomsOf(store, 1, 4, 7);
  const quick = addClassroomCheck(store, others);
  const akt_id = addActivity(store, {
    akt_name: 'Sauberkeit Klassenräume',
    sort_id: at.schulhof,
    ...on(0),
    akt_reftyp: 'qc',
    akt_ref: quick,
    akt_refname: 'Klassenräume',
    qctyp: 'raum',
  });
  store.update('vrk_raumbuch_quickcheck', quick, { akt_id });

  const name = 'Unterhaltsreinigung Grundschule';
  const check = addServiceCheck(store, {
    name,
    template: 'Jahresprüfung Dienstleister',
    variant: 'Standard',
    objekt_id: 1,
    pakete_id: addPackage(store, 1, name),
    answered: 1,
    rooms: [first!],
    plant: plant(store, 1).elements.slice(0, 1),
  });
  const [question] = generalQuestions(store, check);
  addCheckMeasure(store, {
    aid: check,
    mn_art: 'ServiceCheck',
    objekt_id: 1,
    stufe: question!.ref,
    stufe_dup: -1,
    quest_id: question!.id,
    beschreibung: 'Leistungsnachweis nachreichen',
  });
  const audit = addActivity(store, {
    akt_name: 'Reinigungsfirma prüfen',
    sort_id: at.schulhof,
    ...on(0),
    akt_reftyp: 'qs',
    akt_ref: check,
    akt_refname: name,
    // each part's second entry says whether it is confirmed
    akt_taetigkeitdata: JSON.stringify({
      qsarray: { qs: [check, 0], bb: [check, 0], rb: [check, 0] },
    }),
  });
  store.update('vrk_audits', check, { akt_id: audit });

  addActivity(store, {
    akt_name: 'Leitern in die Werkstatt bringen',
    sort_id: at.turnhalle,
    ...on(0),
    akt_reftyp: 'eq',
    akt_eqbarcodes: ladders(store)
      .map(({ barcode }) => barcode)
      .join(),
    qctyp: 'equipment',
  });
}

const ladders = (store: Store) =>
  store.all<{ id: number; barcode: string }>(
    "SELECT id, barcode FROM vrk_equipment WHERE bezeichnung LIKE '%leiter%' ORDER BY id",
  );

const LADDER_TOUR = { rma_id: 43, rma_name: 'Monatsprüfung Leitern', rma_abfolge: 0 } as const;

/** A tour with equipment. It begins to be there when somebody asks what there is to do with some. */
export function addLadderTour(store: Store): void {
  if (store.first('SELECT 1 FROM vrk_aktrm WHERE rma_id = ?', LADDER_TOUR.rma_id)) return;
  const when = on(0, '06:00', '20:00');
  addTour(
    store,
    LADDER_TOUR,
    when,
    ladders(store).map(({ id }, index) => ({
      name: `Leiter ${index + 1} prüfen`,
      when,
      sort_id: 0,
      task: { kind: 'equipment', elements: [{ typ: 'equipment', id }], topics: ['Zustand'] },
    })),
  );
}

interface Member {
  readonly name: string;
  readonly when: ReturnType<typeof on>;
  readonly sort_id: number;
  readonly task: Task;
}

/** The members are done in the given order, whenever each may begin. */
function addTour(
  store: Store,
  tour: { rma_id: number; rma_name: string; rma_abfolge: 0 | 1 },
  when: ReturnType<typeof on>,
  members: readonly Member[],
): void {
  const ids = members.map(({ name, sort_id, task, ...member }, index) =>
    addTask(
      store,
      {
        akt_name: name,
        akt_besch: 'Türen und Fenster prüfen, Licht löschen.',
        akt_typ: 'regelmessig',
        rma_id: tour.rma_id,
        akt_abfolge: index + 1,
        sort_id,
        ...member.when,
      },
      task,
    ),
  );
  store.insert('vrk_aktrm', {
    ...tour,
    detail: JSON.stringify(tour.rma_abfolge ? ids : ids.map(String)),
    datum: when.akt_startdatum.slice(0, 10),
    rma_startdatum: when.akt_startdatum,
    rma_enddatum: when.akt_enddatum,
  });
}

function addTours(store: Store, at: Locations): void {
  const evening = { rma_id: 41, rma_name: 'Schließrunde Rathaus', rma_abfolge: 1 } as const;
  addTour(store, evening, on(-1, '06:00', '22:00'), [
    {
      name: 'Keller abschließen',
      when: on(-1, '10:00'),
      sort_id: at.altbau,
      task: rooms(store, 2, 2),
    },
    {
      name: 'Eingang abschließen',
      when: on(-1, '08:00'),
      sort_id: at.anbau,
      task: rooms(store, 2, 2, 4),
    },
    {
      name: 'Besprechungsraum abschließen',
      when: on(-1, '06:00'),
      sort_id: at.ratssaal,
      task: rooms(store, 2, 1, 10),
    },
  ]);
  const weekly = { rma_id: 42, rma_name: 'Wochenkontrolle Kita', rma_abfolge: 0 } as const;
  for (const offset of [-1, 6])
    addTour(store, weekly, on(offset, '07:00', '11:00'), [
      {
        name: 'Gruppenräume ansehen',
        when: on(offset, '09:00', '11:00'),
        sort_id: at.garten,
        task: rooms(store, 3, 2, 8),
      },
      {
        name: 'Küche ansehen',
        when: on(offset, '07:00', '11:00'),
        sort_id: at.kueche,
        task: rooms(store, 3, 1, 11),
      },
    ]);
}
