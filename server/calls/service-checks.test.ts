import assert from 'node:assert/strict';
import { after, beforeEach, it } from 'node:test';

import { ACCOUNTS } from '../accounts.ts';
import { portfolio } from '../portfolio/portfolio.ts';
import { Store } from '../store.ts';
import { locks } from './locks.ts';
import { serviceCheckUpload } from './service-check-upload.ts';
import { serviceChecks } from './service-checks.ts';
import { asKept, testRequest } from './test-request.ts';

const LOCAL = 1_000_000;

type Row = Record<string, unknown>;
type Package = Record<string, Row[]>;
type Element = Package & { pakete: (Package & { id: number; qs: string })[] };

let store = new Store(':memory:', portfolio(1));
beforeEach(() => {
  store.close();
  store = new Store(':memory:', portfolio(50));
});
after(() => store.close());

const request = (data = {}, account = ACCOUNTS[0]!, params = {}) =>
  testRequest(store, data, params, account);
const offered = (account = ACCOUNTS[0]!) =>
  (serviceChecks.loadPaketeListe(request({}, account)).paket ?? []).map(({ name }) => name);
const idOf = (name: string) => store.rows('vrk_pakete').find((each) => each.name === name)!.id;
const download = (...data: number[]) =>
  serviceChecks.downloadPakete(request({ data })) as unknown as Element[];
const upload = (data: Row, account = ACCOUNTS[0]!) =>
  serviceCheckUpload.uploadqs(request(data, account)).ids.map((each) => ({ ...each }));

/** As a device sends the first check of a package that it has taken over. */
function sent({ pakete: [paket], ...beside }: Element): Record<string, Row[]> {
  const check = paket!['audits']![0]!;
  const own = (rows: Row[] | undefined, column: string) =>
    (rows ?? []).filter((row) => row[column] === check['id']);
  const place = (row: Row) =>
    [row['raum_id'], row['anlage_id'], row['tid'] ?? row['teil_id']].join();
  const rated = (answers: Row[] = [], elements: Row[] = [], remark: string) =>
    answers.map((row): Row => ({
      ...asKept(row),
      aid: check['id'],
      online_id: row['id'],
      bemerkung1: elements.find((element) => place(element) === place(row))?.[remark],
    }));
  return {
    au: [{ ...check, online_id: check['id'], begleiter: '', done: '0000-00-00' }],
    aq: own(beside['a_q'], 'auditid'),
    aqfk: own(beside['a_qfk'], 'auditid'),
    aqd: own(beside['a_qdup'], 'aid'),
    aqk: own(beside['a_qdupkat'], 'aid').map((row) => ({ ...row, app: 0 })),
    bbq: rated(paket!['bbq'], paket!['bbb'], 'bb_bemerkung'),
    rbq: rated(paket!['rbq'], paket!['rbb'], 'bemerkung').map((row): Row => ({
      ...row,
      day: '2026-01-02',
    })),
  };
}

it('offers packages until a device has one of their checks, whose user can still load it', () => {
  const all = ['Jahresprüfung Rathaus', 'Nutzerbefragung Kita', 'Stichproben Grundschule'];
  assert.deepEqual(offered(), all);
  const town = idOf(all[0]!);
  serviceChecks.set_paketoffline(request({ data: [town] }));
  assert.deepEqual([offered(), offered(ACCOUNTS[1])], [all.slice(1), all.slice(1)]);
  assert.deepEqual(serviceChecks.downloadPakete(request({ data: [town] }, ACCOUNTS[1])), []);

  const release = (id: number) =>
    locks.setAppNull(request({ data1: [id] }, ACCOUNTS[0], { typ: 'qs' }));
  const [first, second] = download(town)[0]!.pakete[0]!['audits']!.map(({ id }) => Number(id));
  release(first!);
  assert.deepEqual(offered(ACCOUNTS[1]), all.slice(1));
  release(second!);
  assert.deepEqual(offered(ACCOUNTS[1]), all);
});

it('hands out each package for itself, without empty lists', () => {
  const [school] = download(idOf('Stichproben Grundschule'));
  const { quest_last } = school!.pakete[0]!['audits']![0]!;
  const [questions] = Object.values(JSON.parse(String(quest_last)) as Record<string, Row[]>);
  assert.deepEqual(Object.keys(questions![0]!), ['id', 'gewichtung']);
  const [town, survey] = download(idOf('Jahresprüfung Rathaus'), idOf('Nutzerbefragung Kita'));
  assert.deepEqual(Object.keys(town!), ['measure_cat', 'a_q', 'a_qdup', 'a_qdupkat', 'pakete']);
  assert.deepEqual(Object.keys(survey!), ['measure_cat', 'a_q', 'a_qfk', 'pakete']);
  assert.equal(town!.pakete[0]!['audits']!.length, 2);
  assert.deepEqual(
    town!.pakete[0]!['mn']!.map((row) => row['mn_art']),
    ['ServiceCheck', 'ServiceCheck', 'Reinigung', 'Anlagen', 'Anlagen'],
  );
  const asked = JSON.parse(String(survey!.pakete[0]!['audits']![0]!['quest_lastfk'])) as object;
  assert.ok(survey!['a_qfk']!.length < Object.values(asked).flat().length);
});

