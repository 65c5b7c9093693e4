import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import type { CategoryCheck } from '../../services/evaluation/category-check';
import { failingLevels, type Level } from '../../services/evaluation/levels';
import type { ServiceCheck } from './qs-check';

/** What is asked in one part of a service check, and how it is answered. */
export interface Asking extends CategoryCheck {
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

const PERCENT = 100;

const readLevels = (text: string) => JSON.parse(text || '[]') as readonly Level[];

export function generalEvaluation(
  { row, objekt_id, akt_id }: ServiceCheck,
  qsfotobemerkungverpflichten: boolean,
): Asking {
  const variant = readLevels(row.stufen);
  const fehlercheck = row.maxpoints >= PERCENT;
  return {
    typ: 'qs',
    check: row.id,
    objekt_id,
    akt_id,
    auditart: row.auditart,
    variant,
    ohnenull: row.bewertungohnenull,
    fehlercheck,
    rule: {
      jein: !fehlercheck && row.jein === 1,
      qsfotobemerkungverpflichten,
      frageergebnisfail: failingLevels(variant),
    },
    relevant: row.relevant === 1,
    relevant_text: row.relevant_text,
    relevant_color: row.relevant_color,
  };
}

/** No activity has one, and poor answers need no remark. */
export async function questionnaire(db: Db, { row, objekt_id }: ServiceCheck): Promise<Asking> {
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
    fehlercheck: (row.maxpointsfk ?? 0) >= PERCENT,
    rule: { jein: false, qsfotobemerkungverpflichten: false, frageergebnisfail: [] },
  };
}
