import {
  changeHolder,
  changeQuelle,
  changeUser,
  hasHolder,
  type KeyMove,
  lacking,
  newIssue,
  newReturn,
  newStates,
  stillFrom,
} from './key-move';
import { AUSGABE, type Key, keyIn, kindOfCode, RUECKGABE, sourceIn } from './keys';

const sources = (...ids: string[]) =>
  ids.map((id) => sourceIn({ id, name: id, uid: id.includes('_1_') ? '' : 'x_3', uidname: 'Ida' }));
const start = { user: 7, datetime: '2026-03-01T10:00:00.000Z' };
const issue = (info: object) =>
  newIssue(keyIn({ id: '17', bezeichnung: 'Tor', info }, 'schluessel'), {
    ...start,
    istausgabe: AUSGABE,
  });
const giveBack = (kind: Key['kind'], ...ids: string[]) =>
  newReturn(kind, sources(...ids), { ...start, istausgabe: RUECKGABE });

it.each([
  ['9_1_3', { holder: '', anzahl: 1, states: [3, 4, 5, 7] }],
  ['9_2_2', { holder: 'x_3', anzahl: 1, states: [1, 3, 4, 5, 7] }],
  ['9_2_0', { holder: 'x_3', anzahl: 0, states: [1, 3, 4, 5, 7] }],
  ['9_7_1', { holder: 'x_3', anzahl: 1, states: [1] }],
])('the source %s says who brings how many back, and in what state', (id, expected) => {
  const move = giveBack('bund', id);
  const { holder, anzahl, quelle } = move;
  expect({ holder: holder.id, anzahl, states: newStates(quelle!) }).toEqual(expected);
  expect(hasHolder(move)).toBe(!!expected.holder);
});

it.each<[string, KeyMove, lacks: string]>([
  ['nothing is deposited', issue({ max: '0', aus_userto: 'i_8' }), 'count'],
  ['nobody is to get it', issue({ max: '3' }), 'usergiveoutto'],
  ['all is there, unsigned', issue({ max: '3', aus_userto: 'i_8' }), ''],
  ['only the deposit has keys', giveBack('schluessel', '1_1_2'), 'returnfrom'],
  ['the new state is open', giveBack('schluessel', '1_1_2', '2_2_1'), 'newstatus'],
  [
    'nobody brings it',
    changeHolder(giveBack('bund', '2_2_1'), { id: '', name: '' }),
    'userreturnfrom,newstatus',
  ],
])('can be saved unless something lacks: %s', (_, move, lacks) => {
  expect(lacking(move).join().replaceAll('SCHLUESSEL.', '')).toBe(lacks);
});

it('a signature goes with its person, also when the source has none', () => {
  const [deposit, issued] = sources('1_1_2', '2_2_1');
  const signed = {
    ...giveBack('bund', '2_2_1'),
    status: 3,
    signatureImage1: 'user',
    signatureImage2: 'holder',
  };
  const left = ({ signatureImage1, signatureImage2 }: KeyMove) => [
    signatureImage1,
    signatureImage2,
  ];
  expect(left(changeUser(signed, 7))).toEqual(['user', 'holder']);
  expect(left(changeUser(signed, 8))).toEqual(['', 'holder']);
  expect(left(changeHolder(signed, { id: 'i_3', name: 'Ida' }))).toEqual(['user', '']);
  expect(changeQuelle(signed, issued)).toMatchObject({ signatureImage2: 'holder', status: 0 });
  expect(left(changeQuelle(signed, deposit))).toEqual(['user', '']);
});

it('whoever has the key brings it, with his signature, until another one was chosen', () => {
  const of = (uid: string, id: string) => sourceIn({ id, name: id, uid, uidname: uid });
  const [ida, sean, idaStill] = [of('x_2', '1_2_2'), of('x_3', '2_2_1'), of('x_2', '1_2_1')];
  const left = ({ holder, signatureImage2 }: KeyMove) => [holder.id, signatureImage2];
  const move = newReturn('bund', [ida, sean], { ...start, istausgabe: RUECKGABE });
  const signed = { ...move, signatureImage2: 'signed' };
  expect(left(changeQuelle(signed, sean))).toEqual(['x_3', '']);

  // somebody has brought one back meanwhile
  const refused = stillFrom(signed, [sean, idaStill]);
  expect(left(changeQuelle(refused, idaStill))).toEqual(['x_2', 'signed']);
  expect(left(changeQuelle(refused, sean))).toEqual(['x_3', '']);

  const other = { ...changeHolder(move, { id: 'i_8', name: 'Paul' }), signatureImage2: 'signed' };
  expect(left(changeQuelle(other, sean))).toEqual(['i_8', 'signed']);
  expect(left(changeQuelle(stillFrom(other, [sean]), sean))).toEqual(['i_8', 'signed']);
});

it.each([
  ['S11201', 'schluessel'],
  ['B11212', 'bund'],
  ['s11201', undefined],
])('the code %s is on: %s', (code, kind) => expect(kindOfCode(code)).toBe(kind));
