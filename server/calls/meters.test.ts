import assert from 'node:assert/strict';
import { beforeEach, it } from 'node:test';

import { portfolio } from '../portfolio/portfolio.ts';
import { Store } from '../store.ts';
import { meters } from './meters.ts';
import { testRequest } from './test-request.ts';

const LOCAL = 1_000_000;

let store: Store;
beforeEach(() => (store = new Store(':memory:', portfolio(1))));

const request = (data = {}, params = {}) => testRequest(store, data, params);
const named = (name: string) =>
  store.rows('vrk_energie').find(({ e_bezeichnung }) => e_bezeichnung === name)!;
const readings = (id: number) =>
  JSON.parse(store.rows('vrk_energie').find((row) => row.id === id)!.verbrauch!) as object[];

it('finds meters by where they are, and one by its code with its readings as a text', () => {
  const where = { objekt_id: '1', gebaeude_id: '0', bezeichnung: 'ELEKTRO', e_datensammler: '' };
  const { eq } = meters.loadEnergie(request({}, where)) as { eq: Record<string, string>[] };
  assert.match(
    eq[0]!['bezeichnung2']!,
    /^Grundschule [^>]*->[^>]+->U.03 Elektroraum->Stromzähler$/,
  );

  const one = meters.loadEnergie(request({}, { barcode: eq[0]!['barcode'] })) as {
    eq: Record<string, unknown>;
  };
  assert.equal(one.eq['id'], eq[0]!['id']);
  assert.equal(typeof one.eq['verbrauch'], 'string');
  assert.deepEqual(meters.loadEnergie(request({}, { barcode: '4711' })), { eq: false });
});

it('hands out what no colleague has, and the whole stock to everybody', () => {
  const data1 = [named('Zisterne, bei Kollegen').id, named('Ladesäule ohne Faktor').id];
  const { dataeq } = meters.downloadEnergie(request({ data1 }));
  assert.deepEqual(
    dataeq.map((row) => row['e_bezeichnung']),
    ['Ladesäule ohne Faktor'],
  );
  const all = meters.downloadEnergieAll(request({ data1: [] }));
  assert.equal(all.dataeq.length, store.rows('vrk_energie').length);
});

it('numbers new readings, and has no others of a meter than those that came with it', () => {
  const row = named('Hauptwasserzähler');
  const verbrauch = { id: 7, ev_datum: '2026-01-05', ev_zaehlerstand: 9999, online_id: 7, dif: 1 };
  const { id } = meters.uploadVerbrauchEnergie(request({ e_id: row.id, verbrauch }));
  const sent = JSON.parse(row.verbrauch!) as object[];
  const own = { ...verbrauch, ev_datum: '2026-02-05T08:00:00.000Z', online_id: 0 };
  const changed = {
    ...row,
    id: LOCAL,
    online_id: row.id,
    verbrauch: JSON.stringify([...sent, own]),
  };
  const created = { ...changed, id: LOCAL + 1, online_id: 0, verbrauch: JSON.stringify([own]) };
  const { ids } = meters.uploadEnergie(request({ eqs: [changed, created] }));

  assert.deepEqual(ids[0], { altID: LOCAL, neuID: String(row.id) });
  const stored = [...readings(row.id), ...readings(Number(ids[1]!.neuID))] as { id: string }[];
  assert.equal(stored.length, sent.length + 2);
  assert.deepEqual(
    stored.slice(-2).map((reading) => Number(reading.id) - Number(id)),
    [1, 2],
  );
});
