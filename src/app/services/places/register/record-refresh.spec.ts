import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { md5 } from 'js-md5';

import { colleague } from '../../../../../e2e/colleague';
import type { Fault } from '../../../../../server/faults';
import type { TrialServer } from '../../../../../server/server';
import { downloadPlaces, firstInstallation } from '../../../../testing/downloaded';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { Store } from '../../../platform/store';
import { DbService } from '../../db/db.service';
import type { TableName } from '../../db/schema';
import { OverlaysService } from '../../screen/overlays.service';
import { Server } from '../../server/call';
import { ServerConnection } from '../../server/connection';
import { Locks } from '../../server/locks';
import { ChangeMarks } from './change-marks.service';
import { RecordRefresh } from './record-refresh.service';

let server: TrialServer;
let db: DbService;
let refresh: RecordRefresh;
let told: string[];

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  refresh = TestBed.inject(RecordRefresh);
  told = [];
  vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockImplementation(async (text) => {
    told.push(text);
  });
  await downloadPlaces(server, db);
});
afterEach(() => server.close());

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
const tables: TableName[] = [
  'vrk_anlagen',
  'vrk_anlagen_teile',
  'vrk_raumbuch',
  'vrk_spezifikation_value_anlagen',
  'vrk_spezifikation_value_bauteile',
  'vrk_spezifikation_value_raum',
];
const refreshed = async (kind: 'anlagen' | 'raeume', id: number) =>
  (await refresh.refresh(kind, id)).state;
const everything = () => Promise.all(tables.map((table) => sql(`SELECT * FROM ${table}`)));

it('makes an installation what it is on the server, and touches no other', async () => {
  const { anlage, teile } = firstInstallation(server);
  const { id } = anlage;
  const [value] = server
    .rows('vrk_spezifikation_value_anlagen')
    .filter(({ target_id }) => target_id === id);
  const before = (await everything())[0].filter((row) => row['id'] !== id);

  await sql(`UPDATE vrk_anlagen SET name = 'alt', kostenstelle = '1110' WHERE id = ${id}`);
  await sql(`DELETE FROM vrk_anlagen_teile WHERE id = ${teile[0].id}`);
  await sql(`UPDATE vrk_anlagen_teile SET spez1 = 'alt', spez2 = 'bleibt' WHERE anlage_id = ${id}`);
  await insert(db, 'vrk_anlagen_teile', { id: 9999, online_id: 9999, anlage_id: id });
  await insert(db, 'vrk_spezifikation_value_bauteile', { target_id: 9999, value: 'gone' });
  // entered for another record, under the id of one of the server's values
  await sql(`UPDATE vrk_spezifikation_value_anlagen SET target_id = 1000000, value = 'unsent'
    WHERE id = ${value.id}`);
  await insert(db, 'vrk_spezifikation_value_anlagen', { target_id: id, value: 'old' });

  expect(await refreshed('anlagen', id)).toBe('free');
  const [after, parts, , values, partValues] = await everything();
  expect(after.filter((row) => row['id'] !== id)).toEqual(before);
  expect(after.find((row) => row['id'] === id)).toEqual({
    ...anlage,
    online_id: id,
    // the call doesn't tell it, so it stays
    kostenstelle: '1110',
  });
  const remarks = ({ id, spez1, spez2 }: Record<string, unknown>) => [id, spez1, spez2];
  expect(parts.filter((row) => row['anlage_id'] === id).map(remarks)).toEqual(
    // the call doesn't tell the second one either, so it is missing where the component was
    teile.map((each, i) => [each.id, each.spez1, i ? 'bleibt' : '']),
  );
  const expected = server
    .rows('vrk_spezifikation_value_anlagen')
    .filter(({ target_id }) => target_id === id)
    .map((each) => each.value);
  const own = values.filter((row) => row['target_id'] === id).map((row) => row['value']);
  expect(own.sort()).toEqual(expected.sort());
  expect(values.map((row) => row['value'])).toContain('unsent');
  expect(partValues.map((row) => row['value'])).not.toContain('gone');
  expect(told).toEqual([]);
});

