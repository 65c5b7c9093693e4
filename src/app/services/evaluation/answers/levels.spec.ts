import { failingLevels, failOf, generalRule, lackOf, type Level } from './levels';

const SCALE: Level[] = ['red', { color: 'orange', pflicht: 1 }, { color: 'green', pflicht: 0 }];
const duty = { jein: false, qsfotobemerkungverpflichten: true };
const good = { punkte: 2, jein: '', bilder: 0, bemerkung: '' };
const poor = { ...good, punkte: 1 };

it.each<[string, object, object, 0 | 1]>([
  ['a good answer', good, duty, 0],
  ['no answer', { ...good, punkte: -1 }, duty, 0],
  ['a level of the older format', { ...good, punkte: 0 }, duty, 0],
  ['a poor answer', poor, duty, 1],
  ['a poor answer with a photo alone', { ...poor, bilder: 1 }, duty, 1],
  ['a poor answer with a remark alone', { ...poor, bemerkung: 'Kalk' }, duty, 1],
  ['a poor answer with both', { ...poor, bilder: 1, bemerkung: 'Kalk' }, duty, 0],
  ['a poor answer without the duty', poor, { ...duty, qsfotobemerkungverpflichten: false }, 0],
  ['a poor level left over from before yes and no', poor, { ...duty, jein: true }, 0],
  ['a missing photo that the question needs', { ...good, fpf: 1 }, duty, 1],
  [
    'the same with yes and no',
    { ...good, punkte: -1, jein: 'nein', fpf: 1 },
    { ...duty, jein: true },
    1,
  ],
  ['the same after the answer was taken back', { ...good, punkte: -1, fpf: 1 }, duty, 0],
  ['the needed photo', { ...good, fpf: 1, bilder: 1 }, duty, 0],
])('%s', (_, answer, rule, fail) => {
  const frageergebnisfail = failingLevels(SCALE);
  expect(failOf({ ...good, ...answer }, { ...duty, ...rule, frageergebnisfail })).toBe(fail);
});

it('asks for nothing that is there', () => {
  const rule = { ...duty, frageergebnisfail: failingLevels(SCALE) };
  expect(lackOf(poor, rule)).toEqual(['photo', 'remark']);
  expect(lackOf({ ...poor, bilder: 1 }, rule)).toEqual(['remark']);
  expect(lackOf({ ...poor, bemerkung: 'Kalk' }, rule)).toEqual(['photo']);
});

it('takes no percentage for a failing level', () => {
  const rule = generalRule({ stufen: JSON.stringify(SCALE), maxpoints: 100, jein: 0 }, true);
  expect(failOf(poor, rule)).toBe(0);
});
