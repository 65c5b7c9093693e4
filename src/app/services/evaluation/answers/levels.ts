import { placesIn } from '../../lists/sent-list';

/** A level of a rating scale; older checks have just its colour. */
export type Level = string | { readonly color: string; readonly pflicht?: number | string };

export const colourOf = (level: Level): string => (typeof level === 'string' ? level : level.color);

/** The levels that call for a picture and a remark. */
export function failingLevels(variant: readonly Level[]): number[] {
  return variant.flatMap((level, index) =>
    typeof level !== 'string' && Number(level.pflicht) === 1 ? index : [],
  );
}

/** Checks with so many points are rated in percent. */
const PERCENT = 100;

export const isPercent = (maxpoints: number | null) => (maxpoints ?? 0) >= PERCENT;

/** The place of a level is what an answer with it holds. */
export const readLevels = (text: string | null | undefined): readonly Level[] =>
  placesIn<Level>(JSON.parse(text || '[]')) ?? [];

interface Answer {
  readonly punkte: number;
  readonly jein: string;
  readonly bilder: number;
  readonly bemerkung: string;
  readonly fpf?: number;
  readonly photoThere?: boolean;
}

export interface FailRule {
  /** The questions are answered with yes and no. */
  readonly jein: boolean;
  /** Failing levels need a picture and a remark. */
  readonly qsfotobemerkungverpflichten: boolean;
  readonly frageergebnisfail: readonly number[];
}

/** What the answer can't do without, and hasn't got. */
export function lackOf(answer: Answer, rule: FailRule): ('photo' | 'remark')[] {
  const poor = isPoor(answer, rule);
  const photo = (poor || answer.fpf === 1) && !answer.bilder && !answer.photoThere;
  const lacking: ('photo' | 'remark')[] = [];
  if (photo) lacking.push('photo');
  if (poor && !answer.bemerkung) lacking.push('remark');
  return lacking;
}

function isPoor({ punkte }: Pick<Answer, 'punkte'>, rule: FailRule): boolean {
  const { jein, qsfotobemerkungverpflichten, frageergebnisfail } = rule;
  return !jein && qsfotobemerkungverpflichten && frageergebnisfail.includes(punkte);
}

/**
 * 1 for an answer that its check can't go up with. One that was taken back, or isn't relevant, is as
 * good as never given.
 */
export function failOf(answer: Answer, rule: FailRule): 0 | 1 {
  const isGiven = answer.punkte >= 0 || answer.jein !== '';
  return isGiven && lackOf(answer, rule).length ? 1 : 0;
}

/** The rule in the general evaluation of a service check, from its row. */
export function generalRule(
  row: { readonly stufen: string; readonly maxpoints: number; readonly jein: number },
  qsfotobemerkungverpflichten: boolean,
): FailRule {
  return {
    jein: !isPercent(row.maxpoints) && row.jein === 1,
    qsfotobemerkungverpflichten,
    // a percentage is no level
    frageergebnisfail: isPercent(row.maxpoints) ? [] : failingLevels(readLevels(row.stufen)),
  };
}
