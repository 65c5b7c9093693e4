import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, beforeEach, describe, it } from 'node:test';

import { ACCOUNTS, withNewPasswords } from './accounts.ts';
import type { Fault } from './faults.ts';
import { day } from './portfolio/day.ts';
import { type TrialServer, startServer } from './server.ts';

type Row = Record<string, unknown>;
type Lists = Record<string, Row[]>;

interface SignInReply {
  readonly verified: string;
  readonly id: number;
  readonly token: string;
  readonly message?: string;
}

interface Pair {
  readonly altID: number;
  readonly neuID: string;
  readonly neuGeschossID?: number;
}

const FRAME = '/login/index.php?K=PyyLvkltshmqjf826';
const LOCAL = 1_000_000;

let server: TrialServer;
let log: string[];
let token: string;

before(async () => {
  server = await startServer({ control: true, log: (line) => log.push(line) });
});
after(() => server.close());
beforeEach(async () => {
  log = [];
  server.heal();
  token = (await signIn('krause', 'werkstatt')).token;
});

async function signIn(
  user: string,
  password: string,
  path = '',
  { url } = server,
): Promise<SignInReply> {
  const digest = createHash('md5').update(password).digest('hex');
  const frame = `${url}${path}${FRAME}&action=anmeldung&callback=JSON_CALLBACK`;
  const reply = await fetch(`${frame}&user=${encodeURIComponent(user)}&token=${digest}`);
  return (await reply.json()) as SignInReply;
}

function send(func: string, body?: unknown, params = '', as = token): Promise<Response> {
  const address = `${server.url}${FRAME}&action=call&func=${func}${params}&callback=JSON_CALLBACK&token=${as}`;
  if (body === undefined) return fetch(address);
  const isForm = body instanceof FormData;
  return fetch(address, { method: 'POST', body: isForm ? body : JSON.stringify(body) });
}

const call = async <T>(...values: Parameters<typeof send>) =>
  (await (await send(...values)).json()) as T;

const upload = async (body: Row) => (await call<{ ids: Pair[] }>('daUpload', body)).ids;

function form(name: string, content: string): FormData {
  const data = new FormData();
  data.set('file', new Blob([content]), name);
  return data;
}

const room = (id: number, more: Row = {}) => ({
  id,
  online_id: 0,
  objekt_id: 1,
  geschoss: 0,
  gebaeude: 1,
  bezeichnung: `Raum ${id}`,
  tech_id: 10201,
  kostenstelle: '',
  in_bearbeitung: 1,
  bilder: 2,
  ...more,
});

describe('sign-in', () => {
  it('gives both accounts a token, the demo under its own address', async () => {
    const own = await signIn('krause', 'werkstatt');
    const demo = await signIn('demo', 'demodemo', '/demoapp');
    assert.deepEqual([own.verified, own.id, demo.verified, demo.id], ['ok', 1, 'ok', 2]);
    assert.deepEqual(await call('testConnection', undefined, '', demo.token), {
      verified: 'ok',
      id: 2,
    });
  });

  it('refuses a wrong password and an unknown token in words', async () => {
    for (const reply of [
      await signIn('krause', 'falsch'),
      await call<SignInReply>('testConnection', undefined, '', 'abc'),
      await call<SignInReply>('loadDB', { ids: {} }, '', 'abc'),
    ]) {
      assert.equal(reply.verified, 'no');
      assert.ok(reply.message);
    }
  });

  it('takes new passwords in place of those that everybody knows, not of one that is set', async () => {
    const accounts = withNewPasswords(ACCOUNTS);
    const open = await startServer({ accounts });
    const verdict = async (user: string, password: string) =>
      (await signIn(user, password, '', open)).verified;
    assert.deepEqual(
      [
        await verdict('krause', 'werkstatt'),
        await verdict('krause', accounts[0]!.password),
        await verdict('demo', 'demodemo'),
        await verdict('demo', accounts[1]!.password),
      ],
      ['no', 'ok', 'no', 'ok'],
    );
    await open.close();

    process.env['TARVO_DEMO_PASSWORD'] = 'demodemo';
    const [krause, demo] = withNewPasswords(ACCOUNTS);
    delete process.env['TARVO_DEMO_PASSWORD'];
    assert.notEqual(krause!.password, 'werkstatt');
    assert.equal(demo!.password, 'demodemo');
  });

  it('refuses by status where the app reads nothing else', async () => {
    const photo = await send('uploaddatei', form('a.jpg', 'x'), '&kette=raeume_1_1_1_0', 'abc');
    assert.equal(photo.status, 403);
    assert.equal(server.photos().length, 0);
  });
});