it('leaves a component where it was changed here, though others have moved it to the opened installation', async () => {
  const teile = server.rows('vrk_anlagen_teile');
  const next = teile.findIndex(({ anlage_id }, i) => teile[i - 1]?.anlage_id === anlage_id);
  const [changed, same] = teile.slice(next - 1);
  const from = changed.anlage_id;
  const to = server.rows('vrk_anlagen').find(({ id }) => id !== from)!.id;
  const call = await colleague(server);
  const moved = [changed, same].map((row) => ({ ...row, online_id: row.id, anlage_id: to }));
  await call('daUpload', { bauteile: moved });
  await TestBed.inject(ChangeMarks).mark('teile', changed.id, true, [
    { sql: `UPDATE vrk_anlagen_teile SET spez1 = 'Meine' WHERE id = ?`, parameters: [changed.id] },
  ]);
  const values = () =>
    sql(`SELECT * FROM vrk_spezifikation_value_bauteile WHERE target_id = ${changed.id}`);
  const before = await values();
  expect(before).not.toEqual([]);

  expect(await refreshed('anlagen', to)).toBe('free');
  const ids = [changed.id, same.id].join();
  const lying = await sql(`SELECT anlage_id FROM vrk_anlagen_teile WHERE id IN (${ids})`);
  expect(lying.map(({ anlage_id }) => anlage_id)).toEqual([from, to]);
  expect(await values()).toEqual(before);
});

it.each<[Fault['kind'], string]>([
  ['errorBefore', 'Interner Fehler'],
  ['emptyReply', 'Die Antwort des Servers war nicht lesbar'],
  ['loginPage', 'Die Antwort des Servers war nicht lesbar'],
  ['unknownToken', 'Ihre Anmeldung ist abgelaufen'],
])('keeps the copy of the device after %s', async (kind, reason) => {
  const before = await everything();
  const { id } = firstInstallation(server).anlage;
  server.fail('loadAnlageData', { kind });
  expect(await refreshed('anlagen', id)).toBe('failed');
  expect(told).toHaveLength(1);
  expect(told[0]).toContain('Überprüfung der Anlage nicht möglich');
  expect(told[0]).toContain(reason);

  server.fail('loadRaeumeData', { kind });
  expect(await refreshed('raeume', 2)).toBe('failed');
  expect(await everything()).toEqual(before);
});

describe('where no answer comes in time', () => {
  const ROOM = 2;
  const notes = () => sql("SELECT record_id FROM lokal_notes WHERE note = 'notLocked'");
  const name = async () =>
    (await sql(`SELECT bezeichnung FROM vrk_raumbuch WHERE id = ${ROOM}`))[0]?.['bezeichnung'];
  const asked = vi.fn<(what: string) => void>();
  const form = (untouched = true) => ({
    isOpen: () => true,
    untouched: () => untouched,
    renew: async (state: string) => asked(`renewed ${state}`),
    keep: (state: string) => asked(`kept ${state}`),
  });

  beforeEach(async () => {
    asked.mockClear();
    // from here on nobody waits
    server.fail('loadRaeumeData', { kind: 'cutRequest' });
    expect(await refreshed('raeume', ROOM)).toBe('offline');
    await sql(`UPDATE vrk_raumbuch SET bezeichnung = 'alt' WHERE id = ${ROOM}`);
    server.fail('loadRaeumeData', { kind: 'slow', ms: 300 });
  });
  afterEach(() => expect(told).toEqual([]));

  it('a record opens within two seconds, and at once until one has come', async () => {
    const time = async () => {
      const start = Date.now();
      expect(await refreshed('raeume', ROOM)).toBe('offline');
      return Date.now() - start;
    };
    expect(await time()).toBeLessThan(250);
    const { late } = await refresh.refresh('raeume', ROOM);
    await late!(form());
    server.fail('loadRaeumeData', { kind: 'noReply' });
    expect(await time()).toBeGreaterThan(1900);
  });

  it.each([
    ['is taken over by an untouched form', true, 0, 'renewed free', false],
    ['changes nothing under one with entries', false, 0, 'kept free', true],
    ['replaces nothing that was saved since', true, 1, 'kept free', true],
  ])('a late answer %s', async (_, untouched, in_bearbeitung, said, old) => {
    const { late } = await refresh.refresh('raeume', ROOM);
    expect(await notes()).toEqual([{ record_id: ROOM }]);
    await sql(`UPDATE vrk_raumbuch SET in_bearbeitung = ${in_bearbeitung} WHERE id = ${ROOM}`);
    await late!(form(untouched));
    expect(asked.mock.calls).toEqual([[said]]);
    expect((await name()) === 'alt').toBe(old);
    expect(await notes()).toHaveLength(old ? 1 : 0);
  });

  it('a record that is gone by then stays where something was entered', async () => {
    await sql(`UPDATE vrk_raumbuch SET id = 9999, online_id = 9999 WHERE id = ${ROOM}`);
    const { late } = await refresh.refresh('raeume', 9999);
    await late!(form(false));
    expect(await sql('SELECT id FROM vrk_raumbuch WHERE id = 9999')).toHaveLength(1);
    expect(asked.mock.calls).toEqual([['kept gone']]);
  });
});

