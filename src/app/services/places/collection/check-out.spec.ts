import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { colleague } from '../../../../../e2e/colleague';
import type { TrialServer } from '../../../../../server/server';
import { downloadPlaces } from '../../../../testing/downloaded';
import { A, B } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { DbService } from '../../db/db.service';
import { OverlaysService } from '../../screen/overlays.service';
import { SharedService } from '../../state/shared.service';
import { CheckOut } from './check-out.service';

let server: TrialServer;
let db: DbService;
let checkOut: CheckOut;
let told: string[];
let objekte: { id: number; kurzname: string }[];
let call: Awaited<ReturnType<typeof colleague>>;

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  checkOut = TestBed.inject(CheckOut);
  told = [];
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(overlays, 'presentAlert').mockImplementation(async (text) => void told.push(text));
  await downloadPlaces(server, db);
  await sql("UPDATE vrk_raumbuch SET bezeichnung = 'alt'");
  objekte = server.rows('vrk_objekte').slice(0, 2);
  call = await colleague(server);
});
afterEach(() => server.close());

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
const out = async () =>
  (await sql('SELECT id FROM vrk_objekte WHERE in_bearbeitung = 1')).map(({ id }) => id);
const renewed = async () =>
  (await sql("SELECT DISTINCT objekt_id AS id FROM vrk_raumbuch WHERE bezeichnung <> 'alt'")).map(
    ({ id }) => id,
  );
/** Those that a colleague can't take out now. */
const held = async () => {
  const ids = objekte.map(({ id }) => id);
  return ((await call('checkSperrung', { data1: ids }, '&typ=objekt')) as string[]).map(Number);
};

it('takes objects out with all that lies in them, as the server has it now', async () => {
  const ids = objekte.map(({ id }) => id);
  expect(await checkOut.checkOut(objekte)).toBe(true);
  expect([told, await out(), await renewed(), await held()]).toEqual([[], ids, ids, ids]);
  const cached = TestBed.inject(SharedService).objekte();
  expect(cached.filter(({ in_bearbeitung }) => in_bearbeitung).length).toBe(2);
});

it('leaves all of them when somebody else works on one', async () => {
  await call('blockMstIds', { data1: [objekte[1].id] }, '&typ=objekt');
  expect(await checkOut.checkOut([objekte[0], { ...objekte[1], kurzname: 'A & <b>' }])).toBe(false);
  expect(told).toEqual([
    expect.stringMatching(/gerade bearbeitet:<br> - <b>A &amp; &lt;b&gt;<\/b><br>$/),
  ]);
  expect([await out(), await renewed(), await held()]).toEqual([[], [], []]);
});

it.each([
  ['checkSperrung', 'errorBefore', /^Interner Fehler$/],
  ['blockMstIds', 'cutReply', /^Es gibt keine Verbindung mit dem Server$/],
  ['objekinfoherunterladen', 'cutReply', /^Es gibt keine Verbindung mit dem Server$/],
  ['getSpezDA', 'errorBefore', /^Fehler beim Herunterladen der Spezifikationen: Interner Fehler$/],
] as const)('is as before after %s with %s, and the next try works', async (name, kind, text) => {
  server.fail(name, { kind });
  expect(await checkOut.checkOut(objekte)).toBe(false);
  expect(told).toEqual([expect.stringMatching(text)]);
  expect([await out(), await renewed(), await held()]).toEqual([[], [], []]);

  expect(await checkOut.checkOut(objekte)).toBe(true);
  expect([(await out()).length, (await renewed()).length]).toEqual([2, 2]);
});

it('can be tried again when the server could not release them either', async () => {
  server.fail('getSpezDA', { kind: 'errorBefore' });
  server.fail('setAppNull', { kind: 'errorBefore' });
  expect(await checkOut.checkOut(objekte)).toBe(false);
  expect(told).toEqual([expect.stringContaining('konnten nicht entsperrt werden')]);
  expect([await out(), (await held()).length]).toEqual([[], 2]);
  expect(await checkOut.checkOut(objekte)).toBe(true);
});

it('ends the locks that a broken check-out left behind, and no others', async () => {
  server.fail('getSpezDA', { kind: 'errorBefore' });
  server.fail('setAppNull', { kind: 'errorBefore' });
  await checkOut.checkOut([objekte[0]]);
  await checkOut.checkOut([objekte[1]]);
  expect((await held()).length).toBe(2);
  await checkOut.prepare();
  await vi.waitFor(async () => expect(await held()).toEqual([objekte[1].id]));
  expect(await out()).toEqual([objekte[1].id]);
});

it('names the objects whose work has to go up first', async () => {
  const [first, second, third, fourth] = server.rows('vrk_objekte');
  const room = { objekt_id: first.id, geschoss: 1, bezeichnung: 'Neu' };
  await insert(db, 'vrk_raumbuch', { ...room, id: A });
  await sql(`UPDATE vrk_anlagen SET in_bearbeitung = 1
    WHERE id = (SELECT min(id) FROM vrk_anlagen WHERE objekt_id = ${second.id})`);
  await insert(db, 'vrk_anlagen', { id: A, online_id: 9, objekt_id: third.id });
  await insert(db, 'vrk_anlagen_teile', { id: A, anlage_id: A });
  // older versions have marked floors, which go up with nothing
  await sql(`UPDATE vrk_raumbuch SET in_bearbeitung = 1
    WHERE geschoss = 0 AND objekt_id = ${fourth.id}`);
  // it was made for a room that was never saved
  await insert(db, 'vrk_raumbuch', { id: B, objekt_id: fourth.id, bezeichnung: 'Keller' });
  const values = () => sql('SELECT * FROM vrk_spezifikation_value_anlagen');
  const before = await values();
  expect(await checkOut.prepare()).toEqual(new Set([first.id, second.id, third.id]));
  // the registers show them, also without a network
  expect(await values()).toEqual(before);

  server.fail('testConnection', { kind: 'unknownToken' });
  expect(await checkOut.prepare()).toBeUndefined();
  expect(told).toEqual([expect.stringContaining('Anmeldung ist abgelaufen')]);
});