describe('the whole account', () => {
  it('has all lists filled, and every record names records that are there', async () => {
    const db = await call<Lists>('loadDB', { ids: {}, pi: '', sprache: 'de' });
    assert.equal(Object.keys(db).length, 31);
    for (const [key, rows] of Object.entries(db)) assert.ok(rows.length, `${key} is empty`);

    const ids = (key: string) => new Set([0, ...db[key]!.map(({ id }) => id)]);
    for (const [key, column, target] of [
      ['kat', 'ref', 'kat'],
      ['questions', 'ref', 'kat'],
      ['obj', 'adress_id', 'addr'],
      ['geb', 'objekt_id', 'obj'],
      ['raum', 'objekt_id', 'obj'],
      ['raum', 'gebaeude', 'geb'],
      ['raum', 'geschoss', 'raum'],
      ['raum', 'tech_id', 'kat'],
      ['anlagen', 'geb_id', 'geb'],
      ['anlagen', 'raum_id', 'raum'],
      ['anlagen', 'tech_id', 'kat'],
      ['anlagen', 'regisfacid', 'regis'],
      ['anlagen', 'ks', 'dataekostenstellen'],
      ['teile', 'anlage_id', 'anlagen'],
      ['spezb', 'teil_id', 'teile'],
      ['spezb', 'spez', 'spez'],
      ['spezr', 'raum_id', 'raum'],
      ['speza', 'target_id', 'anlagen'],
      ['sb', 'kat_id', 'kat'],
      ['ticketkatalog', 'kat_id', 'kat'],
      ['tipps', 'quest_id', 'questions'],
      ['vari', 'stufen_id', 'vari2'],
    ] as const) {
      const known =
        target === 'vari2' ? new Set(db['vari2']!.map((s) => s['stufen_id'])) : ids(target);
      const lost = db[key]!.filter((row) => !known.has(row[column]));
      assert.deepEqual(lost, [], `${key}.${column}`);
    }
  });

  it('leaves out what the device keeps', async () => {
    const kept = { vrk_objekte: [1], vrk_anlagen: [2, 3], vrk_spezifikation_value_anlagen: [5] };
    const db = await call<Lists>('loadDB', { ids: kept });
    const missing = (key: string, id: number) => !db[key]!.some((row) => row['id'] === id);
    assert.ok(missing('obj', 1) && missing('anlagen', 2) && missing('anlagen', 3));
    assert.ok(missing('speza', 5) && !missing('anlagen', 1));
  });

  it('grows with its scale and is the same each time', async () => {
    const [one, two] = [await startServer({ scale: 2000 }), await startServer({ scale: 2000 })];
    const values = (['anlagen', 'bauteile', 'raum', 'geb', 'objekte'] as const).flatMap((kind) =>
      one.rows(`vrk_spezifikation_value_${kind}`),
    );
    assert.equal(one.rows('vrk_anlagen').length, 2000);
    assert.ok(values.length >= 10_000, `${values.length} field values`);
    assert.deepEqual(one.rows('vrk_anlagen'), two.rows('vrk_anlagen'));
    await Promise.all([one.close(), two.close()]);
  });
});

