import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../server/server';
import { answering } from '../../../testing/answers';
import { downloadPlaces } from '../../../testing/downloaded';
import { A, addPhoto } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { listening } from '../../../testing/told';
import { wanted } from '../../../testing/wanted';
import { Files } from '../../platform/files';
import { DbService } from '../../services/db/db.service';
import { ElementDeletion } from '../../services/elements/delete.service';
import { fetchInventories } from '../../services/inventories/delivery';
import { type CountedItem, marked, NO_RUN, type Run } from '../../services/inventories/run';
import { itemsIn, placePath, saveCount } from '../../services/inventories/stored-run';
import { getsummary } from '../../services/inventories/stored-summary';
import { NOWHERE } from '../../services/places/place';
import { OverlaysService } from '../../services/screen/overlays.service';
import { Server } from '../../services/server/call';
import { DownloadRoad } from '../../services/transfer/download/download-road.service';
import { InventoryUpload } from './inventory-upload.service';
import { localInventories } from './inventur-data';

let server: TrialServer;
let db: DbService;
let told: string[];

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  told = [];
  const overlays = TestBed.inject(OverlaysService);
  listening(told);
  answering();
  vi.spyOn(overlays, 'confirm').mockResolvedValue(true);
  await downloadPlaces(server, db);
  const stock = server.rows('vrk_equipment');
  await insert(
    db,
    'vrk_equipment',
    ...stock.map((row) => ({ ...row, online_id: row.id, online: 0 })),
  );
});
afterEach(() => server.close());

const rows = async <T = Record<string, unknown>>(sql: string) =>
  (await db.query<T>({ sql, parameters: [] })).rows;
const calls = (name: string) => server.calls.filter(({ call }) => call === name).length;
const inventoryOf = (name: string) => {
  const found = server.rows('vrk_equipment_inventur').find((each) => each.bezeichnung === name)!;
  return { ...found, online_id: found.id };
};
const itemOf = (name: string) =>
  server.rows('vrk_equipment').find((each) => each.bezeichnung === name)!;
const placeOf = (
  item: Pick<CountedItem, 'objekt_id' | 'gebaeude_id' | 'geschoss' | 'raum_id'>,
) => ({
  objekt_id: item.objekt_id,
  geb_id: item.gebaeude_id,
  etage_id: item.geschoss,
  raum_id: item.raum_id,
});
const download = (...ids: number[]) =>
  TestBed.inject(DownloadRoad).take('inventur', wanted(ids), () =>
    fetchInventories(TestBed.inject(Server), ids),
  );
const upload = (...ids: number[]) => TestBed.inject(InventoryUpload).upload(ids);
const results = (id: number) =>
  rows(`SELECT * FROM vrk_equipment_inventur_detail WHERE inventur_id = ${id}`);

/** Counts the place, where the items with these ids are there. */
async function count(inventory: ReturnType<typeof inventoryOf>, place = NOWHERE, ...ids: number[]) {
  const where = { ...place, objekt_id: inventory.objekt_id };
  let run: Run = { ...NO_RUN, items: await itemsIn(db, inventory, where) };
  for (const id of ids) run = marked(run, id, true);
  await saveCount(db, inventory, where, run.items, 4);
  return run.items;
}

it('stores an inventory with its results or not at all, and keeps what was counted here', async () => {
  const school = inventoryOf('Inventur Grundschule');
  await rows(`CREATE TRIGGER stop BEFORE INSERT ON vrk_equipment_inventur_detail
    WHEN NEW.equipment_id = ${itemOf('Mikroskop').id} BEGIN SELECT raise(ABORT, 'kaputt'); END`);
  expect(await download(school.id)).toBe(false);
  expect(told).toEqual(['Die Information wurde nicht gespeichert: kaputt']);
  expect(await rows('SELECT * FROM vrk_equipment_inventur')).toEqual([]);
  expect(await results(school.id)).toEqual([]);

  await rows('DROP TRIGGER stop');
  expect(await download(school.id)).toBe(true);
  const all = await results(school.id);
  expect(all).toHaveLength(school.nok);
  await count(school, NOWHERE, itemOf('Beamer').id);
  expect(await download(school.id)).toBe(true);
  expect(await rows('SELECT ok, nok FROM vrk_equipment_inventur')).toEqual([
    { ok: 1, nok: school.nok - 1 },
  ]);
});

