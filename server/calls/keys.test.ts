import assert from 'node:assert/strict';
import { after, beforeEach, it } from 'node:test';

import { portfolio } from '../portfolio/portfolio.ts';
import { Store } from '../store.ts';
import { RawReply } from './call.ts';
import { keyMoves } from './key-moves.ts';
import { type KeyKind, type elementsOf, keys } from './keys.ts';
import { testRequest } from './test-request.ts';

let store = new Store(':memory:', portfolio(1));
beforeEach(() => {
  store.close();
  store = new Store(':memory:', portfolio(1));
});
after(() => store.close());

const TO_ISSUE = '1';
const TO_RETURN = '2,3,4,7';

const request = (data = {}, params = {}) => testRequest(store, data, params);
const search = (bund_status: string, kind: KeyKind = 'schluessel', more = {}) => {
  const filters = { objekt: 1, schliessung: 0, bezeichnung: '', bund_status, ...more };
  return keys.getSchluessel(request({}, filters))[kind] as ReturnType<typeof elementsOf>;
};
const listed = (...values: Parameters<typeof search>) =>
  search(...values).map(({ bezeichnung, info }) => `${bezeichnung}: ${info.status}, ${info.max}`);
const idOf = (name: string) =>
  store.first<{ id: number }>('SELECT id FROM server_keys WHERE bezeichnung = ?', name)!.id;
const sources = (id: number) =>
  keys.getRueckgabeQuelleZumSchluessel(request({}, { id, update: id })).map((each) => each.id);

const issue = (id: number, more = {}, isBundle = false) => {
  const [schluesseln, bund] = isBundle ? [0, id] : [id, 0];
  const form_data = {
    ...{ schluesseln, bund, ausgabe_id: id, ausgabe_anzahl: 1 },
    ...{ ausgabe_terminausgabe: '2026-03-01 10:00:00', ausgabe_terminrueckgabe: '' },
    ...{ ausgabe_von: 1, ausgabe_an: 'x_1', ausgabe_anmerkung: '', us1: '', us2: '', ...more },
  };
  const form_data2 = { schluesseln_val: schluesseln, bund_val: bund };
  return answer(keyMoves.saveAusgabe(request({ form_data, form_data2 })));
};

const takeBack = (id: number, rueckgabe_quelle: string, more = {}) => {
  const form_data = {
    ...{ schluesseln: id, bund: 0, rueckgabe_id: id, rueckgabe_anzahl: 1, rueckgabe_quelle },
    ...{ rueckgabe_terminrueckgabe: '2026-03-02 10:00:00', rueckgabe_neuerstatus: 1 },
    ...{
      rueckgabe_von: 'x_1',
      rueckgabe_an: 1,
      rueckgabe_anmerkung: '',
      us1: '',
      us2: '',
      ...more,
    },
  };
  const form_data2 = { rueckgabe_schluesseln_val: id, rueckgabe_bund_val: 0 };
  return answer(keyMoves.saveRueckgabe(request({ form_data, form_data2 })));
};

const answer = (reply: RawReply | { message: string }) =>
  reply instanceof RawReply ? reply.content : reply.message;

it('finds keys and bundles by their state, closure and name, and by code', () => {
  assert.deepEqual(listed(TO_RETURN, 'bund'), [
    'Bund Aufzug: gesperrt, 0',
    'Bund Reinigung: ausgegeben, 0',
    'Bund Vertretung: defekt, 0',
    'Bund Winterdienst: verloren, 0',
  ]);
  assert.deepEqual(listed(TO_ISSUE, 'bund'), ['Bund Hausmeister: hinterlegt, 1']);
  assert.deepEqual(listed(TO_ISSUE, 'schluessel', { schliessung: 1, bezeichnung: 'HEIZ' }), [
    'Heizungskeller: hinterlegt, 0',
  ]);
  assert.equal(search(TO_ISSUE, 'bund', { objekt: 3 }), undefined);

  const scan = (barcode: string, table: string) =>
    keys.searchSchluessel(request({}, { barcode, table, bund_status: TO_ISSUE }));
  const codeOf = (name: string) =>
    store.first<{ barcode: string }>('SELECT barcode FROM server_keys WHERE id = ?', idOf(name))!
      .barcode;
  const { schluessel } = scan(codeOf('Turnhalle'), 'schluessel') as { schluessel: unknown[] };
  assert.equal(schluessel.length, 1);
  assert.deepEqual(scan(codeOf('Bund Reinigung'), 'bund'), { bund: [], objekt: '1' });
  assert.deepEqual(scan('S1', 'schluessel'), {});
});

it('issues what is deposited and takes it back, in as many pieces as there are', () => {
  const gym = idOf('Turnhalle');
  const [deposit] = sources(gym);
  assert.equal(issue(gym, { ausgabe_anzahl: 2 }), '');
  assert.match(issue(gym) as string, /nur noch 0 Stück/);
  const [empty, issued] = sources(gym);
  assert.deepEqual(
    [deposit, empty].map((id) => id!.split('_')[2]),
    ['2', '0'],
  );
  assert.match(issued!, /_2_2$/);

  assert.equal(takeBack(gym, issued!), '');
  assert.equal(takeBack(gym, issued!, { rueckgabe_neuerstatus: 4 }), '');
  assert.match(takeBack(gym, issued!) as string, /inzwischen/);
  assert.deepEqual(
    sources(gym).map((id) => id.split('_').slice(1).join()),
    ['1,1', '4,1'],
  );
  assert.throws(() => takeBack(gym, sources(gym)[1]!, { rueckgabe_neuerstatus: 3 }));
  const moves = store.all<{ call: string }>('SELECT call FROM server_key_moves');
  assert.deepEqual(
    moves.map(({ call }) => call),
    ['saveAusgabe', 'saveRueckgabe', 'saveRueckgabe'],
  );

  const bundle = idOf('Bund Hausmeister');
  assert.throws(() => issue(bundle), 'it is no key');
  assert.equal(issue(bundle, {}, true), '');
  const [source] = keys.getRueckgabeQuelleZumBund(request({}, { id: bundle }));
  assert.deepEqual([source!.uid, source!.uidname], ['x_1', 'Wiegand, Paul']);
});

it('refuses in words to give a reserved key to somebody else', () => {
  const reserved = idOf("Generalschlüssel 'Süd', vorgemerkt");
  assert.match(issue(reserved) as string, /für Voß, Katrin vorgemerkt/);
  assert.equal(issue(reserved, { ausgabe_an: 'i_8' }), '');
});

it('adds a holder, but no user name twice', () => {
  const formdata = { nutzername: 'neu', name: 'Neumann', vorname: 'Eva', email: 'eva@neu.example' };
  const add = () => keyMoves.addNutzer(request({ formdata }));
  const reply = add();
  assert.ok('nutzerid' in reply);
  assert.ok(reply.arUserExtern.some(({ id }) => id === reply.nutzerid));
  assert.equal(issue(idOf('Turnhalle'), { ausgabe_an: `x_${reply.nutzerid}` }), '');
  assert.match((add() as { message: string }).message, /gibt es schon/);
});
