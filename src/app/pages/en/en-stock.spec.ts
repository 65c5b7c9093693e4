import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../server/server';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { DbService } from '../../services/db/db.service';
import { OverlaysService } from '../../services/screen/overlays.service';
import { stockRows } from '../../services/transfer/download/stock-rows';
import { Stock } from '../../services/transfer/download/stock.service';
import { METER_STOCK as kind } from './en-stock';

let server: TrialServer;
let db: DbService;
let stock: Stock;
let told: string[];

beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
  stock = TestBed.inject(Stock);
  told = [];
  vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockImplementation(async (text) => {
    told.push(text);
  });
  await insert(db, 'vrk_objekte', { id: 1, kurzname: 'Schule' });
});
afterEach(() => server.close());

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
const calls = (name: string) => server.calls.filter(({ call }) => call === name).length;

it('brings all meters with ids of the device, by their paths, and takes them away unlocked', async () => {
  expect(await stock.download(kind)).toBe(true);
  const [first] = await sql(
    'SELECT * FROM vrk_energie WHERE objekt_id = 1 AND raum_id + anlage_id = 0',
  );
  expect(first).toMatchObject({ online: 0, bezeichnung2: 'Schule->Hauptwasserzähler' });
  const [{ lowest, count, fields }] = await sql(`SELECT min(id) AS lowest, count(*) AS count,
    (SELECT count(*) FROM vrk_energie_spez WHERE target_id >= 1000000) AS fields FROM vrk_energie`);
  const sent = server.rows('vrk_energie').length;
  expect([lowest, count, fields]).toEqual([1000000, sent, sent]);

  expect(await stock.goOnline(kind)).toBe(true);
  expect(await stock.isEmpty(kind)).toBe(true);
  expect(await sql('SELECT * FROM vrk_energie_spez')).toEqual([]);
  expect([calls('blockMstIds'), calls('setAppNull')]).toEqual([0, 0]);
});

it('leaves nothing of a stock that breaks while it is stored', async () => {
  await sql(`CREATE TRIGGER stop BEFORE INSERT ON vrk_energie_spez
    BEGIN SELECT raise(ABORT, 'kaputt'); END`);
  expect(await stock.download(kind)).toBe(false);
  expect(await stock.isEmpty(kind)).toBe(true);
  expect(told).toEqual([expect.stringContaining('kaputt')]);
});

it.each([
  ['changed', { online: 0, online_id: 5, in_bearbeitung: 1 }, 'zuerst', 0],
  ['new', { online: 1, online_id: 0, in_bearbeitung: 1 }, 'zuerst', 0],
  ['taken over, while its lock can not end', { online: 1, online_id: 5 }, 'gesperrt', 1],
])('stays offline with a meter that is %s', async (_, meter, reason, releases) => {
  await insert(db, 'vrk_energie', { online: 0, online_id: 4 }, meter);
  server.fail('setAppNull', { kind: 'errorBefore' });
  expect(await stock.goOnline(kind)).toBe(false);
  expect(told).toEqual([expect.stringContaining(reason)]);
  expect(await sql('SELECT id FROM vrk_energie')).toHaveLength(2);
  expect(calls('setAppNull')).toBe(releases);
});

it('stays offline with a reading that was typed when the app was ended', async () => {
  await insert(db, 'vrk_energie', { id: 7, online: 0, online_id: 4 });
  const form = { page: 'EnListePage', kind: 'energie', record_id: 7, name: 'Z-4711', hidden_at: 1 };
  const entries = JSON.stringify({ part: 'reading' });
  await insert(db, 'lokal_unfinished', { ...form, opened: '{}', entries });
  expect(await stock.goOnline(kind)).toBe(false);
  expect(told).toEqual([expect.stringContaining('Zählerstand: Z-4711')]);
  expect(await sql('SELECT id FROM vrk_energie')).toEqual([{ id: 7 }]);
});

it('ends the locks of meters that were taken over one by one before they go', async () => {
  await insert(db, 'vrk_energie', { online: 0, online_id: 4 }, { online: 1, online_id: 5 });
  expect(await stock.goOnline(kind)).toBe(true);
  expect(calls('setAppNull')).toBe(1);
  expect(await stock.isEmpty(kind)).toBe(true);
});

it.each([
  [{}, ['Büro', 'Übergabe_1', 'Übergabe 2']],
  [{ bezeichnung2: 'über' }, ['Übergabe_1', 'Übergabe 2']],
  [{ bezeichnung2: 'E_1' }, ['Übergabe_1']],
  [{ e_datensammler: '%' }, []],
  [{ objekt_id: 2, gebaeude_id: 3 }, ['Übergabe 2']],
  [{ changed: 1 }, ['Büro']],
])('narrows the list to %o', async (filter, expected) => {
  await insert(
    db,
    'vrk_energie',
    { bezeichnung2: 'Büro', objekt_id: 1, in_bearbeitung: 1 },
    { bezeichnung2: 'Übergabe_1', objekt_id: 2 },
    { bezeichnung2: 'Übergabe 2', objekt_id: 2, geb_id: 3 },
  );
  const none = { objekt_id: 0, gebaeude_id: 0, changed: 0 };
  const rows = await stockRows(db, kind, { ...none, ...filter });
  expect(rows.map(({ bezeichnung2 }) => bezeichnung2).sort()).toEqual(expected.sort());
});
