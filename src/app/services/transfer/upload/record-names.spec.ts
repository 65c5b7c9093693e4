import { listed } from './record-names';

it('names the first of many, and counts the others', () => {
  expect(listed(['<a>', 'b'])).toBe('&lt;a&gt;, b');
  const many = Array.from({ length: 13 }, (_, i) => `${i}`);
  expect(listed(many)).toBe('0, 1, 2, 3, 4, 5, 6, 7, 8, 9 … (+3)');
});
