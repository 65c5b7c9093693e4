import type { ColumnName, TableName } from '../../db/schema';
import type { PictureGroup, QuestionPictures } from '../../pictures/kinds';
import type { LockKind } from '../../server/locks';
import { type EvaluationKind, EVALUATIONS } from './kinds';
import type { MeasureOrigin } from './measure-origins';

interface Below<T extends TableName> {
  readonly table: T;
  /** The column that names the check. */
  readonly check: ColumnName<T>;
}

interface Check<T extends TableName> {
  readonly table: T;
  readonly key: ColumnName<T>;
  /** What is deleted with it, the answers first. */
  readonly below: readonly Below<TableName>[];
  /** What several of them share, with the column that names it. It goes with the last one. */
  readonly shared?: { readonly table: TableName; readonly by: ColumnName<T> };
  readonly lock: LockKind;
  /** All its photos, and those among them that belong to questions. */
  readonly bilder: PictureGroup;
  readonly fragenbilder: readonly QuestionPictures[];
  /** `mn_art` of its measures, which name it in `aid`. */
  readonly massnahmen: readonly MeasureOrigin[];
  /** The columns by which faults and defects name it. */
  readonly stoerung?: ColumnName<'vrk_stoerung'>;
  readonly mangel: ColumnName<'vrk_mangel'>;
}

const below = <T extends TableName>(table: T, check: ColumnName<T>): Below<TableName> =>
  ({ table, check }) as unknown as Below<TableName>;
const record = <T extends TableName, const R extends Check<T>>(each: R & { table: T }): R => each;

/** The records that evaluations belong to, with all that hangs on one of them. */
export const CHECKS = {
  quickcheck: record({
    table: 'vrk_raumbuch_quickcheck',
    key: 'id',
    below: [
      below('vrk_raumbuch_questions', 'quickcheck_id'),
      below('vrk_raumbuch_quickcheck_detail', 'quickcheck_id'),
    ],
    lock: 'qc',
    bilder: 'qc',
    fragenbilder: ['qcrbilder', 'qcabilder'],
    massnahmen: ['QuickCheck'],
    stoerung: 'ref_id',
    mangel: 'qc_id',
  }),
  /** With its ratings of rooms and installations. */
  servicecheck: record({
    table: 'vrk_audits',
    key: 'id',
    below: [
      below('vrk_audit_questions', 'auditid'),
      below('vrk_audit_questions_dup', 'aid'),
      below('vrk_audit_questions_dup_cat', 'aid'),
      below('vrk_audit_questionsfk', 'auditid'),
      below('vrk_reinigung_questions', 'aid'),
      below('vrk_raum_reinigung', 'aid'),
      below('vrk_raumbuch_bewertung', 'audit_id'),
      below('vrk_betrieb_questions', 'aid'),
      below('vrk_anlagen_teile_betrieb', 'aid'),
      below('vrk_anlagen_bewertungen', 'audit_id'),
    ],
    shared: { table: 'vrk_pakete', by: 'pakete_id' },
    lock: 'qs',
    bilder: 'qs',
    fragenbilder: ['fragenbilder', 'fragenbilderrb', 'fragenbilderab', 'fragenbilderbb'],
    massnahmen: ['ServiceCheck', 'Reinigung', 'Anlagen'],
    mangel: 'qs_id',
  }),
  zustandsbewertung: record({
    table: 'vrk_zustandsbewertung',
    key: 'zb_id',
    below: [
      below('vrk_zustandsbewertung_questions', 'zb_id'),
      below('vrk_zustandsbewertung_detail', 'zb_id'),
      below('vrk_spezifikation_value_zb', 'target_id'),
    ],
    lock: 'zb',
    bilder: 'zb',
    fragenbilder: [],
    massnahmen: ['zb'],
    mangel: 'zb_id',
  }),
};

export type CheckRecord = keyof typeof CHECKS;

/** The record that an evaluation belongs to. */
export function checkOf(typ: EvaluationKind): Check<TableName> {
  return CHECKS[EVALUATIONS[typ].record] as unknown as Check<TableName>;
}