describe('master data from a device', () => {
  it('gets server ids, also for the floor that a room names', async () => {
    const [floor, inside] = [room(LOCAL + 7), room(LOCAL, { geschoss: LOCAL + 7, gebaeude: 0 })];
    const ids = await upload({
      raume: [inside, floor, room(LOCAL + 1, { geschoss: LOCAL + 99 })],
      spez: [{ id: 1, target_id: LOCAL, spez_id: 12, online_id: 0, value: "Parkett 'Eiche'" }],
    });
    const [newRoom, newFloor] = ids.map(({ neuID }) => Number(neuID));
    assert.ok(newRoom! < LOCAL && newFloor! < LOCAL);
    assert.deepEqual(
      ids.map(({ altID, neuGeschossID }) => [altID, neuGeschossID]),
      [
        [LOCAL, newFloor],
        [LOCAL + 7, 0],
        // it takes the word of the device for a floor that never came
        [LOCAL + 1, LOCAL + 99],
      ],
    );

    const stored = server.rows('vrk_raumbuch').find(({ id }) => id === newRoom)!;
    assert.deepEqual([stored.geschoss, stored.gebaeude, stored.in_bearbeitung], [newFloor, 1, 0]);
    const value = server.rows('vrk_spezifikation_value_raum').at(-1)!;
    assert.deepEqual([value.target_id, value.value], [newRoom, "Parkett 'Eiche'"]);
  });

  it('changes what the server has, without emptying what the device never got', async () => {
    const before = server.rows('vrk_anlagen')[0]!;
    const changed = { ...before, online_id: before.id, name: 'Neuer Name', kostenstelle: '' };
    const ids = await upload({ anlagen: [changed] });
    assert.deepEqual(ids, [{ altID: before.id, neuID: String(before.id) }]);
    assert.deepEqual(server.rows('vrk_anlagen')[0], { ...before, name: 'Neuer Name' });
  });

  it('has the fields that came last, and keeps them when none come', async () => {
    const { id, name } = server.rows('vrk_anlagen')[0]!;
    const anlagen = [{ id, name, online_id: id }];
    const field = { target_id: id, spez_id: 2, value: 'S1' };
    await upload({ anlagen, spez: [field, { ...field, spez_id: 1, value: '73' }] });
    const emptied = { ...field, spez_id: 1, value: '' };
    await upload({ anlagen, spez: [{ ...field, value: 'S2' }, emptied] });
    await upload({ anlagen });
    const values = server
      .rows('vrk_spezifikation_value_anlagen')
      .filter(({ target_id }) => target_id === id);
    assert.deepEqual(
      values.map(({ spez_id, value }) => [spez_id, value]),
      [[2, 'S2']],
    );
  });

  it('comes back whole to a device that takes the object out', async () => {
    const places = await call<Lists>('objekinfoherunterladen', { data1: [2] });
    const values = await call<Lists>('getSpezDA', { ids: [2] });
    const ids = (rows: Row[] = []) => new Set(rows.map(({ id }) => String(id)));
    const plant = server.rows('vrk_anlagen').filter((row) => row.objekt_id === 2);
    assert.deepEqual(ids(places['anlagen']), ids(plant));
    for (const rows of [...Object.values(places), ...Object.values(values)]) assert.ok(rows.length);
    const parts = ids(places['teile']);
    assert.ok(values['spezb']!.every((row) => parts.has(`${row['teil_id']}`)));
  });
});

it('plans appointments for records that it has, not for those of a device', async () => {
  const plans = async (id: number) => {
    const reply = await call<{ mangeltermine: Row[]; ihtermine: Lists }>(
      'getTermine',
      undefined,
      `&anlage_id=${id}&teil_id=0`,
    );
    return [reply.mangeltermine, ...Object.values(reply.ihtermine)].flat().length;
  };
  const [{ id }] = server.rows('vrk_anlagen');
  assert.deepEqual([await plans(id), await plans(LOCAL)], [4, 0]);
});

it('locks records against other users until they are released', async () => {
  const demo = (await signIn('demo', 'demodemo')).token;
  const seenByDemo = () => call('checkSperrung', { data1: [4, 5, 6] }, '&typ=akt', demo);
  await call('blockMstIds', { data1: [4, 5] }, '&typ=akt');
  assert.deepEqual(await call('checkSperrung', { data1: [4, 5, 6] }, '&typ=akt'), []);
  assert.deepEqual(await seenByDemo(), ['4', '5']);
  await call('setAppNull', { data1: [4, 5] }, '&typ=tk', demo);
  assert.deepEqual(await seenByDemo(), ['4', '5'], 'nobody releases a lock of someone else');
  await call('setAppNull', { data1: [4] }, '&typ=tk');
  assert.deepEqual(await seenByDemo(), ['5']);
});

