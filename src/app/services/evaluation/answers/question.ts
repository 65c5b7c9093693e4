import { type Live, live } from '../../state/live';

/** What makes a question unanswered, in its record as in its answer row. */
export const UNANSWERED = { jein: '', punkte: -1, bemerkung: '', bilder: 0 } as const;

interface Question {
  id: number;
  name: string;
  /** Its category. */
  ref: number;
  /**
   * What it is asked about besides the category: -1 or the category's duplicate, the evaluation, or
   * the header row of the element.
   */
  komp: number;
  pos?: number | null;
  /** 1 for a mandatory question: it can be neither exchanged nor hidden. */
  pf?: number;
  /** 1 when the answer needs a picture. */
  fpf?: number;
  kommentar?: string | null;
  /** Hidden for this element. */
  disabled?: boolean;
  /** Its answer row was read with it, so nobody has to look for that. */
  stored?: boolean;
}

interface Answer {
  /** Index of the chosen level, or the entered number; -1 for none. */
  punkte: number;
  /** What stands in the number field, saved or not. */
  punkte2?: number | string;
  jein: string;
  bemerkung: string;
  bilder: number;
  /** The server has a photo of it that this device doesn't know; see `photos-there.ts`. */
  photoThere?: boolean;
  /** 1 when the question was marked as not relevant. */
  nichtrelevant?: number;
  /** 1 when the answer breaks the rule of `failOf`. */
  fail?: number;
  /** Number of its faults. */
  sto?: number;
}

/** A question with its answer, as the page of an evaluation and its question box share it. */
export type Frage = Live<Question & Answer>;

export function newFrage(question: Question & Partial<Answer>): Frage {
  return live({ ...UNANSWERED, ...question });
}

/** Still to be answered. */
export function isOpen(frage: Frage, jein: boolean): boolean {
  if (frage.disabled || frage.nichtrelevant === 1) return false;
  return jein ? frage.jein === '' : frage.punkte < 0;
}