it('tells items apart that were made here, and sends them before their inventory', async () => {
  const school = inventoryOf('Inventur Grundschule');
  await download(school.id);
  const { objekt_id, gebaeude_id, geschoss, raum_id } = itemOf('Beamer');
  const place = { objekt_id, gebaeude_id, geschoss, raum_id, in_bearbeitung: 1 };
  await insert(
    db,
    'vrk_equipment',
    { ...place, id: A, bezeichnung: 'neu' },
    { ...place, id: A + 1, bezeichnung: 'auch neu' },
    { ...place, id: A + 2, bezeichnung: 'verworfen' },
  );
  await count(school, placeOf(place), A, A + 2);
  const found = (await itemsIn(db, school, placeOf(place))).filter(({ vorhanden }) => vorhanden);
  expect(found.map(({ id }) => id)).toEqual([A, A + 2]);
  const { gebaeude } = await getsummary(db, school);
  expect(gebaeude.reduce((sum, { ok }) => sum + ok, 0)).toBe(2);

  await TestBed.inject(ElementDeletion).deleteRecords('equipment', [A + 2]);
  expect((await results(school.id)).some((row) => row['equipment_id'] === A + 2)).toBe(false);
  expect(await rows('SELECT ok FROM vrk_equipment_inventur')).toEqual([{ ok: 1 }]);

  server.fail('uploadEq', { kind: 'skips', id: A + 1 });
  await upload(school.id);
  expect(told.pop()).toContain('auch neu');
  // no results went up without it, so nobody else may count yet
  expect([calls('uploadInventur'), calls('setAppNull')]).toEqual([0, 0]);
  await upload(school.id);
  const counted = server
    .rows('vrk_equipment_inventur_detail')
    .filter((row) => row.inventur_id === school.id);
  expect(counted.filter((row) => row.vorhanden).map((row) => row.equipment_id)).toEqual([
    itemOf('neu').id,
  ]);
  expect(counted.some((row) => row.equipment_id === itemOf('auch neu').id)).toBe(true);
  expect(await rows('SELECT * FROM vrk_equipment_inventur_detail')).toEqual([]);
  expect(await rows(`SELECT online_id FROM vrk_equipment WHERE id = ${A}`)).toEqual([
    { online_id: itemOf('neu').id },
  ]);
});

it('stores one result for each item, and leaves alone what it does not count', async () => {
  const hall = inventoryOf("Inventur Rathaus 'Räume'");
  await download(hall.id);
  const printer = itemOf('Drucker');
  const unknown = { equipment_id: 2999, bemerkung: "Wird ausgemustert, siehe 'Liste'" };
  await rows(`UPDATE vrk_equipment_inventur_detail SET bemerkung = 'wackelt'
    WHERE equipment_id = ${printer.id}`);
  // the printer was taken to the place of the monitor
  const next = itemOf('Monitor');
  const items = await itemsIn(db, hall, placeOf(next));
  const [strayed] = (await itemsIn(db, hall, placeOf(printer))).filter(
    ({ id }) => id === printer.id,
  );
  const { objekt_id, gebaeude_id, geschoss, raum_id } = next;
  const moved = { ...strayed, objekt_id, gebaeude_id, geschoss, raum_id };
  await saveCount(db, hall, placeOf(next), [...items, moved], 4);

  const all = await results(hall.id);
  expect(all.filter((row) => row['equipment_id'] === printer.id)).toMatchObject([
    { raum_id, vorhanden: 1, bemerkung: 'wackelt', bearbeiter: 4 },
  ]);
  expect(all).toContainEqual(expect.objectContaining(unknown));
  // an interrupted count goes on with it, whatever its form says
  const again = await itemsIn(db, hall, placeOf(next));
  expect(again.find(({ id }) => id === printer.id)).toMatchObject({ raum_id, vorhanden: true });

  // it is missing where it belongs, and was found all the same
  await count(hall, placeOf(printer));
  const last = await results(hall.id);
  expect(last).toContainEqual(expect.objectContaining(unknown));
  expect(last.filter((row) => row['equipment_id'] === printer.id)).toMatchObject([
    { raum_id, vorhanden: 1 },
  ]);
});

it('sends what others have counted meanwhile with what was counted here', async () => {
  const school = inventoryOf('Inventur Grundschule');
  await download(school.id);
  const stored = await rows('SELECT * FROM vrk_equipment_inventur_detail');
  const [beamer, microscope] = [itemOf('Beamer'), itemOf('Mikroskop')];
  await count(school, placeOf(beamer), beamer.id);
  await upload(school.id);

  // a second device of the same user, which had the inventory before and counts the whole object
  await insert(db, 'vrk_equipment_inventur', school);
  await insert(db, 'vrk_equipment_inventur_detail', ...(stored as object[]));
  await count(school, NOWHERE, microscope.id);
  await upload(school.id);
  const found = server
    .rows('vrk_equipment_inventur_detail')
    .filter((row) => row.inventur_id === school.id && row.vorhanden);
  expect(found.map((row) => row.equipment_id).sort()).toEqual([beamer.id, microscope.id]);
  expect(inventoryOf('Inventur Grundschule')).toMatchObject({ ok: 2, nok: school.nok - 2 });

  // whoever finds it gone says so
  await download(school.id);
  const place = { ...NOWHERE, objekt_id: school.objekt_id };
  const items = await itemsIn(db, school, place);
  const { items: now } = marked({ ...NO_RUN, items }, beamer.id, false);
  await saveCount(db, school, place, now, 4);
  await saveCount(db, school, place, now, 4);
  await upload(school.id);
  expect(inventoryOf('Inventur Grundschule')).toMatchObject({ ok: 1 });
});