it('leaves out a task that a test names by its own id or by that of its activity', async () => {
  const { akt } = await call<Lists>('loadAKT', undefined, '&sortid=0&objekt_id=0');
  const ids = akt!.filter(({ typ }) => typ === 'tk').map(({ id }) => Number(id));
  const akts = ids.slice(0, 3);
  await call('blockMstIds', { data1: akts }, '&typ=akt');
  const tx = akts.map((akt_id, index) => ({ tx_id: LOCAL + index, akt_id }));
  const data = { akts, tx, txq: [], rma: [], signatureImage: '' };
  const sent = async (id: number) => {
    server.fail('uploadAKT', { kind: 'skips', id });
    const reply = await call<{ ids: Pair[] }>('uploadAKT', { data });
    return reply.ids.map(({ altID }) => Number(altID) - LOCAL).sort();
  };
  assert.deepEqual(
    [await sent(LOCAL), await sent(akts[1]!)],
    [
      [1, 2],
      [0, 2],
    ],
  );
});

it('leaves out a quick check with its parts, not those of others that share its number', async () => {
  const { qc, detail, fragen } = await call<Lists>('downloadQC', { data1: [41] });
  const ids = [LOCAL, LOCAL + 1];
  const parts = (rows: Row[]) =>
    ids.map((quickcheck_id) => ({ ...rows[0], id: LOCAL, quickcheck_id }));
  const check = ids.map((id) => ({ ...qc![0], id }));
  const body = { check, checkd: parts(detail!), checkq: parts(fragen!) };
  server.fail('uploadQC', { kind: 'skips', id: LOCAL });
  const reply = await call<{ ids: Pair[] }>('uploadQC', body);
  assert.deepEqual(
    reply.ids.map(({ altID }) => Number(altID)),
    [LOCAL + 1],
  );
  for (const table of ['vrk_raumbuch_quickcheck_detail', 'vrk_raumbuch_questions'] as const)
    assert.equal(server.rows(table).at(-1)!.quickcheck_id, Number(reply.ids[0]!.neuID));
});

it('leaves out a service check with all that is its own, or one kind of its pairs', async () => {
  const checks = [LOCAL, LOCAL + 1];
  const { id: _, ...row } = server.rows('vrk_audits')[0]!;
  const copies = checks.map((aid) => ({ id: LOCAL, aid, name: '', ref: 30101, app: 1 }));
  const lists = { aq: [], aqfk: [], aqd: [], bbq: [], rbq: [], signatureImage: '' };
  const body = { ...lists, au: checks.map((id) => ({ ...row, id, online_id: 0 })), aqk: copies };
  const named = async (fault: Parameters<typeof server.fail>[1]) => {
    server.fail('uploadqs', fault);
    const { ids } = await call<{ ids: (Pair & { typ: string })[] }>('uploadqs', body);
    return ids.map(({ altID, typ }) => `${typ} ${Number(altID) - LOCAL}`);
  };
  assert.deepEqual(await named({ kind: 'skips', id: LOCAL }), ['komp 0', 'qs 1']);
  assert.equal(
    server.rows('vrk_audit_questions_dup_cat').at(-1)!.aid,
    server.rows('vrk_audits').at(-1)!.id,
  );
  assert.deepEqual(await named({ kind: 'omits', id: LOCAL, typ: 'qs' }), [
    'komp 0',
    'komp 0',
    'qs 1',
  ]);
});

