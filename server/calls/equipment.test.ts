import assert from 'node:assert/strict';
import { after, beforeEach, it } from 'node:test';

import { ACCOUNTS } from '../accounts.ts';
import { portfolio } from '../portfolio/portfolio.ts';
import { Store } from '../store.ts';
import { activities } from './activities.ts';
import { equipment } from './equipment.ts';
import { equipmentActivities } from './equipment-activities.ts';
import { inventories } from './inventories.ts';
import { locks } from './locks.ts';
import { testRequest } from './test-request.ts';

const LOCAL = 1_000_000;

type Row = Record<string, unknown>;

let store = new Store(':memory:', portfolio(1));
beforeEach(() => {
  store.close();
  store = new Store(':memory:', portfolio(1));
});
after(() => store.close());

const request = (data = {}, params = {}, account = ACCOUNTS[0]!) =>
  testRequest(store, data, params, account);
const named = (name: string) =>
  store.rows('vrk_equipment').find(({ bezeichnung }) => bezeichnung === name)!;
const search = (params: Row) =>
  (
    equipment.loadEq(request({}, { objekt_id: -1, gebaeude_id: 0, text: '', ...params }))
      .eq as Row[]
  ).map((row) => String(row['bezeichnung2']).split('->').at(-1));
const byCode = (barcode: string | null) =>
  equipment.loadEq(request({}, { barcode: barcode ?? '' })).eq as Row;
const takeAsColleague = (typ: string, id: number) =>
  locks.blockMstIds(request({ data1: [id] }, { typ }, ACCOUNTS[1]));

it('finds equipment by place and text while it is free, by code and tag whoever has it', () => {
  assert.deepEqual(search({ objekt_id: 0 }), ['Leihlaptop ohne Objekt', "Messkoffer 'Lüftung'"]);
  assert.deepEqual(search({ text: 'altbau->0.05 BÜRO' }), ['Aktenvernichter', 'Drucker']);
  assert.ok(!search({ objekt_id: 2 }).includes('Laubbläser, bei Kollegen'));

  const taken = named('Laubbläser, bei Kollegen');
  assert.equal(byCode(taken.barcode)['id'], String(taken.id));
  assert.deepEqual([byCode('4711'), byCode('')], [[], []]);

  const tags = (...ids: (string | null)[]) =>
    equipment.loadRFIDEq(request({}, { ids: ids.join() })).eq?.map((row) => row['bezeichnung']);
  const shared = named('Ladestation mit gleichem Tag');
  assert.deepEqual(tags(taken.rfid, 'E2', shared.rfid), [
    'Tablet-Koffer mit gleichem Tag',
    'Ladestation mit gleichem Tag',
    'Laubbläser, bei Kollegen',
  ]);
  assert.equal(tags(named('Stoppuhr, Tag in Kleinbuchstaben').rfid!.toUpperCase()), undefined);

  const data1 = [taken.id, named('Drucker').id];
  assert.equal(equipment.downloadEq(request({ data1 })).dataeq.length, 1);
  const { dataeq } = equipment.downloadEqAll(request({ data1: [] }));
  assert.equal(dataeq.length, store.rows('vrk_equipment').length);
});

it('gives new equipment a new id each time, and keeps what a colleague has', () => {
  const [known, taken] = [named('Drucker'), named('Laubbläser, bei Kollegen')];
  const sent = { ...known, bezeichnung: "Drucker 'neu'", bildernamen: 'a.jpg', geschoss: 0 };
  const eqs = [
    { ...sent, online_id: known.id },
    { ...sent, id: LOCAL, online_id: 0 },
    { ...taken, online_id: taken.id, bezeichnung: 'verloren' },
  ];
  const spez = [{ id: 1, target_id: LOCAL, spez_id: 29, online_id: 0, value: 'W-1' }];
  const upload = () => equipment.uploadEq(request({ eqs, spez })).ids;
  const [first, second] = [upload(), upload()];
  assert.deepEqual(
    first.map(({ altID }) => Number(altID)),
    [known.id, LOCAL],
  );
  assert.equal(first[0]!.neuID, String(known.id));
  assert.ok(Number(second[1]!.neuID) > Number(first[1]!.neuID));

  const row = (id: unknown) => store.rows('vrk_equipment').find((each) => each.id === Number(id))!;
  assert.deepEqual(row(taken.id), taken);
  const { bezeichnung, geschoss, erstellt_von, bildernamen } = row(known.id);
  assert.deepEqual(
    [bezeichnung, geschoss, erstellt_von, bildernamen],
    ["Drucker 'neu'", known.geschoss, 6, ''],
  );
  const created = equipment.downloadEq(request({ data1: [Number(first[1]!.neuID)] }));
  assert.deepEqual(
    { ...created.spezeq?.[0] },
    {
      target_id: Number(first[1]!.neuID),
      spez_id: '29',
      value: 'W-1',
    },
  );
});