it('lists, counts and sends an inventory of an object that the account lacks', async () => {
  await rows('DELETE FROM vrk_objekte');
  const school = inventoryOf('Inventur Grundschule');
  await download(school.id);
  const [row] = await localInventories(db);
  expect(await placePath(db, NOWHERE, row.oname, 'Alle')).toBe('Alle');
  await count(school, NOWHERE, itemOf('Beamer').id);
  await upload(school.id);
  expect(inventoryOf('Inventur Grundschule')).toMatchObject({ ok: 1 });
  expect(await localInventories(db)).toEqual([]);
});

it('keeps an inventory that is not confirmed, with its lock', async () => {
  const ids = ['Inventur Grundschule', 'Inventur Turnhalle'].map((name) => inventoryOf(name).id);
  await download(...ids);
  server.fail('uploadInventur', { kind: 'skips', id: ids[0] });
  await upload(...ids);
  expect(told.pop()).toContain('Inventur Grundschule');
  expect(await rows('SELECT id FROM vrk_equipment_inventur')).toEqual([{ id: ids[0] }]);
  const held = server.rows('server_locks' as never) as { kind: string; record_id: number }[];
  expect(held.filter(({ kind }) => kind === 'inventur').map((row) => row.record_id)).toContain(
    ids[0],
  );
});

it('goes up where nobody has counted yet, but not where the server says nothing of it', async () => {
  const ids = ['Inventur Grundschule', 'Inventur Turnhalle'].map((name) => inventoryOf(name).id);
  await download(...ids);
  await rows(`UPDATE vrk_equipment_inventur SET id = 99, online_id = 99 WHERE id = ${ids[1]}`);
  server.fail('downloadInventur', { kind: 'lacks', part: 'datainventurdetail' });
  await upload(ids[0], 99);
  expect(told.pop()).toContain('Inventur Turnhalle');
  expect(await rows('SELECT id FROM vrk_equipment_inventur')).toEqual([{ id: 99 }]);

  server.fail('downloadInventur', { kind: 'lacks', part: 'datainventur' });
  await upload(99);
  expect(calls('uploadInventur')).toBe(1);
});

it('sends the photos of its items with the second try', async () => {
  const school = inventoryOf('Inventur Grundschule');
  await download(school.id);
  const beamer = itemOf('Beamer');
  const { objekt_id, gebaeude_id, geschoss, raum_id } = beamer;
  const made = { objekt_id, gebaeude_id, geschoss, raum_id, in_bearbeitung: 1 };
  await insert(db, 'vrk_equipment', { ...made, id: A, bezeichnung: 'neu' });
  await count(school, placeOf(beamer), A, beamer.id);
  await rows(`UPDATE vrk_equipment SET in_bearbeitung = 1 WHERE id = ${beamer.id}`);
  const files = TestBed.inject(Files);
  for (const id of [A, beamer.id]) await addPhoto(db, files, 'eqbilder', id);

  server.fail('uploadInventur', { kind: 'errorBefore' });
  await upload(school.id);
  expect(server.photos()).toEqual([]);
  const sent = calls('uploadEq');
  await upload(school.id);
  expect(server.photos()).toHaveLength(2);
  expect([calls('uploadEq'), await rows('SELECT * FROM bilder_protokoll')]).toEqual([sent, []]);
});

it('keeps an inventory with a place that the server does not know', async () => {
  const school = inventoryOf('Inventur Grundschule');
  await download(school.id);
  await insert(db, 'vrk_raumbuch', { id: A, online_id: 0, bezeichnung: 'neuer Raum' });
  await rows(`UPDATE vrk_equipment_inventur_detail SET raum_id = ${A} WHERE rowid IN
    (SELECT min(id) FROM vrk_equipment_inventur_detail)`);
  await upload(school.id);
  expect(told.pop()).toContain(
    'Der Ort dazu ist noch nicht hochgeladen: Inventur Inventur Grundschule',
  );
  expect(calls('uploadInventur')).toBe(0);
});