it('leaves out an inventory with its results, not those of others that share its number', async () => {
  const [first, second] = server.rows('vrk_equipment_inventur').slice(0, 2);
  const result = { ...server.rows('vrk_equipment_inventur_detail')[0], id: first!.id };
  const inventuren = [first!, second!].map((row) => ({ ...row, online_id: row.id }));
  const inventurend = inventuren.map(({ id }) => ({ ...result, inventur_id: id }));
  const results = (id: number) =>
    server.rows('vrk_equipment_inventur_detail').filter((row) => row.inventur_id === id).length;
  const before = results(first!.id);
  server.fail('uploadInventur', { kind: 'skips', id: first!.id });
  const { ids } = await call<{ ids: Pair[] }>('uploadInventur', { inventuren, inventurend });
  assert.deepEqual(
    ids.map(({ altID }) => Number(altID)),
    [second!.id],
  );
  assert.deepEqual([results(first!.id), results(second!.id)], [before, 1]);
});

it('issues a key with an empty answer, and says no in words', async () => {
  const search = '&objekt=2&schliessung=0&bund_status=1&bezeichnung=';
  const { bund } = await call<Lists>('getSchluessel', undefined, search);
  const id = Number(bund![0]!['id']);
  const form_data = {
    ...{
      schluesseln: 0,
      bund: id,
      ausgabe_id: id,
      ausgabe_anzahl: 1,
      ausgabe_anmerkung: 'bis Mai',
    },
    ...{ ausgabe_terminausgabe: '2026-03-01 10:00:00', ausgabe_terminrueckgabe: '' },
    ...{ ausgabe_von: 1, ausgabe_an: 'i_4', us1: 'data:image/png;base64,AAAA', us2: '' },
  };
  const body = { form_data, form_data2: { schluesseln_val: 0, bund_val: id } };
  assert.equal(await (await send('saveAusgabe', body)).text(), '');
  const { verified, message } = await call<SignInReply>('saveAusgabe', body);
  assert.deepEqual([verified, Boolean(message)], ['no', true]);
  const moves = await (await fetch(`${server.url}/control/key-moves`)).json();
  assert.deepEqual(moves, [{ call: 'saveAusgabe', form: form_data }]);
});

it('offers open faults, but not while somebody else has them', async () => {
  const demo = (await signIn('demo', 'demodemo')).token;
  const search = async (as?: string) =>
    (await call<Lists>('loadSto', undefined, '&days=20&userid=0&oid=0', as))['sto']!;
  const now = day(0);
  const times = { datum: now, cdate: now, create_time: now, edit_time: now };
  const fault = { id: LOCAL, online_id: 0, anlage_id: 1, objekt_id: 1, status: 0, ...times };
  const spez = [{ target_id: LOCAL, spez_id: 26, value: '1' }];
  const { ids } = await call<{ ids: Pair[] }>('uploadmst', { sto: [fault], spez });
  const id = Number(ids[0]!.neuID);
  await call('uploaddatei', form('rauch.jpg', 'pixels'), `&kette=stobilder_${id}_${id}_1_0`);

  const found = (await search(demo)).find((row) => row['id'] === id)!;
  assert.ok(Number(found['nr']) > 0 && found['objekt']);
  await call('blockMstIds', { data1: [id] }, '&typ=sto', demo);
  const chosen = { data1: [id], data2: [] };
  assert.ok(!(await search()).some((row) => row['id'] === id));
  assert.deepEqual((await call<Lists>('downloadMst', chosen, '&typ=sto'))['data'], []);

  await call('setAppNull', { data1: [id] }, '&typ=sto', demo);
  const { data, spez: values } = await call<Lists>('downloadMst', chosen, '&typ=sto');
  assert.deepEqual([data![0]!['online_id'], data![0]!['bilderliste']], [id, '["rauch.jpg"]']);
  assert.deepEqual(values, [{ stoerung_id: id, spez_id: 26, value: '1' }]);
  const photo = await send('getImage', undefined, `&typ=sto&id=${id}&bild=rauch.jpg`);
  assert.equal(await photo.text(), 'pixels');

  const reported = async (typ: string) =>
    (await call<{ mst: Row[] | null }>('checkMst', undefined, `&typ=${typ}&id=1`)).mst ?? [];
  assert.ok((await reported('Anlage')).some(({ nr }) => nr === found['nr']));
  assert.deepEqual(await reported('Objekt'), []);
});

