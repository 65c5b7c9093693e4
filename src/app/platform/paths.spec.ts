import { pathIn, safeName } from './paths';

it.each([
  ['Plan 1.OG.pdf', 'Plan 1.OG.pdf'],
  ['..\\../plan.pdf', 'plan.pdf'],
  ['/etc/passwd', 'passwd'],
  ['a\0b.jpg', 'ab.jpg'],
  ['..', '_'],
  ['x/', '_'],
])('takes %o from outside as the plain name %o', (given, name) => {
  expect(safeName(given)).toBe(name);
});

it('finds the place of a path, and none outside of the data folder', () => {
  const folder = 'file:///data/';
  expect(pathIn(folder, `${folder}Tarvo//./raeume/`)).toBe('Tarvo/raeume');
  expect(() => pathIn(folder, 'Tarvo/../../x')).toThrow('inside the data folder');
});
