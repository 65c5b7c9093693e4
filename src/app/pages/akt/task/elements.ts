import type { Row } from '../../../services/db/schema';
import { PLACE_BY_TYP } from '../../../services/elements/kinds';
import { getClass, type TrafficLight } from '../../../services/evaluation/counts/traffic-light';

export type AnswerRow = Row<'vrk_tx_questions'>;

const KINDS = ['anlage', 'teil', 'raum', 'equipment', 'objekt'] as const;
export type TaskElementKind = (typeof KINDS)[number];

/** What a task asks about, one after the other. The same id can be an installation and a component. */
export interface TaskElement {
  readonly rid: number;
  readonly typ: TaskElementKind;
  readonly name: string;
}

/** The column by which answers name an element. */
export const columnOf = (typ: TaskElementKind) =>
  typ === 'equipment' ? 'equipment_id' : PLACE_BY_TYP[typ].column;

export function isElementKind(typ: string): typ is TaskElementKind {
  return KINDS.some((each) => each === typ);
}

export const elementKey = ({ rid, typ }: Pick<TaskElement, 'rid' | 'typ'>) => `${typ} ${rid}`;

/** The key of the element that an answer is about. */
export function elementKeyOf(row: AnswerRow): string {
  const typ = KINDS.find((kind) => row[columnOf(kind)] > 0);
  return typ ? elementKey({ typ, rid: row[columnOf(typ)] }) : '';
}

/** By element key its colour; one that was never opened has none of its answers confirmed. */
export function elementColours(rows: readonly AnswerRow[]): ReadonlyMap<string, TrafficLight> {
  const counts = new Map<string, { confirmed: number; total: number }>();
  for (const row of rows) {
    const key = elementKeyOf(row);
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
