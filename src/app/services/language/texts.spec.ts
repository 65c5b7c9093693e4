import { globSync, readFileSync } from 'node:fs';
import de from '../../../assets/i18n/de.json';
import en from '../../../assets/i18n/en.json';

interface Table {
  [name: string]: string | Table;
}

function flat(table: Table, path = ''): [string, string][] {
  return Object.entries(table).flatMap(([name, value]): [string, string][] =>
    typeof value === 'string' ? [[path + name, value]] : flat(value, `${path}${name}.`),
  );
}

function placeholders(table: Table): Record<string, string[]> {
  return Object.fromEntries(
    flat(table).map(([key, text]) => [
      key,
      [...new Set(Array.from(text.matchAll(/{{\s*(.*?)\s*}}/g), (match) => match[1]))].sort(),
    ]),
  );
}

it('both languages hold the same keys with the same placeholders', () => {
  expect(placeholders(en)).toEqual(placeholders(de));
});

it('every key that the code names has a text', () => {
  const known = new Set(flat(de).map(([key]) => key));
  // an input takes an expression
  const named = /(?<!\]=)['"`]([A-Z]{2,}(?:\.[\w-]+)+)['"`]/g;
  const missing = globSync('src/app/**/*.{ts,html}').flatMap((file) =>
    Array.from(readFileSync(file, 'utf8').matchAll(named), (match) => match[1])
      .filter((key) => !known.has(key))
      .map((key) => `${file}: ${key}`),
  );
  expect(missing).toEqual([]);
});
