import { newFrage } from '../answers/question';
import { menuLines } from '../tree/nodes';
import {
  categoryList,
  type CategoryNode,
  categoryProgress,
  counted,
  firstIn,
  stillThere,
} from './category-list';

/** Service (1) with two categories of two each, plant (2), and something empty (3). */
const ROWS = [
  { id: 1, ref: 0, level: 1, name: 'Dienste' },
  { id: 2, ref: 0, level: 1, name: 'Technik' },
  { id: 3, ref: 0, level: 1, name: 'Leer' },
  { id: 10, ref: 1, level: 2, name: 'Reinigung' },
  { id: 11, ref: 1, level: 2, name: 'Hausmeister' },
  { id: 20, ref: 2, level: 2, name: 'Heizung' },
  // the one above can come after it
  { id: 100, ref: 10, level: 3, name: 'Personal' },
  { id: 101, ref: 10, level: 3, name: 'Nachweise' },
  { id: 110, ref: 11, level: 3, name: 'Winter' },
  { id: 200, ref: 20, level: 3, name: 'Kessel' },
].reverse();
const build = (fragen: number | string | null = '2', without: readonly number[] = []) =>
  categoryList({
    rows: ROWS.filter(({ id }) => !without.includes(id)).reverse(),
    entries: ROWS.map(({ id, level }) => ({ id: `${id}`, level, fragen })),
    names: new Map([[100, 'Tag']]),
    duplicates: [
      { id: 7, ref: 100, name: 'Nacht' },
      { id: 8, ref: 100, name: '' },
    ],
    roots: [2, 0],
  });
const names = (nodes: readonly CategoryNode[]) =>
  nodes.map(({ name, dname }) => name + dname).join(' ');

it('lists duplicates after their category, and nothing of what is rated elsewhere', () => {
  expect(names(build())).toBe(
    'Dienste Leer Reinigung Hausmeister Personal[Tag] Personal[Nacht] Personal[] Nachweise Winter',
  );
  const [, , , , origin, duplicate] = build();
  expect([origin.ndup, origin.total, duplicate.ndup, duplicate.total]).toEqual([2, 2, 0, 2]);
});

/** Answers in `ref`: "a" answered, "-" not, "h" hidden, "n" not relevant. */
const answers = (ref: number, states: string, komp = -1) =>
  [...states].map((state, id) =>
    newFrage({
      id,
      name: '',
      ref,
      komp,
      punkte: state === 'a' ? 0 : -1,
      disabled: state === 'h',
      nichtrelevant: state === 'n' ? 1 : 0,
    }),
  );

it.each<
  [string, fragen: string | number | null, string[], colours: string, cta: number, total: number]
>([
  ['nothing is answered', '2', ['--'], 'rrrrrrrrr', 0, 10],
  ['a category is done', 2, ['aa'], 'yryrgrrrr', 2, 10],
  ['a duplicate is done', 2, ['--', 'aa'], 'yryrrgrrr', 2, 10],
  ['what is open is switched off', 2, ['ah'], 'yryrgrrrr', 1, 9],
  ['what is open is not relevant', 2, ['na'], 'yryrgrrrr', 1, 9],
  ['all is switched off', 2, ['hh'], 'rrrrrrrrr', 0, 8],
  ['nothing in a category is relevant', 2, ['nn'], 'yryrgrrrr', 0, 8],
  ['what is left of it is not relevant', 2, ['hn'], 'yryrgrrrr', 0, 8],
  ['the check wants more questions than there are', 3, ['aa'], 'yryryrrrr', 2, 15],
  ['their number is no number', 'zwei', ['aa'], 'yryryrrrr', 2, 0],
])('when %s', (_, fragen, [origin, duplicate = ''], colours, cta, total) => {
  const nodes = build(fragen);
  const now = counted(nodes, [...answers(100, origin), ...answers(100, duplicate, 7)], false);
  expect(now.map(({ cls }) => cls[0]).join('')).toBe(colours);
  expect(categoryProgress(now)).toEqual({ cta, total });
});

it('leads to an answer without its photo, though its category is done', () => {
  const fragen = answers(100, 'aa', 7);
  fragen[1].fail = 1;
  const now = counted(build(), fragen, false);
  const pending = menuLines(now, { text: '', pending: true, isOpen: () => true });
  const lacking = (nodes: readonly CategoryNode[]) => names(nodes.filter(({ lacks }) => lacks));
  expect(lacking(pending)).toBe('Dienste Reinigung Personal[Nacht]');
  fragen[1].fail = 0;
  expect(lacking(counted(now, fragen, false))).toBe('');
});

it('counts yes and no', () => {
  const [frage, other] = answers(110, 'a-');
  other.jein = 'nein';
  expect(categoryProgress(counted(build(), [frage, other], true)).cta).toBe(1);
});

it.each<[string, at: number, komp: number, gone: number[], expected: string]>([
  ['the same category', 101, -1, [100], 'Nachweise'],
  ['the same duplicate', 100, 7, [110], 'Personal[Nacht]'],
  ['the first beside it', 101, -1, [101], 'Personal[Tag]'],
  ['the first of the categories before', 110, -1, [110, 11], 'Personal[Tag]'],
  ['the first of those after it', 100, -1, [100, 101, 10], 'Winter'],
  ['what is left', 110, -1, [10, 100, 101, 11, 110], 'Dienste'],
])('goes on with %s', (_, at, komp, gone, expected) => {
  const before = build();
  const after = build(2, gone);
  const node = before.find((each) => each.id === at && each.komp === komp)!;
  expect(names([firstIn(after, stillThere(before, after, node)!)])).toBe(expected);
});

it('the menu finds categories by their name, with their duplicates', () => {
  const found = menuLines(build(), { text: 'personal', pending: false, isOpen: () => true });
  expect(names(found)).toBe('Dienste Reinigung Personal[Tag] Personal[Nacht] Personal[]');
});
