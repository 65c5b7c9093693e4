import { configuredList } from './configured-list';

it('takes the number of an id with a name behind it, and offers nothing without one', () => {
  const ids = [5, '6', '7_abc', '-1', 'abc_8', ''];
  const entries = configuredList(JSON.stringify(ids.map((id) => ({ id, name: 'x' }))));
  expect(entries.map(({ id }) => id)).toEqual([5, 6, 7, -1, 0]);
});
