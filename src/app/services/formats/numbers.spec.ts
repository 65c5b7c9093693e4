import { type NumberKind, parseNumber, showNumber } from './numbers';

const cases = (kind: NumberKind, language: string, table: Record<string, string[]>) =>
  Object.entries(table).map(([typed, numbers]) => [typed, kind, language, numbers] as const);

it.each([
  ...cases('whole', 'de', {
    '1998': ['1998'],
    '1.500': ['1500'],
    '1,500,000': ['1500000'],
    '12 500': ['12500'],
    '007': ['007'],
    '-5': ['-5'],
    '12,': ['12'],
    '12,5': [],
    '0.500': [],
    '1.50': [],
    'ca. 1998': [],
    '1998a': [],
    '-': [],
  }),
  ...cases('decimal', 'de', {
    '1.500': ['1500', '1.5'],
    '-1.050': ['-1050', '-1.05'],
    '1,500': ['1.500'],
    '1.500,50': ['1500.50'],
    '1,500.50': ['1500.50'],
    '1.500.000': ['1500000'],
    '1 500': ['1500'],
    '12.5': ['12.5'],
    '0.500': ['0.500'],
    '1234.567': ['1234.567'],
    ',5': ['0.5'],
    '1.50.0': [],
    '7 m': [],
  }),
  ...cases('decimal', 'en', {
    '1,500': ['1500', '1.5'],
    '1.500': ['1.5', '1500'],
    '1.50': ['1.50'],
    '12,5': ['12.5'],
  }),
])('"%s" as a %s number, typed on a screen in "%s", is %j', (typed, kind, language, numbers) => {
  expect(parseNumber(typed, kind, language)).toEqual(numbers);
});

it.each([
  [12.345, '12,345', '12.345'],
  ['12.50', '12,50', '12.50'],
  ['1250,5', '1250,5', '1250.5'],
  [1500, '1500', '1500'],
  ['ca. 1.500 EUR', 'ca. 1.500 EUR', 'ca. 1.500 EUR'],
  [null, '', ''],
])('shows a stored %o as "%s" and "%s"', (stored, german, english) => {
  expect([showNumber(stored, 'de'), showNumber(stored, 'en')]).toEqual([german, english]);
});
