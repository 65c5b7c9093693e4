import type { ColumnName, TableName } from '../../db/schema';
import type { PLACE_BY_COLUMN } from '../../elements/kinds';
import type { QuestionPictures } from '../../pictures/kinds';
import type { CheckRecord } from './checks';

/** The columns by which answers name the evaluated element. */
export type ElementColumn = keyof typeof PLACE_BY_COLUMN;

interface AnswerTable<T extends TableName> {
  readonly table: T;
  readonly check: ColumnName<T>;
  readonly question: ColumnName<T>;
  /** Duplicate of the category, evaluation or header row of the element: `komp` of the questions. */
  readonly komp?: ColumnName<T>;
  readonly category?: ColumnName<T>;
  readonly object?: ColumnName<T>;
  /** Rows that agree in these columns, and in the element if there is one, are made together. */
  readonly group: readonly ColumnName<T>[];
}

interface HeaderTable<T extends TableName> {
  readonly table: T;
  readonly date: ColumnName<T>;
  /** The main remark. */
  readonly remark: ColumnName<T>;
  readonly values: Readonly<Partial<Record<ColumnName<T>, string>>>;
}

const answers = <T extends TableName, const A extends AnswerTable<T>>(each: A & { table: T }): A =>
  each;
const header = <T extends TableName, const H extends HeaderTable<T>>(each: H & { table: T }): H =>
  each;

const quickcheck = {
  record: 'quickcheck',
  answers: answers({
    table: 'vrk_raumbuch_questions',
    check: 'quickcheck_id',
    question: 'quest_id',
    komp: 'quickcheckd_id',
    category: 'tech_id',
    object: 'objekt_id',
    group: ['quickcheck_id'],
  }),
  elements: { raum_id: 'qcrbilder', anlage_id: 'qcabilder' },
  picturesOf: 'check',
} as const;

/** All that differs between the evaluations. Their pages, counts and uploads read it too. */
export const EVALUATIONS = {
  /** General evaluation of a service check, by category. A category can be there more than once. */
  qs: {
    record: 'servicecheck',
    answers: answers({
      table: 'vrk_audit_questions',
      check: 'auditid',
      question: 'questid',
      group: ['auditid'],
    }),
    duplicates: answers({
      table: 'vrk_audit_questions_dup',
      check: 'aid',
      question: 'qid',
      komp: 'komponente',
      category: 'kid',
      group: ['aid', 'komponente'],
    }),
    elements: { '': 'fragenbilder' },
    picturesOf: 'komp',
    tips: true,
  },
  /** Its questionnaire. */
  fk: {
    record: 'servicecheck',
    answers: answers({
      table: 'vrk_audit_questionsfk',
      check: 'auditid',
      question: 'questid',
      group: ['auditid'],
    }),
    elements: { '': 'fragenbilder' },
    picturesOf: 'komp',
    tips: true,
  },
  /** Its rooms. */
  rb: {
    record: 'servicecheck',
    answers: answers({
      table: 'vrk_reinigung_questions',
      check: 'aid',
      question: 'questid',
      komp: 'bewertung_id',
      group: ['aid', 'bewertung_id'],
    }),
    header: header({
      table: 'vrk_raum_reinigung',
      date: 'begehungsdatum',
      remark: 'bemerkung',
      values: { begehung: '', bewertung: '' },
    }),
    elements: { raum_id: 'fragenbilderrb' },
    picturesOf: 'komp',
    asksWhatIsAnswered: true,
    demandsPhotos: true,
  },
  /** Its installations and components. */
  tb: {
    record: 'servicecheck',
    answers: answers({
      table: 'vrk_betrieb_questions',
      check: 'aid',
      question: 'questid',
      komp: 'bewertung_id',
      group: ['aid', 'bewertung_id'],
    }),
    header: header({
      table: 'vrk_anlagen_teile_betrieb',
      date: 'bb_begehungsdatum',
      remark: 'bb_bemerkung',
      values: { bb_begehung: 'ja', bb_bewertung: 'ja' },
    }),
    elements: { anlage_id: 'fragenbilderab', teil_id: 'fragenbilderbb' },
    picturesOf: 'komp',
    asksWhatIsAnswered: true,
    demandsPhotos: true,
  },
  /** Quick check whose elements have one category each. */
  qc: quickcheck,
  /** Quick check whose elements have all categories. */
  qcn: quickcheck,
  /** Condition assessment; its questions have no pictures. */
  zb: {
    record: 'zustandsbewertung',
    answers: answers({
      table: 'vrk_zustandsbewertung_questions',
      check: 'zb_id',
      question: 'quest_id',
      komp: 'zbd_id',
      category: 'tech_id',
      object: 'objekt_id',
      group: ['zb_id'],
    }),
    elements: { objekt_id: null, gebaeude_id: null, raum_id: null, anlage_id: null },
    keepsMeasures: true,
  },
} as const satisfies Record<string, Evaluation>;

export type EvaluationKind = keyof typeof EVALUATIONS;

export interface Answers {
  readonly table: TableName;
  readonly check: string;
  readonly question: string;
  readonly komp?: string;
  readonly category?: string;
  readonly object?: string;
  readonly group: readonly string[];
}

/** A description as seen by code that serves every kind. */
export interface Evaluation {
  /** What the answers belong to. */
  readonly record: CheckRecord;
  readonly answers: Answers;
  /** Where the answers to duplicates of categories are. */
  readonly duplicates?: Answers;
  /** One row for each element. */
  readonly header?: {
    readonly table: TableName;
    readonly date: string;
    readonly remark: string;
    readonly values: Readonly<Record<string, string>>;
  };
  /** What can be evaluated ('' is the check itself), with the kind of its questions' pictures. */
  readonly elements: { readonly [Column in ElementColumn | '']?: QuestionPictures | null };
  /** What such pictures carry as their owner's server id. */
  readonly picturesOf?: 'check' | 'komp';
  /**
   * An element that has answer rows is asked just these questions: what was exchanged stands nowhere
   * else.
   */
  readonly asksWhatIsAnswered?: boolean;
  /** Some questions need a photo with their answer. */
  readonly demandsPhotos?: boolean;
  /** Measures stay when the question that they were noted for is hidden. */
  readonly keepsMeasures?: boolean;
  /** The question box offers the tips of the catalogue. */
  readonly tips?: boolean;
}