it('tells what there is to do with equipment, tours too, and hands it out', () => {
  const todo = (name: string) =>
    equipmentActivities.checkEqAkt(request({}, { bc: named(name).barcode }));
  assert.deepEqual(todo('Drucker'), { akt: [], aktrma: [], aktrmad: [] });
  const { akt, aktrma, aktrmad } = todo('Anlegeleiter 4 m');
  assert.deepEqual(
    akt.map(({ typ }) => typ),
    ['tk', 'eq'],
  );
  const ids = { data1: [akt[0]!.id], data2: [aktrma[0]!.id], data3: aktrmad.map(({ id }) => id) };
  const found = activities.downloadAKT(request(ids));
  assert.deepEqual([found.akt.length, found.aktrm?.length], [3, 1]);
});

it('hands out inventories that nobody has, and takes their results back', () => {
  const offered = () =>
    inventories
      .loadInventur(request({}, { objekt_id: 1, text: '' }))
      .inventuren.map((row) => row['bezeichnung']);
  const download = (id: unknown) => inventories.downloadInventur(request({ data1: [id] }));
  assert.deepEqual(offered(), ['Inventur Grundschule', 'Inventur Turnhalle']);

  const gym = store.rows('vrk_equipment_inventur').find(({ nok, ok }) => nok === 3 && ok === 2)!;
  const { datainventur, datainventurdetail: results } = download(gym.id);
  assert.deepEqual([datainventur[0]!['ok'], results.length], ['2', 5]);
  const result = { ...results[0], vorhanden: 1, bemerkung: "steht im 'Flur'", equipment_id: LOCAL };
  const sent = {
    inventuren: [
      { ...gym, online_id: gym.id, ok: 1, nok: 21 },
      { ...gym, id: 5, online_id: 5 },
    ],
    inventurend: [result, { ...result, inventur_id: 5 }],
  };
  const pairs = [{ altID: String(gym.id), neuID: gym.id }];
  assert.deepEqual(inventories.uploadInventur(request(sent)).ids, pairs);
  const after = download(gym.id);
  assert.deepEqual([after.datainventur[0]!['nok'], after.datainventurdetail.length], ['21', 1]);
  assert.equal(after.datainventurdetail[0]!['equipment_id'], String(LOCAL));

  takeAsColleague('inventur', gym.id);
  assert.deepEqual(offered(), ['Inventur Grundschule']);
  assert.deepEqual(download(gym.id), { datainventur: [], datainventurdetail: [] });
  const empty = { ...sent, inventurend: [] };
  assert.deepEqual(inventories.uploadInventur(request(empty)).ids, []);
  const left = store
    .rows('vrk_equipment_inventur_detail')
    .filter((row) => row.inventur_id === gym.id);
  assert.equal(left.length, 1);
});

it('has an inventory of 5,000 items with tags in a large account', () => {
  const large = new Store(':memory:', portfolio(5000));
  const { id } = large.rows('vrk_equipment_inventur').at(-1)!;
  const found = large.first<{ count: number }>(
    `SELECT count(DISTINCT rfid) AS count FROM vrk_equipment WHERE id IN
      (SELECT equipment_id FROM vrk_equipment_inventur_detail WHERE inventur_id = ?)`,
    id,
  );
  assert.equal(found!.count, 5000);
  large.close();
});
