/*
 * Checks the functions on node lists with small trees made by hand, without a database. Most cases
 * are rows of a table that write a tree as a short string: names in order, or one letter per
 * colour. `TREE` is shared by several tests and compared by identity in one, so the functions must
 * return new lists and leave it as it is. `filed`, `without` and `menuLines` are judged by the
 * names they leave and their order.
 */
import type { TrafficLight } from '../counts/traffic-light';
import {
  coloured,
  filed,
  findElements,
  holdingElements,
  menuLines,
  pathTo,
  without,
} from './nodes';
import {
  buildingNode,
  categoryNode,
  floorNode,
  installationNode,
  roomNode,
  type TreeNode,
} from './tree-node';

// The same number stands for a building, a floor and a room.
const A = buildingNode({ id: 1, bezeichnung: 'Altbau' });
const B = buildingNode({ id: 2, bezeichnung: 'Neubau' });
/**
 * Names carry the id, E for floors and R for rooms, so that expected strings show which node is
 * meant.
 */
const floor = (id: number, gebaeude: number) => floorNode({ id, gebaeude, bezeichnung: `E${id}` });
const room = (id: number, geschoss: number) =>
  roomNode({ id, geschoss, bezeichnung: `R${id}`, tech_id: 9 });
/**
 * Altbau has floor 1 with rooms 1 and 2, and floor 2 with room 3. Neubau stays empty on purpose:
 * it shows what happens to a building that holds nothing.
 */
const TREE = [A, B, floor(1, 1), floor(2, 1), room(1, 1), room(2, 1), room(3, 2)];
/**
 * Lies in room 3, by its `ref` and a level one below.
 */
const component: TreeNode = { ...room(7, 3), name: 'Pumpe', level: 4, itemtyp: 'teil_id' };

const names = (nodes: readonly TreeNode[]) => nodes.map(({ name }) => name).join(' ');

// `colours` has one letter per element in tree order, `expected` one per node, with spaces between
// the levels. With `grr` room 1 is done: floor 1 is mixed and turns yellow, floor 2 stays red,
// Altbau turns yellow, and the empty Neubau is red.
it.each<[string, TreeNode[], colours: string, expected: string]>([
  ['nothing is done', TREE, 'rrr', 'rr rr rrr'],
  ['a room is begun', TREE, 'yrr', 'yr yr yrr'],
  ['one is done, the other not', TREE, 'grr', 'yr yr grr'],
  ['all rooms of a floor are done', TREE, 'ggr', 'yr gr ggr'],
  ['all are begun', TREE, 'yyy', 'yr yy yyy'],
  ['all are done', TREE, 'ggg', 'gr gg ggg'],
  ['a component of a done room is not', [...TREE, component], 'gggr', 'yr gy gggr'],
  ['a building lies in none', [{ ...A, id: 0 }, B, floor(1, 2), room(1, 1)], 'g', 'rg g g'],
])('colours go up when %s', (_, tree, colours, expected) => {
  const lights: Record<string, TrafficLight> = { r: 'rc', y: 'yc', g: 'gc' };
  const elements = tree.filter(({ itemtyp }) => itemtyp);
  // Looks nodes up by identity, so `coloured` must pass on the very objects of the tree. For a
  // building or floor the index is -1, which gives undefined, and the colour comes from below.
  const own = (node: TreeNode) => lights[colours[elements.indexOf(node)]];
  const found = coloured(tree, own);
  expect(found.map(({ cls }) => cls[0]).join('')).toBe(expected.replaceAll(' ', ''));
  // what kept its colour is not drawn anew
  expect(found.map((node, i) => node === tree[i])).toEqual(found.map(({ cls }) => cls === 'rc'));
});

const boiler = (id: number, geb_id: number) =>
  installationNode({ id, name: `K${id}`, tech_id: 5, geb_id });
/**
 * Files one installation after the other, each into the tree the last one left. The category node
 * comes with id 0, so `filed` has to find it by building and `tech_id` or give it the next free
 * number.
 */
const plant = (...installations: [id: number, geb_id: number][]) =>
  installations.reduce(
    (nodes, [id, geb]) => filed(nodes, boiler(id, geb), categoryNode('Heizung', 5, geb), '-').nodes,
    [A, B],
  );

