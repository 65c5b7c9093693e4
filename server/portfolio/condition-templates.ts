/*
 * Stores category trees and questions for condition assessments, then builds templates from them.
 * The trees go in once, and the ids the store gives back are shared by the templates, which pick
 * their groups by name. Each template keeps its categories and questions as JSON. A last template
 * is copied from an existing one, which must be stored beforehand.
 */
import type { Store } from '../store.ts';
import { templateNamed } from './checks.ts';

/** What an assessment of an object, its buildings or its rooms looks at. */
const TREES: Readonly<Record<string, Readonly<Record<string, readonly string[]>>>> = {
  Bauwerk: {
    Hülle: ['Dach', 'Fassade', 'Fenster und Außentüren'],
    Innenausbau: ['Bodenbeläge', 'Wände und Decken', 'Innentüren'],
  },
  Grundstück: {
    'Wege und Plätze': ['Beläge', 'Entwässerung', 'Außenbeleuchtung'],
    'Einfriedung und Grün': ['Zäune und Tore', 'Bäume'],
  },
};
const QUESTIONS = [
  'Ist alles frei von Schäden?',
  'Ist die Oberfläche gepflegt?',
  'Hält es noch fünf Jahre ohne Erneuerung?',
];
const ROOF_QUESTION = 'Sind Rinnen und Abläufe frei?';

/** With so many groups of categories, in the order of the trees. */
const TEMPLATES: Readonly<Record<string, readonly string[]>> = {
  'Zustand des Objekts': Object.values(TREES).flatMap(Object.keys),
  'Zustand der Gebäude': ['Hülle', 'Innenausbau'],
  'Zustand des Innenausbaus': ['Innenausbau'],
};

interface Leaf {
  readonly id: number;
  readonly questions: readonly { id: number }[];
}
interface Group {
  readonly id: number;
  /**
   * Kept with the group so that a template can find its trees again from the groups it picked.
   */
  readonly root: number;
  readonly name: string;
  readonly leaves: readonly Leaf[];
}

function addTrees(store: Store): Group[] {
  const add = (name: string, level: number, ref: number, index: number) =>
    store.insert('vrk_categories', { name, level, ref, pos: index + 1 });
  // Parents are inserted before their children because each child needs the parent's id as `ref`.
  // The two roots get the positions 91 and 92.
  return Object.entries(TREES).flatMap(([tree, groups], position) => {
    const root = add(tree, 1, 0, 90 + position);
    return Object.entries(groups).map(([name, leaves], index) => {
      const id = add(name, 2, root, index);
      return {
        id,
        root,
        name,
        leaves: leaves.map((leaf, place) => addLeaf(store, leaf, add(leaf, 3, id, place))),
      };
    });
  });
}

function addLeaf(store: Store, name: string, id: number): Leaf {
  // The roof has four questions, the other leaves three. Only the first question of a leaf is
  // mandatory and has a comment.
  const asked = name === 'Dach' ? [...QUESTIONS, ROOF_QUESTION] : QUESTIONS;
  const questions = asked.map((question, index) => ({
    id: store.insert('vrk_questions', {
      ref: id,
      name: question,
      kommentar: index ? '' : 'Auch kleine Risse und feuchte Stellen zählen.',
      pflicht: index ? 0 : 1,
      pos: index + 1,
      auswahl: '',
      typ: 'checkbox',
    }),
  }));
  return { id, questions };
}

/** For each kind of assessment but that of installations, which has one already. */
export function addConditionTemplates(store: Store): void {
  const all = addTrees(store);
  for (const [name, names] of Object.entries(TEMPLATES)) {
    const groups = all.filter((group) => names.includes(group.name));
    // Groups of the same tree name the same root, and the set keeps it once, in the order of first
    // appearance. Hülle and Innenausbau together give one root.
    const roots = [...new Set(groups.map(({ root }) => root))];
    const categories = [
      ...roots.map((id) => ({ id, ref: 0, level: 1 })),
      ...groups.flatMap(({ id, root, leaves }) => [
        { id, ref: root, level: 2 },
        // the number of questions as a text, so that nobody relies on numbers
        ...leaves.map((leaf) => ({
          id: leaf.id,
          ref: id,
          level: 3,
          fragen: String(leaf.questions.length),
        })),
      ]),
    ];
    // Collects the questions of the picked groups only. For 'Zustand des Objekts' the root Bauwerk
    // has 4 + 5 * 3 = 19 questions and Grundstück 5 * 3 = 15.
    const questionsBelow = (id: number) =>
      groups
        .filter(({ root }) => root === id)
        .flatMap(({ leaves }) => leaves.flatMap(({ questions }) => questions));
    store.insert('vrk_audittemplate', {
      name,
      modul: 'zustandsbewertung',
      data: JSON.stringify(categories),
      quest_first: JSON.stringify(Object.fromEntries(roots.map((id) => [id, questionsBelow(id)]))),
    });
  }
  // Leaves out the id, so that the copy is stored as a row of its own and not under the id of the
  // template it comes from.
  const { id: _, ...large } = templateNamed(store, 'Große Begehung');
  store.insert('vrk_audittemplate', {
    ...large,
    name: 'Große Zustandsbewertung',
    modul: 'zustandsbewertung',
  });
}
