import type { NewRow } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { CATEGORIES, ROOTS, categoryNamed } from './categories.ts';

interface TaskQuestion {
  readonly name: string;
  readonly typ: string;
  readonly auswahl?: string;
  readonly pflicht?: 1;
  readonly kommentar?: string;
  readonly tip?: string;
}

/** By category; every kind of answer is there. */
const QUESTIONS = {
  Zustand: [
    {
      name: 'Ist alles sauber und frei zugänglich?',
      typ: 'janein',
      pflicht: 1,
      kommentar: 'Auch Fluchtwege und Türen ansehen.',
      tip: 'Einen Meter Abstand vor Schaltschränken und Armaturen freihalten.',
    },
    { name: 'Allgemeiner Zustand', typ: 'auswahl', auswahl: 'gut;mittel;schlecht', pflicht: 1 },
    { name: 'Sichtbare Schäden', typ: 'textarea' },
    { name: 'Beschriftung lesbar', typ: 'checkbox' },
  ],
  Sicherheit: [
    {
      name: 'Schutzeinrichtungen',
      typ: 'auswahl',
      auswahl: 'OK;Nicht OK;Nicht vorhanden',
      pflicht: 1,
    },
    { name: 'Ist der Taster "Not-Halt" frei & beschriftet?', typ: 'janein' },
    { name: 'Nächste Prüfung laut Plakette', typ: 'date' },
  ],
  Funktion: [
    {
      name: 'Läuft alles ohne ungewöhnliche Geräusche?',
      typ: 'janein',
      pflicht: 1,
      tip: 'Mindestens zwei Minuten laufen lassen. Lager mit der Hand prüfen.',
    },
    { name: 'Probelauf um', typ: 'datetime' },
    { name: 'Betriebsart', typ: 'auswahl', auswahl: 'Automatik;Hand;Aus' },
    { name: 'Störmeldungen zurückgesetzt', typ: 'checkbox' },
  ],
  Messwerte: [
    { name: 'Temperatur in °C', typ: 'zahl', pflicht: 1, kommentar: 'Eine Stelle hinterm Komma.' },
    { name: 'Betriebsstunden', typ: 'zahl' },
    { name: 'Material in €', typ: 'currency' },
  ],
  Nachweise: [
    { name: 'Nummer der Prüfplakette', typ: 'text' },
    { name: 'Ansprechpartner vor Ort', typ: 'user' },
    { name: "Text für den Bericht 'Betreiber'", typ: 'textarea' },
  ],
} satisfies Readonly<Record<string, readonly TaskQuestion[]>>;

export type Topic = keyof typeof QUESTIONS;
export const ALL_TOPICS = Object.keys(QUESTIONS) as Topic[];

export function addTaskQuestions(store: Store): void {
  for (const [category, questions] of Object.entries<readonly TaskQuestion[]>(QUESTIONS))
    for (const [index, { tip, ...question }] of questions.entries()) {
      const quest_id = store.insert('vrk_questions', {
        auswahl: '',
        kommentar: '',
        ...question,
        ref: categoryNamed(ROOTS.tasks, category).id,
        pos: index + 1,
      });
      if (tip)
        store.insert('vrk_questions_tipps', { quest_id, name: question.name, beschreibung: tip });
    }
}

/**
 * The categories and questions of a task, as devices get them. Some ids come as texts and others as
 * numbers, so that nobody relies on either.
 */
export function questionnaire(store: Store, topics: readonly Topic[]): string {
  const leaves = topics.map((name) => categoryNamed(ROOTS.tasks, name));
  const used = new Set([ROOTS.tasks, ...leaves.flatMap(({ id, ref }) => [id, ref])]);
  const entries = CATEGORIES.filter(({ id }) => used.has(id)).map(({ id, level }) => {
    if (level < 3) return { id: String(id), level };
    const questions = store.all<NewRow<'vrk_questions'> & { id: number }>(
      'SELECT * FROM vrk_questions WHERE ref = ? ORDER BY pos',
      id,
    );
    return {
      id,
      level: String(level),
      questions: questions.map((question) => question.id),
      fragen: questions.map(({ name, typ, auswahl, kommentar, ...question }) => ({
        id: String(question.id),
        name,
        ref: String(id),
        typ,
        auswahl,
        pflicht: String(question.pflicht),
        kommentar,
      })),
    };
  });
  return JSON.stringify(entries);
}