// The first character of `expected` is the `ref` the element must get, the rest the end of its
// path. For installations 8 in building 1 and 9 in building 2, the second category gets id 2,
// hence `2 Neubau Heizung K9`.
it.each<[string, TreeNode[], expected: string]>([
  ['a room on a floor that is there', filed(TREE, room(9, 2), floor(2, 1), '-').nodes, '2 E2 R9'],
  ['a room on a new floor', filed(TREE, room(9, 4), floor(4, 2), '-').nodes, '4 E4 R9'],
  ['a floor in no building', filed(TREE, room(9, 4), floor(4, 77), '-').nodes, '4 - E4 R9'],
  ['an installation of a new category', plant([9, 1]), '1 Altbau Heizung K9'],
  ['a second one', plant([8, 1], [9, 1]), '1 Altbau Heizung K9'],
  ['one in another building', plant([8, 1], [9, 2]), '2 Neubau Heizung K9'],
  ['one in no building', plant([8, 1], [9, 0]), '2 - Heizung K9'],
])('files %s', (_, nodes, expected) => {
  // The level is needed too, as ids repeat between levels.
  const element = nodes.find(({ id, level }) => id === 9 && level === 3)!;
  expect(`${element.ref} ${names(pathTo(nodes, element))}`).toContain(expected.slice(2));
  expect(String(element.ref)).toBe(expected[0]);
  // Two groups with the same id would share their contents, since nodes are found by level and id
  // alone.
  const groups = nodes.filter(({ level }) => level === 2).map(({ id }) => id);
  expect(new Set(groups).size).toBe(groups.length);
});

// The rooms are made anew here: `without` goes by level and id, not by identity. Room 1 leaves R2
// on its floor, so E1 stays; room 3 was alone, so E2 goes with it. Neubau stays though it is
// empty, as only the node directly above is looked at.
it('takes an element out, and its floor with the last one', () => {
  expect(names(without(TREE, room(1, 1)))).toBe('Altbau Neubau E1 E2 R2 R3');
  expect(names(without(TREE, room(3, 2)))).toBe('Altbau Neubau E1 R1 R2');
});

it('finds installations beside their components, and leaves out what holds none of them', () => {
  const node = { cls: 'rc', itemtyp: '' } as TreeNode;
  // Ids 1 and 5 each stand on two neighbouring levels. Fettlager matches the text `fett` but is no
  // element and holds none, so neither the search nor `holdingElements` may keep it.
  const tree: TreeNode[] = [
    { ...node, id: 1, ref: 0, level: 1, name: 'Kita' },
    { ...node, id: 2, ref: 0, level: 1, name: 'Fettlager' },
    { ...node, id: 1, ref: 1, level: 2, name: 'Abwasser' },
    { ...node, id: 5, ref: 1, level: 3, name: 'Fettabscheider', itemtyp: 'anlage_id' },
    { ...node, id: 5, ref: 5, level: 4, name: 'Pumpe', itemtyp: 'teil_id' },
  ];
  const found = (text: string) =>
    names(menuLines(tree, { text, pending: false, isOpen: () => true, search: findElements }));
  // The space at the end is trimmed away. Pumpe is missing although its installation is found: a
  // hit brings along what it lies in, not what lies in it.
  expect(found('fett ')).toBe('Kita Abwasser Fettabscheider');
  expect(found('pumpe')).toBe('Kita Abwasser Fettabscheider Pumpe');
  expect(names(holdingElements(tree))).toBe('Kita Abwasser Fettabscheider Pumpe');
});

// Kessel is green itself and stays only because Brenner below it is red; Pumpe is green and holds
// nothing, so it goes.
it('lists what is pending below an installation that is done', () => {
  const node = { ref: 1, cls: 'gc', itemtyp: 'anlage_id' } as TreeNode;
  const tree: TreeNode[] = [
    { ...node, id: 1, level: 1, name: 'Kessel' },
    { ...node, id: 1, level: 2, name: 'Brenner', cls: 'rc' },
    { ...node, id: 2, level: 2, name: 'Pumpe' },
  ];
  expect(names(menuLines(tree, { text: '', pending: true, isOpen: () => true }))).toBe(
    'Kessel Brenner',
  );
});

/**
 * Only R2 is done; the floors and buildings keep their red, as nothing is rolled up here.
 */
const done = TREE.map((node) => (node.name === 'R2' ? { ...node, cls: 'gc' as const } : node));
it.each<[string, { text?: string; pending?: boolean; open?: number }, expected: string]>([
  ['the open building', {}, 'Altbau E1 R1 R2 E2 R3 Neubau'],
  ['the other one', { open: 2 }, 'Altbau Neubau'],
  ['what is pending', { pending: true }, 'Altbau E1 R1 E2 R3 Neubau'],
  ['rooms by their name', { text: 'r3' }, 'Altbau E2 R3'],
  ['not the name of a floor', { text: 'E1' }, ''],
  ['no done room', { text: 'r2', pending: true }, ''],
])('the menu lists %s', (_, { text = '', pending = false, open = 1 }, expected) => {
  // Floors count as open throughout, so `open` chooses just the building. With 2, Altbau is listed
  // without its contents, and Neubau has none to show.
  const isOpen = ({ level, id }: TreeNode) => level > 1 || id === open;
  expect(names(menuLines(done, { text, pending, isOpen }))).toBe(expected);
});
