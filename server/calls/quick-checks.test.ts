import assert from 'node:assert/strict';
import { after, beforeEach, it } from 'node:test';

import { ACCOUNTS } from '../accounts.ts';
import { portfolio } from '../portfolio/portfolio.ts';
import { Store } from '../store.ts';
import { locks } from './locks.ts';
import { quickChecks } from './quick-checks.ts';
import { testRequest } from './test-request.ts';

const LOCAL = 1_000_000;

type Row = Record<string, unknown>;
type Rows = Row[];

let store = new Store(':memory:', portfolio(1));
beforeEach(() => {
  store.close();
  store = new Store(':memory:', portfolio(50));
});
after(() => store.close());

const request = (data = {}, params = {}, account = ACCOUNTS[0]!) =>
  testRequest(store, data, params, account);

const offered = () => quickChecks.loadQC(request()).qcs.map(({ bezeichnung }) => bezeichnung);
const idOf = (name: string) =>
  store.rows('vrk_raumbuch_quickcheck').find(({ bezeichnung }) => bezeichnung === name)!.id;
const download = (...data1: number[]) =>
  quickChecks.downloadQC(request({ data1 })) as Record<'qc' | 'detail' | 'fragen' | 'mn', Rows>;
const takeAsColleague = (id: number) =>
  locks.blockMstIds(request({ data1: [id] }, { typ: 'qc' }, ACCOUNTS[1]));

/** As a device sends a check that it has taken over, or one of its own with the ids from `LOCAL`. */
function upload(id: number, { asNew = false, elements = 9, answers = 99 } = {}) {
  const { qc, detail, fragen } = download(id);
  const move = (value: unknown) => (asNew ? LOCAL : 0) + Number(value);
  const parts = (rows: Rows) =>
    rows.map((row): Row => ({
      ...row,
      id: move(row['id']),
      quickcheck_id: move(row['quickcheck_id']),
    }));
  const own: Row = { ...qc[0], id: move(id) };
  return {
    check: [own],
    checkd: parts(detail).slice(0, elements),
    checkq: parts(fragen)
      .slice(0, answers)
      .map((row) => ({ ...row, quickcheckd_id: move(row['quickcheckd_id']) })),
  };
}

it('offers what no colleague has and no activity brings, and hands it out whole', () => {
  assert.deepEqual(offered().sort(), [
    'Fehlerzählung Kita',
    'Hygiene Grundschule',
    'Reinigung Rathaus',
    'Technik Grundschule',
  ]);
  const [hygiene, town] = [idOf('Hygiene Grundschule'), idOf('Reinigung Rathaus')];
  assert.deepEqual(Object.keys(download(hygiene)), ['qc', 'detail', 'fragen', 'mn', 'mnspez']);
  assert.deepEqual(Object.keys(download(town)), ['qc', 'detail', 'fragen']);
  takeAsColleague(hygiene);
  assert.ok(!offered().includes('Hygiene Grundschule'));
  assert.deepEqual(
    download(hygiene, town).qc.map(({ id }) => id),
    [town],
  );
});

it('gives a new check a new id each time, with all that makes it complete', () => {
  const original = download(idOf('Hygiene Grundschule'));
  const sent = upload(idOf('Hygiene Grundschule'), { asNew: true });
  const [first, second] = [sent, sent].map((data) => quickChecks.uploadQC(request(data)).ids[0]!);
  assert.equal(first!.altID, String(sent.check[0]!['id']));
  assert.ok(first!.neuID < second!.neuID && second!.neuID < LOCAL);

  const { qc, detail, fragen } = download(first!.neuID);
  const its = { id: first!.neuID, online_id: first!.neuID };
  assert.deepEqual({ ...qc[0] }, { ...original.qc[0], ...its });
  assert.deepEqual([detail.length, fragen.length], [original.detail.length, sent.checkq.length]);
  const headers = new Set(detail.map(({ id }) => id));
  assert.ok(fragen.every(({ quickcheckd_id }) => headers.has(quickcheckd_id)));
});

it('keeps the id of a check that it knows, and what the device has removed is gone', () => {
  const id = idOf('Hygiene Grundschule');
  const sent = upload(id, { elements: 2, answers: 3 });
  sent.check[0]!['bezeichnung'] = 'Geprüft';
  assert.deepEqual(quickChecks.uploadQC(request(sent)).ids, [{ altID: String(id), neuID: id }]);
  const { qc, detail, fragen } = download(id);
  assert.deepEqual([qc[0]!['bezeichnung'], detail.length, fragen.length], ['Geprüft', 2, 3]);
  assert.deepEqual(
    detail.map((row) => row['id']),
    sent.checkd.map((row) => row['id']),
  );

  takeAsColleague(id);
  assert.deepEqual(quickChecks.uploadQC(request({ ...sent, checkd: [] })).ids, []);
  const headers = store.rows('vrk_raumbuch_quickcheck_detail');
  assert.equal(headers.filter((row) => row.quickcheck_id === id).length, 2);
});

it('has a check and an assessment of 500 rooms with 40 questions each in a large account', () => {
  const large = new Store(':memory:', portfolio(5000));
  const count = (rows: readonly { quickcheck_id: number }[], id: number) =>
    rows.filter((row) => row.quickcheck_id === id).length;
  const { id } = large
    .rows('vrk_raumbuch_quickcheck')
    .find(({ bezeichnung }) => bezeichnung === 'Begehung Klinikum')!;
  assert.equal(count(large.rows('vrk_raumbuch_quickcheck_detail'), id), 500);
  assert.equal(count(large.rows('vrk_raumbuch_questions'), id), 480 * 40 + 20);
  const assessed = large.rows('vrk_zustandsbewertung_questions');
  const last = assessed.at(-1)!.zb_id;
  assert.equal(assessed.filter(({ zb_id }) => zb_id === last).length, 480 * 40 + 20);
  large.close();
});
