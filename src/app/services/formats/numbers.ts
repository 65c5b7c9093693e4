// A stored number, also one of the server, has a point for the decimals, an old one a comma, and
// never thousands: only people type those.

export type NumberKind = 'whole' | 'decimal';

/** What was typed into a number field while it isn't one number: none at all, or one of two. */
export interface Unclear {
  readonly typed: string;
  readonly kind: NumberKind;
  /** The two, in stored form. */
  readonly meanings: readonly string[];
}

export function isUnclear(value: unknown): value is Unclear {
  return value instanceof Object && 'meanings' in value;
}

/** Would `NumbersService.settle` have something to say about these? */
export const anyUnclear = (record: object): boolean => Object.values(record).some(isUnclear);

/** What a number field holds: a number in stored form, or what nobody can store yet. */
export type FieldNumber = string | number | boolean | null | undefined | Unclear;

/** With thousands, and without. */
const FORMS = [
  /^(?<sign>[+-]?)(?<whole>[1-9]\d{0,2}(?<group>[., ])\d{3}(?:\k<group>\d{3})*)(?:(?!\k<group>)[.,](?<part>\d*))?$/,
  /^(?<sign>[+-]?)(?<whole>\d*)(?:[.,](?<part>\d*))?$/,
];

const decimalSign = (language: string) => (language === 'en' ? '.' : ',');

/**
 * The numbers that a typed text can mean, in stored form: none when it isn't a number of this kind.
 * Groups of three are thousands. Among decimals "1.500" can be either, and "1,500" on an English
 * screen: only who typed it knows. First comes what the signs mean in the language of the screen.
 */
export function parseNumber(typed: string, kind: NumberKind, language: string): string[] {
  const text = typed.trim();
  const numbers = FORMS.flatMap((form) => {
    const { sign, whole = '', part } = form.exec(text)?.groups ?? {};
    // All digits stay: it may be a long number, or begin with zeros.
    const digits = whole.replace(/\D/g, '');
    if (!digits && !part) return [];
    return `${sign === '-' ? '-' : ''}${digits || '0'}${part ? `.${part}` : ''}`;
  });
  if (kind === 'whole') return numbers.filter((number) => !number.includes('.'));
  if (numbers.length < 2) return numbers;
  const [grouped, plain] = numbers;
  const short = String(Number(plain));
  if (!text.includes(decimalSign(language))) return [grouped, short];
  // readings are shown in German on every screen, and get typed as they stand there
  return language === 'en' ? [short, grouped] : [plain];
}

/** For a number field: what it holds once this stands in it. */
export function enteredNumber(typed: string, kind: NumberKind, language: string): string | Unclear {
  if (!typed.trim()) return '';
  const meanings = parseNumber(typed, kind, language);
  return meanings.length === 1 ? meanings[0] : { typed, kind, meanings };
}

/** A stored number as the screen writes it. Whatever else was stored stays as it is. */
export function showNumber(value: FieldNumber, language: string): string {
  if (isUnclear(value)) return value.typed;
  return String(value ?? '').replace(/^([+-]?\d*)[.,](\d+)$/, `$1${decimalSign(language)}$2`);
}