it('keeps photos and backups, and shows backups only to whom they belong', async () => {
  await call('uploaddatei', form('Prüfung 1.jpg', 'pixels'), '&kette=raeume_12_12_1_0');
  const photo = server.photos().at(-1)!;
  assert.deepEqual([photo.kette, photo.name], ['raeume_12_12_1_0', 'Prüfung 1.jpg']);
  assert.equal(Buffer.from(photo.content).toString(), 'pixels');

  await call('uploadbackup', form('bkp_krause_1.json', '[{"vrk_config":[]}]'));
  await call('uploadbackup', form('bilder_krause_1.json', '[]'));
  const backups = await call<Row[]>('loadBackups');
  assert.deepEqual(
    backups.map(({ name }) => name),
    ['bkp_krause_1.json'],
  );
  const file = `&f=${String(backups[0]!['file'])}`;
  assert.equal(await (await send('getBackup', undefined, file)).text(), '[{"vrk_config":[]}]');
  const demo = (await signIn('demo', 'demodemo')).token;
  assert.deepEqual(await call('loadBackups', undefined, '', demo), []);
  assert.equal((await send('getBackup', undefined, file, demo)).status, 400);
});

it('refuses strangers and bodies without end before it has read them', async () => {
  const statusOf = (as: string, size: number) =>
    new Promise<number>((resolve, reject) => {
      const path = `${FRAME}&action=call&func=uploadbackup&token=${as}`;
      const headers = { 'Content-Length': size };
      const sending = request(server.url + path, { method: 'POST', headers }, (response) => {
        resolve(response.statusCode!);
        sending.destroy();
      });
      // the rest never comes
      sending.on('error', reject).write('x');
    });
  assert.deepEqual([await statusOf('abc', 1000), await statusOf(token, 2 ** 40)], [403, 413]);
});

describe('a call that a test lets go wrong', () => {
  const outcome = async () => {
    const body = { gebaeude: [{ id: LOCAL, online_id: 0, objekt_id: 1, bezeichnung: 'Neubau' }] };
    try {
      const response = await send('daUpload', body);
      const text = await response.text();
      return `${response.status} ${text.startsWith('{') ? Object.keys(JSON.parse(text)) : 'page'}`;
    } catch {
      return 'broken';
    }
  };
  const cases: [Fault, string, number][] = [
    [{ kind: 'errorBefore' }, '500 message', 0],
    [{ kind: 'errorAfter' }, '500 message', 1],
    [{ kind: 'cutRequest' }, 'broken', 0],
    [{ kind: 'cutReply' }, 'broken', 1],
    [{ kind: 'slow', ms: 50 }, '200 ids', 1],
    [{ kind: 'loginPage' }, '200 page', 0],
    [{ kind: 'emptyReply' }, '200 ', 1],
    [{ kind: 'lacks', part: 'ids' }, '200 ', 1],
    [{ kind: 'unknownToken' }, '200 verified,message', 0],
  ];
  for (const [fault, expected, stored] of cases)
    it(`${fault.kind}, once`, async () => {
      const count = () => server.rows('vrk_raumbuch_gebaeude').length;
      const before = count();
      server.fail('daUpload', fault);
      assert.equal(await outcome(), expected);
      assert.equal(count() - before, stored);
      assert.equal(await outcome(), '200 ids');
    });

  it('leaves one record out of the reply, twice, set over the network', async () => {
    const body = JSON.stringify({ call: 'daUpload', kind: 'omits', id: LOCAL, times: 2 });
    await fetch(`${server.url}/control/fail`, { method: 'POST', body });
    const rooms = { raume: [room(LOCAL), room(LOCAL + 1)] };
    const before = server.rows('vrk_raumbuch').length;
    const named = [await upload(rooms), await upload(rooms), await upload(rooms)];
    assert.deepEqual(
      named.map((ids) => ids.length),
      [1, 1, 2],
    );
    assert.equal(server.rows('vrk_raumbuch').length - before, 6);
    const calls = await (await fetch(`${server.url}/control/calls`)).json();
    assert.deepEqual((calls as Row[]).at(-1), { call: 'daUpload', status: 200 });
  });

  it('refuses one record of a later call', async () => {
    server.fail('daUpload', { kind: 'skips', id: LOCAL, after: 1 });
    const rooms = { raume: [room(LOCAL), room(LOCAL + 1)] };
    const before = server.rows('vrk_raumbuch').length;
    const named = [await upload(rooms), await upload(rooms), await upload(rooms)];
    assert.deepEqual(
      named.map((ids) => ids.length),
      [2, 1, 2],
    );
    assert.equal(server.rows('vrk_raumbuch').length - before, 5);
  });
});

