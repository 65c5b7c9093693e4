import type { NewRow } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { type Category, CATEGORIES, ROOTS, categoryNamed, leavesOf } from './categories.ts';

type Question = NewRow<'vrk_questions'> & { id: number; ref: number };

const ROOM_QUESTIONS = [
  'Ist der Boden sauber und trocken?',
  'Sind Oberflächen frei von Staub?',
  'Sind Abfallbehälter geleert?',
];
const PLANT_QUESTIONS = [
  'Ist die Anlage frei zugänglich?',
  'Läuft die Anlage ohne ungewöhnliche Geräusche?',
  'Ist die Anlage dicht?',
  'Sind Typenschild und Prüfplakette lesbar?',
];
const SERVICE_QUESTIONS = [
  'Werden die vereinbarten Zeiten eingehalten?',
  'Ist die Ausführung vollständig dokumentiert?',
  'Sind die Beschäftigten eingewiesen?',
];
const SAFETY_QUESTIONS = [
  'Kennen die Beschäftigten die Betriebsanweisung?',
  'Ist alles richtig gekennzeichnet?',
];
const SURVEY_QUESTIONS = ['Wie zufrieden sind die Nutzer?', 'Wird auf Hinweise reagiert?'];
const NEEDS_PHOTO = 'Ist alles richtig gekennzeichnet?';
/** Beside the general ones, for some kinds of room and plant. */
const SPECIAL_QUESTIONS: Readonly<Record<string, readonly string[]>> = {
  WC: ['Sind Seife, Papier und Handtücher aufgefüllt?', 'Sind alle Becken frei von Kalk?'],
  Treppenhaus: ['Ist der Fluchtweg frei?', 'Leuchtet die Sicherheitsbeleuchtung?'],
  '461 Aufzugsanlagen': ['Antwortet der Notruf innerhalb von 30 Sekunden?'],
  '474 Feuerlöschanlagen': ['Ist die letzte Prüfung jünger als zwei Jahre?'],
};

function questionsOf(root: number, general: readonly string[]): Omit<Question, 'id'>[] {
  return leavesOf(root).flatMap((category) =>
    [...general, ...(SPECIAL_QUESTIONS[category.name] ?? [])].map((name, index) => ({
      ref: category.id,
      name,
      kommentar: index === 0 ? 'Sichtprüfung genügt.' : '',
      pflicht: index === 0 ? 1 : 0,
      fotopflicht: name === NEEDS_PHOTO ? 1 : 0,
      pos: index + 1,
      art: 0,
      auswahl: '',
      typ: 'checkbox',
    })),
  );
}

const QUESTIONS: readonly Question[] = [
  ...questionsOf(ROOTS.rooms, ROOM_QUESTIONS),
  ...questionsOf(ROOTS.plant, PLANT_QUESTIONS),
  ...questionsOf(ROOTS.service, SERVICE_QUESTIONS),
  ...questionsOf(ROOTS.safety, SAFETY_QUESTIONS),
  ...questionsOf(ROOTS.survey, SURVEY_QUESTIONS),
].map((question, index) => ({ id: index + 1, ...question }));

/** Categories and questions of these trees, in the two texts that templates and checks keep. */
export const selection = (...roots: number[]) => selectionOf(roots, roots.flatMap(leavesOf));

/** The same for some of the categories below the roots. */
function selectionOf(roots: readonly number[], leaves: readonly Category[]) {
  const used = new Set([...roots, ...leaves.flatMap((leaf) => [leaf.ref, leaf.id])]);
  const count = (category: Category) =>
    QUESTIONS.filter((question) => question.ref === category.id).length;
  const categories = CATEGORIES.filter(({ id }) => used.has(id)).map((category) => ({
    id: category.id,
    ref: category.ref,
    level: category.level,
    ...(category.level === 3 && { fragen: count(category) }),
  }));
  const questions = Object.fromEntries(
    roots.map((root) => {
      const below = new Set(leavesOf(root).map(({ id }) => id));
      const asked = QUESTIONS.filter(({ ref }) => below.has(ref) && used.has(ref));
      return [root, asked.map(({ id }) => ({ id }))];
    }),
  );
  return { data: JSON.stringify(categories), quest_first: JSON.stringify(questions) };
}

