import { coloured, menuLines } from '../../../services/evaluation/tree/nodes';
import { elementKey } from './elements';
import { findElements, type TaskNode, treeOf } from './tree';

const listed = (tree: TaskNode[], text = '', done: string[] = [], pending = false) => {
  const colourOf = ({ element }: TaskNode) =>
    element && (done.includes(elementKey(element)) ? 'gc' : 'rc');
  const nodes = coloured(tree, colourOf);
  return menuLines(nodes, { text, pending, isOpen: () => true, search: findElements });
};

const TREE = treeOf(
  [
    {
      kurzname: 'Schule',
      geb: [
        {
          name: 'Haus A',
          anlagen: [
            {
              id: 1,
              name: 'Kessel',
              bauteile: [
                { id: 2, name: 'Pumpe' },
                { id: 3, name: 'Filter' },
              ],
            },
            { id: 2, name: 'Lift' },
          ],
          bauteile: [{ id: 9, name: 'Hahn' }],
        },
        { name: 'Haus B', geschosse: [{ name: 'EG', raume: [{ id: 1, name: 'Pumpenraum' }] }] },
      ],
    },
  ],
  'anlage',
);

it.each<[string, string, string[], boolean, string[]]>([
  [
    'everything',
    '',
    [],
    false,
    ['Schule', 'Haus A', 'Kessel', 'Pumpe', 'Filter', 'Lift', 'Hahn', 'Haus B', 'EG', 'Pumpenraum'],
  ],
  [
    'what the text names, and where it is',
    'PUMPE',
    [],
    false,
    ['Schule', 'Haus A', 'Kessel', 'Pumpe', 'Haus B', 'EG', 'Pumpenraum'],
  ],
  // the component 2 is done, the installation 2 isn't
  [
    'what is pending',
    '',
    ['teil 2', 'anlage 1', 'raum 1'],
    true,
    ['Schule', 'Haus A', 'Kessel', 'Filter', 'Lift', 'Hahn'],
  ],
  [
    'nothing of what is done',
    '',
    ['teil 2', 'teil 3', 'anlage 1', 'raum 1', 'teil 9'],
    true,
    ['Schule', 'Haus A', 'Lift'],
  ],
])('shows %s', (_, text, done, pending, names) => {
  expect(listed(TREE, text, done, pending).map(({ name }) => name)).toEqual(names);
});

it('puts equipment below the object or folder that it belongs to', () => {
  const entry = (id: number, level: number, ref = 0) => ({
    id,
    level,
    ref,
    name: `${level} ${id}`,
  });
  const entries = [entry(5, 1), entry(7, 2, '-1' as never), entry(5, 2, 5), entry(-1, 1)];
  const lines = listed(treeOf(entries, 'equipment'));
  expect(lines.map(({ name, typ }) => [name, typ])).toEqual([
    ['1 5', 'objekt'],
    ['2 5', 'equipment'],
    ['1 -1', 'ordner'],
    ['2 7', 'equipment'],
  ]);
});
