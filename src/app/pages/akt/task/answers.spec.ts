import { type Answer, answerOf, checkAnswers, textOf, type TaskQuestion } from './answers';
import type { AnswerRow } from './elements';

const question = (typ: string, more: Partial<TaskQuestion> = {}): TaskQuestion => ({
  id: 1,
  name: 'Frage',
  ref: 3,
  typ,
  auswahl: '',
  pflicht: false,
  kommentar: '',
  ...more,
});
const stored = (txq_value: string, txq_bemerkung = '') =>
  ({ txq_value, txq_bemerkung, txq_bt: 0, txq_bilder: 0 }) as AnswerRow;

it.each([
  ['text', " Müller's "],
  ['zahl', '3,5'],
  ['currency', '12,50 EUR'],
  ['date', '2026-07-01'],
  ['date', '0000-00-00'],
  ['datetime', '2026-07-01 23:30:00'],
  ['checkbox', '1'],
  ['checkbox', '0'],
  ['janein', 'nein'],
  ['user', '12'],
])('brings back an answer of the kind %s as it was stored: %s', (typ, value) => {
  expect(textOf(answerOf(question(typ), stored(value))).trim()).toBe(value.trim());
});

const must = { pflicht: true };
const choice = { auswahl: 'OK;Nicht OK' };
it.each<[string, TaskQuestion, string, string, string]>([
  ['a text', question('text', must), 'ja', '', 'complete'],
  ['nothing where nothing is needed', question('text'), '', '', 'incomplete'],
  ['nothing where an answer is needed', question('text', must), '', 'x', 'message3'],
  ['nothing, with the reason', question('text', must), '', 'zu', 'incomplete'],
  ['a zero', question('zahl', must), '0', '', 'complete'],
  ['no number', question('zahl', must), '', '', 'message3'],
  ['a size', question('zahl', must), 'DN 80', '', 'complete'],
  ['a dash for a number', question('currency', must), '-', '', 'message3'],
  ['no date', question('date'), '0000-00-00', '', 'incomplete'],
  ['no tick', question('checkbox', must), '0', '', 'message3'],
  ['a "no"', question('janein'), 'nein', ' ', 'message4'],
  ['a "no" with its reason', question('janein', must), 'nein', 'undicht', 'complete'],
  ['a "no" among choices', question('auswahl', choice), 'nein', '', 'message4'],
  ['a "no" from a list', question('auswahl', { auswahl: 'ja;nein' }), 'nein', '', 'message4'],
])('confirms %s?', (_, asked, value, remark, verdict) => {
  const checked = checkAnswers([answerOf(asked, stored(value, remark)) as Answer]);
  expect(typeof checked === 'string' ? checked : checked.key).toMatch(new RegExp(`${verdict}$`));
});
