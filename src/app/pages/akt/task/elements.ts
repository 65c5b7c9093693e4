import type { Row } from '../../../services/db/schema';
import { getClass, type TrafficLight } from '../../../services/evaluation/counts/traffic-light';

export type AnswerRow = Row<'vrk_tx_questions'>;
export type TaskElementKind = 'anlage' | 'teil' | 'raum' | 'equipment' | 'objekt';

/** What a task asks about, one after the other. The same id can be an installation and a component. */
export interface TaskElement {
  readonly rid: number;
  readonly typ: TaskElementKind;
  readonly name: string;
}

/** A column of the answers for each kind of element. */
export const COLUMNS = {
  anlage: 'anlage_id',
  teil: 'teil_id',
  raum: 'raum_id',
  equipment: 'equipment_id',
  objekt: 'objekt_id',
} as const satisfies Record<TaskElementKind, keyof AnswerRow>;

const KINDS = Object.keys(COLUMNS) as TaskElementKind[];

export function isElementKind(typ: string): typ is TaskElementKind {
  return typ in COLUMNS;
}

export const elementKey = ({ rid, typ }: Pick<TaskElement, 'rid' | 'typ'>) => `${typ} ${rid}`;

/** The key of the element that an answer is about. */
export function elementOf(row: AnswerRow): string {
  const typ = KINDS.find((kind) => row[COLUMNS[kind]] > 0);
  return typ ? elementKey({ typ, rid: row[COLUMNS[typ]] }) : '';
}

/** By element key its colour; one that was never opened has none of its answers confirmed. */
export function elementColours(rows: readonly AnswerRow[]): ReadonlyMap<string, TrafficLight> {
  const counts = new Map<string, { confirmed: number; total: number }>();
  for (const row of rows) {
    const key = elementOf(row);
    const count = counts.get(key) ?? { confirmed: 0, total: 0 };
    count.total++;
    count.confirmed += Number(row.txq_bt === 1);
    counts.set(key, count);
  }
  return new Map(
    [...counts].map(([key, { confirmed, total }]) => [key, getClass(confirmed, total)]),
  );
}

/** The colour of a category: its own questions, over all elements of the task. */
export function questionsColour(
  questions: readonly number[],
  elements: number,
  rows: readonly AnswerRow[],
): TrafficLight {
  const own = new Set(questions);
  const confirmed = rows.filter(
    ({ txq_bt, txq_quest_id }) => txq_bt === 1 && own.has(txq_quest_id),
  );
  return getClass(confirmed.length, own.size * elements);
}
