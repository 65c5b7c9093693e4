import { due } from './rest';

const usual = { locations: true, hidden: false, inBackground: true, monitoring: false };

it.each<[string, Partial<typeof usual>, ReturnType<typeof due>]>([
  ['seen', {}, { listen: true, awake: true }],
  ['hidden', { hidden: true }, { listen: true, awake: undefined }],
  ['seen, but not to go on hidden', { inBackground: false }, { listen: true, awake: false }],
  ['hidden, not to go on', { hidden: true, inBackground: false }, { listen: false, awake: false }],
  ['seen, with monitoring', { monitoring: true }, { listen: true, awake: false }],
  ['hidden, with monitoring', { hidden: true, monitoring: true }, { listen: false, awake: false }],
  ['seen without locations', { locations: false }, { listen: false, awake: false }],
  ['hidden without locations', { locations: false, hidden: true }, { listen: false, awake: false }],
])('%s', (_, circumstances, expected) => {
  expect(due({ ...usual, ...circumstances })).toEqual(expected);
});
