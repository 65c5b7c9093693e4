import {
  entryOf,
  type SpezField,
  storedText,
} from '../../../components/spezifikationen/spez-entry';
import { live, type Live } from '../../../services/state/live';
import type { AnswerRow } from './elements';

/** A question of a task as the server sends it. */
export interface TaskQuestion {
  readonly id: number;
  readonly name: string;
  /** Its category, of the third level. */
  readonly ref: number;
  readonly typ: string;
  /** Separated by ";". */
  readonly auswahl: string;
  /** It has to be answered. */
  readonly pflicht: boolean;
  readonly kommentar: string;
}

/** A question with the answer about one element, as it stands on the screen. */
export type Answer = Live<{
  readonly question: TaskQuestion;
  /** What the field editor works on; a yes or no stands in it as "ja" or "nein". */
  readonly spez: Live<SpezField>;
  bem: string;
  bilder: number;
  bt: boolean;
  /** Number of its faults. */
  sto: number;
}>;

/** One of these choices makes a question one of yes and no. */
const NOT_OK = 'Nicht OK';

export function isYesNo({ typ, auswahl }: TaskQuestion): boolean {
  return typ === 'janein' || auswahl.split(';').includes(NOT_OK);
}

export function answerOf(question: TaskQuestion, row: AnswerRow | undefined): Answer {
  return live({
    question,
    spez: live(fieldOf(question, row?.txq_value ?? '')),
    bem: row?.txq_bemerkung ?? '',
    bilder: row?.txq_bilder ?? 0,
    bt: row?.txq_bt === 1,
    sto: 0,
  });
}

/** Is there anything that somebody has entered? */
export function isAnswered({ txq_bt, txq_value, txq_bemerkung, txq_bilder }: AnswerRow): boolean {
  return !!(txq_bt || txq_value || txq_bemerkung || txq_bilder);
}

function fieldOf(question: TaskQuestion, stored: string): SpezField {
  const { id, name, typ, auswahl } = question;
  // an amount keeps its unit: no name shows it here
  if (isYesNo(question) || typ === 'currency') return { id, name, typ, auswahl, value: stored };
  const { value } = entryOf({ id, name, typ, auswahl, gruppe: '' } as never, stored.trim());
  return { id, name, typ, auswahl, value: typ === 'checkbox' ? value === true : value };
}

/** The text that is stored. */
export function textOf({ question, spez }: Answer): string {
  if (isYesNo(question)) return String(spez.value ?? '');
  return storedText(spez) ?? '';
}

function isMissing({ question: { typ }, spez: { value } }: Answer): boolean {
  if (typ === 'checkbox') return value !== true;
  // 0 °C is measured too, a dash isn't
  if (typ === 'zahl' || typ === 'currency') return !/\d/.test(String(value ?? ''));
  return !value;
}

/** A "no" has to be explained, also one that was chosen from a list. */
export function lacksRemark({ spez, bem }: Answer): boolean {
  return ['nein', NOT_OK].includes(String(spez.value)) && !bem.trim();
}

/** Why answers can't be confirmed: the key of a text about the question. */
interface Refusal {
  readonly key: string;
  readonly question: TaskQuestion;
}

/** Whether the answers can be confirmed, or the user has to agree first because some are missing. */
export function checkAnswers(answers: readonly Answer[]): Refusal | 'complete' | 'incomplete' {
  for (const answer of answers) {
    const { question, bem } = answer;
    if (lacksRemark(answer)) return { key: 'ACTIVITIES.EDIT.message4', question };
    // a remark says why it wasn't done
    if (question.pflicht && isMissing(answer) && bem.trim().length < 2)
      return { key: 'ACTIVITIES.EDIT.message3', question };
  }
  return answers.some(isMissing) ? 'incomplete' : 'complete';
}