it('logs each call in one line without tokens and passwords', async () => {
  await signIn('krause', 'werkstatt');
  await call('testConnection');
  await call('nosuchcall\n', undefined, '&x=y');
  assert.equal(log.length, 4);
  assert.match(log[2]!, /krause\s+testConnection\s+200/);
  const digest = createHash('md5').update('werkstatt').digest('hex');
  for (const line of log) assert.ok(!line.includes(token) && !line.includes(digest), line);
});

it('lets the phone app and local tests call from their own origin, nobody else', async () => {
  const allowed = async (Origin: string) => {
    const { headers } = await fetch(server.url + FRAME, { method: 'OPTIONS', headers: { Origin } });
    return headers.get('Access-Control-Allow-Origin');
  };
  for (const origin of ['http://localhost:9876', 'https://localhost', 'capacitor://localhost'])
    assert.equal(await allowed(origin), origin);
  assert.equal(await allowed('https://localhost.example.com'), null);
});

describe('files', () => {
  const folder = mkdtempSync(join(tmpdir(), 'trial-server-'));
  after(() => rmSync(folder, { recursive: true }));

  it('serves the built app, its pages and nothing outside', async () => {
    const app = join(folder, 'app');
    mkdirSync(app);
    writeFileSync(join(folder, 'secret.txt'), 'secret');
    writeFileSync(join(app, 'index.html'), '<html>');
    writeFileSync(join(app, 'main-ABCD1234.js'), 'x'.repeat(50_000));
    writeFileSync(join(app, 'sqlite3.wasm'), 'wasm');
    const server = await startServer({ app });
    const get = (path: string, headers: Record<string, string> = {}) =>
      new Promise<[number, Record<string, unknown>]>((resolve, reject) => {
        // Unlike fetch, this sends the path as it is.
        request(server.url, { path, headers }, (response) => {
          response.resume().on('end', () => resolve([response.statusCode!, response.headers]));
        })
          .on('error', reject)
          .end();
      });

    for (const path of ['/', '//', '/tabs/home']) {
      const [status, headers] = await get(path);
      assert.deepEqual([status, headers['content-type']], [200, 'text/html; charset=utf-8']);
      assert.equal(headers['cache-control'], 'no-cache');
      assert.equal((await get(path, { 'If-None-Match': String(headers['etag']) }))[0], 304);
    }
    assert.equal((await get('/sqlite3.wasm'))[1]['content-type'], 'application/wasm');
    const [, script] = await get('/main-ABCD1234.js', { 'Accept-Encoding': 'gzip' });
    assert.equal(script['content-encoding'], 'gzip');
    assert.match(String(script['cache-control']), /immutable/);
    for (const path of ['/gone.js', '/../secret.txt', '/%2e%2e%2fsecret.txt', '/%00.js'])
      assert.equal((await get(path))[0], 404, path);
    await server.close();
  });

  it('keeps data and sign-ins over a restart', async () => {
    const data = join(folder, 'kept', 'data.sqlite');
    const first = await startServer({ data, scale: 10 });
    const rows = first.rows('vrk_anlagen');
    await first.close();
    const second = await startServer({ data, scale: 20 });
    assert.deepEqual(second.rows('vrk_anlagen'), rows);
    await second.close();
    assert.deepEqual(readdirSync(join(folder, 'kept')), ['data.sqlite']);
  });
});