it('takes away what the server no longer has', async () => {
  await insert(db, 'vrk_raumbuch', { id: 9999, online_id: 9999, geschoss: 1 });
  await insert(db, 'vrk_anlagen', { id: 9999, online_id: 9999 });
  await insert(db, 'vrk_anlagen_teile', { id: 9999, online_id: 9999, anlage_id: 9999 });

  expect(await refreshed('raeume', 9999)).toBe('gone');
  expect(await refreshed('anlagen', 9999)).toBe('gone');
  expect(told).toHaveLength(2);
  for (const table of ['vrk_raumbuch', 'vrk_anlagen', 'vrk_anlagen_teile'])
    expect(await sql(`SELECT id FROM ${table} WHERE id > 9000`)).toEqual([]);
});

it('takes null for an empty list, and no components without their installation', async () => {
  const { anlage, teile } = firstInstallation(server);
  const calls = TestBed.inject(Server);
  const answer = (reply: object) => vi.spyOn(calls, 'call').mockResolvedValueOnce(reply);
  const parts = () => sql(`SELECT id FROM vrk_anlagen_teile WHERE anlage_id = ${anlage.id}`);
  answer({ anlagen: [anlage], teile, speza: null, spezr: null });
  expect(await refreshed('anlagen', anlage.id)).toBe('free');
  expect(await parts()).toHaveLength(teile.length);
  answer({ anlagen: [], teile });
  expect(await refreshed('anlagen', anlage.id)).toBe('gone');
  expect(await parts()).toEqual([]);
});

it('tells that a room was archived meanwhile', async () => {
  const archived = server.rows('vrk_raumbuch').find(({ archiviert }) => archiviert)!;
  await sql(`UPDATE vrk_raumbuch SET archiviert = 0 WHERE id = ${archived.id}`);
  expect(await refreshed('raeume', archived.id)).toBe('archived');
  expect(told).toEqual(['Dieser Eintrag ist archiviert.']);
});

it.each([
  ['a marked installation', 'UPDATE vrk_anlagen SET in_bearbeitung = 1'],
  ['data collection', 'UPDATE vrk_objekte SET in_bearbeitung = 1'],
  ['an unsent component', 'UPDATE vrk_anlagen_teile SET online_id = 0'],
])('asks for nothing that would replace the work of %s', async (_, work) => {
  const { id } = firstInstallation(server).anlage;
  await sql(work);
  server.fail('loadAnlageData', { kind: 'errorBefore' });
  expect(await refreshed('anlagen', id)).toBe('free');
});

it('tells that somebody else edits the record', async () => {
  const store = TestBed.inject(Store);
  const mine = store.get('token')!;
  const connection = TestBed.inject(ServerConnection);
  const { token } = await connection.signIn(server.url, 'demo', md5('demodemo'));
  await store.set('token', token);
  await TestBed.inject(Locks).lock('raeume', [2]);
  expect(await refreshed('raeume', 2)).toBe('free');
  await store.set('token', mine);
  expect(await refreshed('raeume', 2)).toBe('inUse');
});
