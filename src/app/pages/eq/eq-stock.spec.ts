import { TestBed } from '@angular/core/testing';

import { colleague } from '../../../../e2e/colleague';
import type { TrialServer } from '../../../../server/server';
import { locked } from '../../../testing/evaluations';
import { A } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { wanted } from '../../../testing/wanted';
import { DbService } from '../../services/db/db.service';
import { fetchEquipment } from '../../services/equipment/equipment-delivery';
import { OverlaysService } from '../../services/screen/overlays.service';
import { Server } from '../../services/server/call';
import { ToolsService } from '../../services/state/tools.service';
import { DownloadRoad } from '../../services/transfer/download/download-road.service';
import { NO_OBJECT, stockIsHere, stockRows } from '../../services/transfer/download/stock-rows';
import { Stock } from '../../services/transfer/download/stock.service';
import { unsentWork } from '../home/account/download/unsent-work';
import { KindUpload } from '../record/kind-upload.service';
import { storeRecord } from '../record/store-record';
import { EQUIPMENT_STOCK as kind } from './eq-stock';

let server: TrialServer;
let db: DbService;
let stock: Stock;
let told: string[];

beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
  stock = TestBed.inject(Stock);
  told = [];
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(overlays, 'presentAlert').mockImplementation(async (text) => void told.push(text));
});
afterEach(() => server.close());

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
const named = (name: string) =>
  server.rows('vrk_equipment').find(({ bezeichnung }) => bezeichnung === name)!;
const take = (...ids: number[]) =>
  TestBed.inject(DownloadRoad).take('eq', wanted(ids), () =>
    fetchEquipment(TestBed.inject(Server), ids),
  );

it('keeps the ids of the server, by which inventories name the items, and stays for these', async () => {
  expect(await stock.download(kind)).toBe(true);
  const [{ items, own }] = await sql(`SELECT count(*) AS items,
    sum(id = online_id AND online = 0) AS own FROM vrk_equipment`);
  expect([items, own]).toEqual([server.rows('vrk_equipment').length, items]);
  const [{ values }] = await sql(`SELECT count(*) AS "values" FROM vrk_equipment_spez
    WHERE target_id IN (SELECT id FROM vrk_equipment)`);
  expect(values).toBe(server.rows('vrk_equipment_spez').length);

  await insert(db, 'vrk_equipment_inventur', { id: 901 });
  expect(await stock.goOnline(kind)).toBe(false);
  expect(told).toEqual([expect.stringContaining('Inventuren')]);
  await sql('DELETE FROM vrk_equipment_inventur');
  expect(await stock.goOnline(kind)).toBe(true);
  expect(await stock.isEmpty(kind)).toBe(true);
});

/** As the form does it. */
async function change(id: number, entries: object): Promise<void> {
  const [item] = await sql(`SELECT * FROM vrk_equipment WHERE id = ${id}`);
  const row = { ...item, ...entries, in_bearbeitung: 1 } as never;
  await storeRecord(db, 'equipment', id, row);
}

it('keeps what went up in the stock, as the item that the server has', async () => {
  await stock.download(kind);
  const made = { rfid: 'E2NEU', barcode: '4-1', bezeichnung: 'Leiter', in_bearbeitung: 1 };
  await insert(db, 'vrk_equipment', { ...made, id: A, bilder: 1 });
  const beamer = named('Beamer');
  await change(beamer.id, { hersteller: 'Neu' });
  vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValue(true);
  await TestBed.inject(KindUpload).upload('equipment', [A, beamer.id]);

  const { id } = named('Leiter');
  const ladder = { id: A, online_id: id, online: 0, in_bearbeitung: 0, bilder: 0 };
  expect(await sql("SELECT * FROM vrk_equipment WHERE rfid = 'E2NEU'")).toMatchObject([ladder]);
  expect(await stockRows(db, kind, kind.filter)).toEqual([]);
  expect((await stockRows(db, kind)).filter(({ sent }) => !sent)).toEqual([]);
  expect(await unsentWork(db)).toEqual([]);

  // the stock may come once more
  expect(await stock.download(kind)).toBe(true);
  expect(await sql("SELECT * FROM vrk_equipment WHERE rfid = 'E2NEU'")).toMatchObject([ladder]);
  expect(await sql('SELECT id FROM vrk_equipment')).toHaveLength(
    server.rows('vrk_equipment').length,
  );

  server.fail('testConnection', { kind: 'cutReply' });
  expect(await stock.goOnline(kind)).toBe(false);
  expect(await stockIsHere(db, 'equipment')).toBe(true);
  expect(await stock.goOnline(kind)).toBe(true);
  expect(await stock.isEmpty(kind)).toBe(true);
});

it("replaces a colleague's changes of an item in the stock only when the user wants that", async () => {
  TestBed.inject(ToolsService).userId.set(1);
  await stock.download(kind);
  const [beamer, wall] = [named('Beamer'), named('Faltwand')];
  const ids = [beamer.id, wall.id];
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(overlays, 'confirm').mockResolvedValue(true);
  const asked = vi.spyOn(overlays, 'choose').mockResolvedValue(0);
  const upload = async () => {
    for (const id of ids) await change(id, { anmerkung: 'Meins' });
    await TestBed.inject(KindUpload).upload('equipment', ids);
  };
  const call = await colleague(server);
  await call('uploadEq', { eqs: [{ ...wall, online_id: wall.id, anmerkung: 'Klemmt' }] });
  await upload();
  // what went up from here before is no news
  await upload();
  expect([named('Beamer').anmerkung, named('Faltwand').anmerkung]).toEqual(['Meins', 'Klemmt']);
  for (const [text] of asked.mock.calls)
    expect(text).toMatch(
      /ersetzt es: Equipment Faltwand \(.+\): Anmerkung \(hier Meins, dort Klemmt\)$/,
    );
  expect(asked).toHaveBeenCalledTimes(2);
});

it('takes an item over once, locked, and leaves what was changed here or belongs to a colleague', async () => {
  const [beamer, blower] = [named('Beamer'), named('Laubbläser, bei Kollegen')];
  expect(await take(beamer.id, blower.id)).toBe(true);
  expect(told).toEqual([expect.stringContaining(`Nr. ${blower.id}`)]);
  expect(await sql('SELECT id, online_id, online, rfid FROM vrk_equipment')).toEqual([
    { id: A, online_id: beamer.id, online: 1, rfid: beamer.rfid },
  ]);
  expect(locked(server)).toEqual([`eq ${beamer.id}`]);

  await sql("UPDATE vrk_equipment SET bezeichnung = 'Neu', in_bearbeitung = 1");
  await take(beamer.id);
  expect(await sql('SELECT id, bezeichnung FROM vrk_equipment')).toEqual([
    { id: A, bezeichnung: 'Neu' },
  ]);
});

it('tells what belongs to no object from all', async () => {
  await insert(
    db,
    'vrk_equipment',
    { bezeichnung2: 'HQ->Beamer', objekt_id: 1 },
    { bezeichnung2: 'Koffer' },
  );
  const names = async (objekt_id: number) => {
    const rows = await stockRows(db, kind, { objekt_id, gebaeude_id: 0, changed: 0 });
    return rows.map(({ bezeichnung2 }) => bezeichnung2);
  };
  expect(await names(0)).toEqual(['HQ->Beamer', 'Koffer']);
  expect(await names(1)).toEqual(['HQ->Beamer']);
  expect(await names(NO_OBJECT)).toEqual(['Koffer']);
});
