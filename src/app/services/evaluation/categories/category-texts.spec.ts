import {
  exchangedInDuplicate,
  readHidden,
  readNames,
  withHidden,
  withName,
} from './category-texts';

const frage = (id: number, komp = -1) => ({ id, komp });

it.each<[string, text: string | null, asked: ReturnType<typeof frage>, is: boolean, string]>([
  ['in its category', '[]', frage(123), true, '["123"]'],
  ['in a duplicate', '["123"]', frage(123, 7), true, '["123","123_duplikat_7_"]'],
  ['once', '[123]', frage(123), true, '["123"]'],
  ['no more', '[12,123,"123_duplikat_7_"]', frage(123), false, '[12,"123_duplikat_7_"]'],
  ['no more there', '["123","123_duplikat_7_"]', frage(123, 7), false, '["123"]'],
  ['where nothing was', null, frage(5), true, '["5"]'],
])('a question is switched off %s', (_, text, asked, is, expected) => {
  const changed = withHidden(text, asked, is);
  expect(changed).toBe(expected);
  expect(readHidden(changed)(asked)).toBe(is);
});

it.each<[string, text: string, name: string, expected: string]>([
  ['a first name', '', "Haus 'Süd'", `[{"kid":30,"name":"Haus 'Süd'"}]`],
  ['another', '[{"kid":"30","name":"A","x":1},{"kid":31,"name":"B"}]', 'C', 'A'],
  ['none', '[{"kid":"30","name":"A"},{"kid":31,"name":"B"}]', '', '[{"kid":31,"name":"B"}]'],
])('a category gets %s', (_, text, name, expected) => {
  const changed = withName(text, 30, name);
  if (expected !== 'A') expect(changed).toBe(expected);
  else expect(JSON.parse(changed)).toContainEqual({ kid: '30', name: 'C', x: 1 });
  expect(readNames(changed).get(30)).toBe(name || undefined);
});

it('an exchanged question of a duplicate is all texts, and keeps what the app does not know', () => {
  const text =
    '[{"qid":"5","pflicht":"0","fotopflicht":"0","question":"Alt","x":1},{"qid":"6","question":"B"}]';
  const by = { id: 9, name: 'Neu', pflicht: 1, fotopflicht: 1, kommentar: '' };
  expect(JSON.parse(exchangedInDuplicate(text, 5, by))).toEqual([
    { qid: '9', pflicht: '1', fotopflicht: '1', question: 'Neu', x: 1 },
    { qid: '6', question: 'B' },
  ]);
});
