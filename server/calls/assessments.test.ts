import assert from 'node:assert/strict';
import { after, beforeEach, it } from 'node:test';

import { ACCOUNTS } from '../accounts.ts';
import { portfolio } from '../portfolio/portfolio.ts';
import { Store } from '../store.ts';
import { assessments } from './assessments.ts';
import { locks } from './locks.ts';
import { asKept, testRequest } from './test-request.ts';

const LOCAL = 1_000_000;

type Row = Record<string, unknown>;
interface Download extends Record<'zb' | 'zbd' | 'zbq' | 'mn' | 'mnspez', Row[]> {
  readonly mangel: Record<'mangel' | 'mangel_spez', Row[]>;
}

let store = new Store(':memory:', portfolio(1));
beforeEach(() => {
  store.close();
  store = new Store(':memory:', portfolio(50));
});
after(() => store.close());

const request = (data = {}, params = {}, account = ACCOUNTS[0]!) =>
  testRequest(store, data, params, account);

const offered = () => assessments.loadZB(request()).map((row) => row['zb_bezeichnung']);
const idOf = (name: string) =>
  store.rows('vrk_zustandsbewertung').find((row) => row.zb_bezeichnung === name)!.zb_id;
const download = (...data1: number[]) =>
  assessments.downloadZB(request({ data1 })) as unknown as Download;
const takeAsColleague = (typ: string, id: number) =>
  locks.blockMstIds(request({ data1: [id] }, { typ }, ACCOUNTS[1]));
const elementsOf = ({ zb }: Download) => JSON.parse(String(zb[0]!['elemente'])) as string[];

const NEVER_SENT = ['objekt', 'stufen', 'maxpoints', 'noten', 'bewertungohnenull', 'elemente'];

/** As a device makes it, with ids of its own. */
function made({ zb, zbd, zbq }: Download) {
  const local = (row: Row, ...names: string[]) => ({
    ...row,
    ...Object.fromEntries(names.map((name) => [name, LOCAL + Number(row[name])])),
  });
  const own = Object.fromEntries(
    Object.entries(zb[0]!).filter(([name]) => !NEVER_SENT.includes(name)),
  );
  const zb_id = LOCAL + Number(own['zb_id']);
  return {
    zb: [{ ...own, zb_id, online_id: 0 }],
    zbd: zbd.map((row) => local(row, 'zb_id', 'zbd_id')),
    zbq: zbq.map((row) => local(asKept(row), 'zb_id', 'zbd_id')),
    zbspez: [{ id: 1, target_id: zb_id, spez_id: 33, value: 'Übergabe' }],
  };
}

it('offers one of each kind, and hands out what no colleague has', () => {
  assert.deepEqual(offered(), [
    'Anlagen Grundschule',
    'Gebäude Grundschule',
    'Grundstück Kita',
    'Räume Rathaus',
  ]);
  const [rooms, grounds] = [idOf('Räume Rathaus'), idOf('Grundstück Kita')];
  const found = download(rooms);
  assert.deepEqual(Object.keys(found), ['zb', 'zbd', 'zbq', 'mn', 'mnspez', 'mangel']);
  assert.deepEqual(
    elementsOf(found),
    found.zbd.map(({ raum_id }) => raum_id),
  );
  assert.deepEqual(Object.keys(download(grounds)), ['zb', 'zbd', 'zbq']);

  takeAsColleague('mgl', Number(found.mangel.mangel[0]!['online_id']));
  const { mangel, mangel_spez } = download(rooms).mangel;
  assert.deepEqual([mangel.length, mangel_spez.length], [1, 1]);
  takeAsColleague('zb', rooms);
  assert.ok(!offered().includes('Räume Rathaus'));
  assert.deepEqual(download(rooms), { zb: [] });
});

it('gives a new assessment a new id each time, and knows of it what was sent', () => {
  for (const name of ['Räume Rathaus', 'Anlagen Grundschule', 'Grundstück Kita']) {
    const original = download(idOf(name));
    const sent = made(original);
    const [first, second] = [sent, sent].map((data) => assessments.uploadZB(request(data)).ids[0]!);
    assert.equal(first!.altID, sent.zb[0]!.zb_id);
    assert.ok(Number(first!.neuID) < Number(second!.neuID) && Number(second!.neuID) < LOCAL);

    const { zb, zbd, zbq } = download(Number(first!.neuID));
    assert.deepEqual({ ...zb[0] }, { ...original.zb[0], zb_id: Number(first!.neuID) });
    assert.equal(zbq.length, sent.zbq.length);
    const headers = new Set(zbd.map(({ zbd_id }) => String(zbd_id)));
    assert.ok(zbq.every(({ zbd_id }) => headers.has(String(zbd_id))));
  }
  const values = store.rows('vrk_spezifikation_value_zb').slice(1);
  assert.deepEqual(new Set(values.map(({ value }) => value)), new Set(['Übergabe']));
  assert.ok(values.every(({ target_id }) => target_id < LOCAL));
});

it('keeps the id of one that it knows, without the elements that came no more', () => {
  const id = idOf('Räume Rathaus');
  const found = download(id);
  const sent = {
    zb: [{ ...found.zb[0], online_id: id, zb_bezeichnung: 'Geprüft' }],
    zbd: found.zbd.slice(0, 2),
    zbq: found.zbq.slice(0, 3),
  };
  assert.deepEqual(assessments.uploadZB(request(sent)).ids, [{ altID: id, neuID: String(id) }]);
  const after = download(id);
  assert.deepEqual([after.zb[0]!['zb_bezeichnung'], after.zbq.length], ['Geprüft', 3]);
  assert.deepEqual(after.zbd, found.zbd.slice(0, 2));
  assert.equal(elementsOf(after).length, 2);

  takeAsColleague('zb', id);
  assert.deepEqual(assessments.uploadZB(request({ ...sent, zbd: [] })).ids, []);
  const headers = store.rows('vrk_zustandsbewertung_detail');
  assert.equal(headers.filter((row) => row.zb_id === id).length, 2);
});