const template = (
  name: string,
  modul: string,
  roots: number[],
  more: Partial<NewRow<'vrk_audittemplate'>> = {},
): NewRow<'vrk_audittemplate'> => ({ name, modul, ...selection(...roots), ...more });

/** A quick check that asks the same of every room: about these kinds of room. */
const roomTemplate = (name: string, kinds: readonly string[]): NewRow<'vrk_audittemplate'> => ({
  name,
  modul: 'quickcheck',
  ...selectionOf(
    [ROOTS.rooms],
    kinds.map((kind) => categoryNamed(ROOTS.rooms, kind)),
  ),
});

/** 40 questions: three for each kind, two more for stairs and toilets. */
export const LARGE_TEMPLATE_ROOMS = (
  'Pausenraum,Gruppenraum,Speiseraum,Büro,Besprechungsraum,Küche,WC,Umkleide,Putzmittelraum,' +
  'Flur,Treppenhaus,Eingangshalle'
).split(',');

const TEMPLATES = [
  template('Jahresprüfung Dienstleister', 'servicecheck', [
    ROOTS.service,
    ROOTS.rooms,
    ROOTS.plant,
  ]),
  template('Reinigung mit Fragebogen', 'servicecheck', [ROOTS.service, ROOTS.rooms], {
    fragenkatalog: 1,
    relevant: 1,
  }),
  template('Raumreinigung', 'quickcheck', [ROOTS.rooms]),
  template('Raumreinigung nach Raumart', 'quickcheck', [ROOTS.rooms], { special: 1 }),
  template('Technikrundgang', 'quickcheck', [ROOTS.plant]),
  template('Zustand der Räume', 'zustandsbewertung', [ROOTS.rooms]),
  template('Zustand der Technik', 'zustandsbewertung', [ROOTS.plant]),
  template('Technikrundgang nach Anlagenart', 'quickcheck', [ROOTS.plant], { special: 1 }),
  roomTemplate('Hygienebegehung', ['Klassenraum', 'WC', 'Treppenhaus']),
  roomTemplate('Große Begehung', LARGE_TEMPLATE_ROOMS),
  template('Objektprüfung', 'servicecheck', [
    ROOTS.service,
    ROOTS.safety,
    ROOTS.rooms,
    ROOTS.plant,
  ]),
  template('Stichprobe Dienstleister', 'servicecheck', [ROOTS.service]),
];

export const templatesOf = (modul: string) =>
  TEMPLATES.flatMap((each, index) => (each.modul === modul ? [index + 1] : []));

export function addQuestions(store: Store): void {
  store.insertAll('vrk_questions', QUESTIONS);
  store.insertAll('vrk_audittemplate', TEMPLATES);
  for (const { id, name } of QUESTIONS) {
    if (name.startsWith('Ist der Boden'))
      store.insert('vrk_questions_tipps', {
        quest_id: id,
        name: 'Boden beurteilen',
        beschreibung:
          'Auch Ecken und Sockelleisten ansehen. Nasse Stellen gelten als nicht trocken.',
        files: JSON.stringify([{ file: 'Boden beurteilen.pdf' }, { file: 'Beispiel.png' }]),
      });
    if (name.startsWith('Ist die Anlage dicht'))
      store.insert('vrk_questions_tipps', {
        quest_id: id,
        name: 'Dichtheit prüfen',
        beschreibung:
          'Auf Flecken unter Flanschen und Ventilen achten, Tropfen abwischen und warten.',
      });
  }
  store.insertAll(
    'vrk_massnahmen_katalog',
    leavesOf(ROOTS.service).flatMap(({ id }) =>
      ['Beschäftigte nachschulen', 'Nachreinigung anfordern', 'Leistungsnachweis nachreichen'].map(
        (text) => ({ cat_id: id, stamm: 1, text }),
      ),
    ),
  );
}