it('keeps all ids of what it knows, and what devices never get', () => {
  const id = idOf('Jahresprüfung Rathaus');
  const [before] = download(id);
  const check = before!.pakete[0]!['audits']![0]!['id'];
  const { begleiter, done } = store.rows('vrk_audits').find((row) => row.id === check)!;
  const ids = upload(sent(before!));
  assert.deepEqual(
    ids.map(({ typ }) => typ),
    ['bew_bbt', 'bew_bba', 'bew_rb', 'komp', 'komp', 'qs'],
  );
  assert.ok(ids.every(({ altID, neuID }) => String(altID) === neuID));

  const [{ a_q, ...later }] = download(id) as [Element];
  const { a_q: answered, ...same } = before!;
  for (const row of later.pakete[0]!['rbq']!) row['datum'] = same.pakete[0]!['rbq']![0]!['datum'];
  for (const list of ['bbb', 'rbb'])
    assert.equal(later.pakete[0]![list]!.length, same.pakete[0]![list]!.length);
  assert.deepEqual(later.pakete, same.pakete);
  assert.equal(a_q!.length, answered!.length);
  const kept = store.rows('vrk_audits').find((row) => row.id === check)!;
  assert.deepEqual([kept.begleiter, kept.done], [begleiter, done]);
});

it('gives a new check new ids of five kinds each time, though all have the same number', () => {
  const place = {
    aid: LOCAL,
    bewertung_id: LOCAL,
    online_id: 0,
    punkte: 2,
    jein: '',
    bemerkung1: 'eng',
  };
  const { atemp, cat_last, quest_last } = store.rows('vrk_audits')[0]!;
  const data = {
    au: [
      { id: LOCAL, online_id: 0, name: 'Neu', objekt_id: 1, variant: '2', jein: 0, rb: 1, bb: 2 },
    ].map((row) => ({
      ...row,
      atemp,
      cat_last,
      quest_last,
      quest_first: quest_last,
      quest_hide: JSON.stringify(['6', `5_duplikat_${LOCAL}_`]),
      dupname: '[]',
    })),
    aq: [{ auditid: LOCAL, questid: 5, punkte: 2, jein: '', bemerkung: '', nichtrelevant: 0 }],
    aqfk: [],
    aqk: [{ id: LOCAL, aid: LOCAL, name: 'Nacht', ref: 30101, quest_last: '[]', app: 1 }],
    aqd: [{ aid: LOCAL, qid: 5, komponente: LOCAL, punkte: 1, jein: '', bemerkung: '' }],
    bbq: [
      { ...place, tid: 0, anlage_id: 3, questid: 60 },
      { ...place, tid: 4, anlage_id: 0, questid: 60 },
    ],
    rbq: [{ ...place, raum_id: 7, questid: 1, day: '2026-01-02' }],
    signatureImage: 'data:image/png;base64,AAAA',
  };
  const [first, second] = [upload(data), upload(data)];
  assert.ok(
    first.every(({ altID, neuID }, index) => altID === LOCAL && neuID < second[index]!.neuID),
  );
  assert.equal(store.all('SELECT * FROM server_signatures').length, 2);

  const byKind = Object.fromEntries(second.map(({ typ, neuID }) => [typ, Number(neuID)]));
  const paket = store.rows('vrk_pakete').at(-1)!;
  assert.equal(paket.qs, String(byKind['qs']));
  const [{ a_qdup, pakete }] = download(paket.id) as [Element];
  const [stored] = pakete;
  assert.deepEqual(
    [a_qdup![0]!['komponente'], a_qdup![0]!['kid']],
    [String(byKind['komp']), 30101],
  );
  assert.deepEqual(
    [stored!['rb']![0]!['id'], stored!['bb']![0]!['id'], stored!['bbb']!.length],
    [byKind['bew_rb'], byKind['bew_bba'], 2],
  );
  assert.equal(
    stored!['audits']![0]!['quest_hide'],
    JSON.stringify(['6', `5_duplikat_${byKind['komp']}_`]),
  );
  assert.deepEqual([stored!['audits']![0]!['maxpoints'], stored!['audits']![0]!['cta']], [5, 2]);

  // evaluations that nobody has begun are there too, but no pair names them
  const untouched = upload({ ...data, rbq: [], bbq: [], aqk: [], aqd: [] });
  assert.deepEqual(
    untouched.map(({ typ }) => typ),
    ['qs'],
  );
  const [
    {
      pakete: [empty],
    },
  ] = download(store.rows('vrk_pakete').at(-1)!.id) as [Element];
  assert.deepEqual([empty!['rb']!.length, empty!['bb']!.length, empty!['rbb']], [1, 1, undefined]);
});

it('refuses what a colleague has taken out', () => {
  const id = idOf('Nutzerbefragung Kita');
  const data = sent(download(id)[0]!);
  serviceChecks.set_paketoffline(request({ data: [id] }, ACCOUNTS[1]));
  assert.deepEqual(upload({ ...data, aq: [] }), []);
  assert.ok(
    sent(
      (
        serviceChecks.downloadPakete(request({ data: [id] }, ACCOUNTS[1])) as unknown as Element[]
      )[0]!,
    )['aq']!.length,
  );
});
