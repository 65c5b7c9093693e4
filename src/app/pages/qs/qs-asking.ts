import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import {
  generalRule,
  isPercent,
  type Level,
  readLevels,
} from '../../services/evaluation/answers/levels';
import type { CategoryCheck } from '../../services/evaluation/categories/category-check';
import type { ServiceCheck } from './qs-check';

/** What is asked in one part of a service check, and how it is answered. */
export interface AskedPart extends CategoryCheck {
  readonly variant: readonly Level[];
  /** How many of the lowest levels can't be chosen. */
  readonly ohnenull: number;
  /** In percent. */
  readonly fehlercheck: boolean;
  /** Answers can be marked as not relevant, in these words and this colour. */
  readonly relevant?: boolean;
  readonly relevant_text?: string | null;
  readonly relevant_color?: string | null;
}

export function generalEvaluation(
  { row, objekt_id, akt_id }: ServiceCheck,
  qsfotobemerkungverpflichten: boolean,
): AskedPart {
  return {
    typ: 'qs',
    check: row.id,
    objekt_id,
    akt_id,
    auditart: row.auditart,
    variant: readLevels(row.stufen),
    ohnenull: row.bewertungohnenull,
    fehlercheck: isPercent(row.maxpoints),
    rule: generalRule(row, qsfotobemerkungverpflichten),
    relevant: row.relevant === 1,
    relevant_text: row.relevant_text,
    relevant_color: row.relevant_color,
  };
}

/** No activity has one, and poor answers need no remark. */
export async function questionnaire(db: Db, { row, objekt_id }: ServiceCheck): Promise<AskedPart> {
  const { rows } = await db.query(
    qb.selectFrom('vrk_variants').select('stufen_noten').where('id', '=', row.variantfk),
  );
  return {
    typ: 'fk',
    check: row.id,
    objekt_id,
    akt_id: 0,
    auditart: 0,
    variant: readLevels(row.stufenfk),
    // school grades begin at 1
    ohnenull: (rows.at(0)?.stufen_noten ?? 0) > 0 ? 1 : 0,
    fehlercheck: isPercent(row.maxpointsfk),
    rule: { jein: false, qsfotobemerkungverpflichten: false, frageergebnisfail: [] },
  };
}
