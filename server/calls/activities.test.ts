import assert from 'node:assert/strict';
import { after, beforeEach, it } from 'node:test';

import { ACCOUNTS } from '../accounts.ts';
import { day } from '../portfolio/day.ts';
import { portfolio } from '../portfolio/portfolio.ts';
import { Store } from '../store.ts';
import { activities } from './activities.ts';
import { activityUpload } from './activity-upload.ts';
import { locks } from './locks.ts';
import { recordPlans } from './record-plans.ts';
import { testRequest } from './test-request.ts';

let store = new Store(':memory:', portfolio(300));
beforeEach(() => {
  store.close();
  store = new Store(':memory:', portfolio(300));
});
after(() => store.close());

const request = (params = {}, data = {}, account = ACCOUNTS[0]!) =>
  testRequest(store, data, params, account);

const search = (params = {}, account = ACCOUNTS[0]!) =>
  activities.loadAKT(request(params, {}, account));
const names = (rows: readonly { name: string | null }[]) => rows.map(({ name }) => name);
const idOf = (name: string) =>
  store.first<{ akt_id: number }>('SELECT akt_id FROM vrk_aktivitaeten WHERE akt_name = ?', name)!
    .akt_id;
const download = (data1: number[], data2: unknown[] = [], data3: unknown[] = []) =>
  activities.downloadAKT(request({}, { data1, data2, data3 }));
const take = (ids: number[], account = ACCOUNTS[0]!) =>
  locks.blockMstIds(request({ typ: 'akt' }, { data1: ids }, account));

const upload = (akts: readonly number[], more = {}) => {
  const tx = akts.map((akt_id) => ({ tx_id: 1_000_000 + akt_id, akt_id, tx_status: 1 }));
  const txq = tx.map(({ tx_id }) => ({ tx_id, txq_quest_id: 5, txq_value: 'ja', raum_id: 7 }));
  const data = { akts, tx, txq, rma: [], signatureImage: '', ...more };
  return activityUpload.uploadAKT(request({}, { data })).ids;
};

it('finds activities by location, object, category and element', () => {
  const all = search();
  assert.ok(all.akt.length > 10 && all.aktrma.length === 3 && all.aktrmad.length === 7);
  assert.ok(!names(all.akt).includes('Dachrinnen reinigen'), 'a colleague has it');

  const { sort_id } = store
    .rows('vrk_standorte')
    .find(({ sort_name }) => sort_name?.endsWith('Treppenhaus Anbau'))!;
  const there = search({ sortid: sort_id });
  assert.deepEqual([there.akt.length, names(there.aktrma)], [0, ['Schließrunde Rathaus']]);
  assert.equal(there.aktrmad.length, 3);

  assert.deepEqual(names(search({ techname: 'messwerte' }).akt), [
    'Wartung Haustechnik',
    'Jahresinspektion Technik',
    'Filterwechsel',
  ]);
  assert.deepEqual(names(search({ elementname: 'leiter', objekt_id: 2 }).akt), [
    'Leitern und Geräte prüfen',
  ]);
});

it('hands out tasks, checks with all that belongs to them, and the asked date of a tour', () => {
  const [room, quick, service] = [
    'Rundgang Erdgeschoss',
    'Sauberkeit Klassenräume',
    'Reinigungsfirma prüfen',
  ].map(idOf);
  assert.deepEqual(Object.keys(download([quick!])), ['akt']);
  const { akt, txdata } = download([room!, quick!, service!]);
  assert.equal(txdata?.length, 1);
  const [, { qcdata }, { pakete }] = akt as unknown as [
    unknown,
    { qcdata: Record<string, unknown[]> },
    { pakete: { pakete: Record<string, unknown[]>[] } },
  ];
  for (const list of [...Object.values(qcdata), ...Object.values(pakete.pakete[0]!)])
    assert.notEqual(Array.isArray(list) && list.length, 0);

  const { aktrma, aktrmad } = search();
  const [, , later] = aktrma;
  const members = aktrmad.filter(
    ({ ref, datumref }) => Number(ref) === later!.id && datumref === later!.datum,
  );
  const tour = download(
    [],
    [later!.id],
    members.map(({ id }) => id),
  );
  assert.deepEqual([tour.akt.length, tour.aktrm?.length], [2, 1]);
  assert.equal(tour.aktrm?.[0]?.['datum'], day(6));
});

it('has a task of 300 elements, each with 17 questions', () => {
  const { txdata } = download([idOf('Jahresinspektion Technik')]);
  const [{ tx_data, tx_catfirst }] = txdata as unknown as [
    { tx_data: string; tx_catfirst: string },
  ];
  const { secuency } = JSON.parse(tx_data) as { secuency: unknown[] };
  const categories = JSON.parse(tx_catfirst) as { fragen?: unknown[] }[];
  assert.equal(secuency.length, 300);
  assert.equal(categories.flatMap(({ fragen = [] }) => fragen).length, 17);
});

it('takes back what the user has taken out, once however often it comes', () => {
  const [mine, free, theirs] = [
    'Rundgang Erdgeschoss',
    'Filterwechsel',
    'Heizungskeller kontrollieren',
  ].map(idOf) as [number, number, number];
  take([theirs], ACCOUNTS[1]);
  take([mine, theirs]);
  const image = 'data:image/png;base64,AAAA';
  const first = upload([mine, free, theirs], { signatureImage: image });
  assert.deepEqual(upload([mine], { signatureImage: image }), first);

  assert.deepEqual(
    first.map(({ altID }) => altID),
    [String(1_000_000 + mine)],
  );
  const [answer, ...others] = store.rows('vrk_tx_questions');
  assert.deepEqual([answer?.tx_id, answer?.txq_value, others.length], [first[0]!.neuID, 'ja', 0]);
  assert.equal(store.all('SELECT * FROM server_signatures').length, 1);
  locks.setAppNull(request({ typ: 'tk' }, { data1: [mine] }));
  const offered = search().akt.map(({ id }) => id);
  assert.deepEqual(
    [mine, free, theirs].map((id) => offered.includes(id)),
    [false, true, false],
  );
  assert.deepEqual(download([mine]).akt, []);
});

it('tells at a location what is due there', () => {
  const at = (name: string) => {
    const { sort_id } = store
      .rows('vrk_standorte')
      .find(({ sort_name }) => sort_name?.endsWith(name))!;
    return activities.checkAKTstandort(request({ sortid: sort_id }));
  };
  assert.deepEqual(names(at('Heizungskeller').akt), ['Heizungskeller kontrollieren']);
  assert.ok(!names(at('Schulhof').akt).includes('Filterwechsel'), 'it begins tomorrow');
  assert.equal(at('Ratssaal').aktrmad.length, 3);
  assert.equal(at('Küche').aktrma.length, 1, 'the other date is next week');
});

it('makes the activities of scanned codes real, one for a room and one for an installation', () => {
  const scan = () => [
    recordPlans.checkAnlagenAkt(request({ bc: store.rows('vrk_anlagen')[1]!.barcode })),
    recordPlans.checkRaeumeAkt(request({ bc: store.rows('vrk_raumbuch')[1]!.barcode })),
  ];
  const ids = scan().flatMap(({ akt }) => akt.map(({ id }) => id));
  const { akt, txdata } = download([...ids, 5_900_000]);
  assert.deepEqual([ids.length, akt.length, txdata?.length], [2, 2, 2]);
  take(ids);
  assert.equal(upload(ids).length, 2);
  assert.deepEqual(
    scan().map((reply) => reply.akt.length),
    [0, 0],
  );
});
