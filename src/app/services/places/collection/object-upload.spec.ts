import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { colleague } from '../../../../../e2e/colleague';
import type { TrialServer } from '../../../../../server/server';
import { answering } from '../../../../testing/answers';
import { A, addPhoto, B, C, insertPlaces } from '../../../../testing/places';
import { danglingReferences } from '../../../../testing/references';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { listening } from '../../../../testing/told';
import { Files } from '../../../platform/files';
import { Store } from '../../../platform/store';
import { DbService } from '../../db/db.service';
import { addNotes } from '../../elements/notes';
import { OverlaysService } from '../../screen/overlays.service';
import { Locks } from '../../server/locks';
import { ToolsService } from '../../state/tools.service';
import { UpdateRun } from '../sync/update-run.service';
import { getUploadTasks } from './object-data';
import { ObjectUpload } from './object-upload.service';

let server: TrialServer;
let db: DbService;
let upload: ObjectUpload;
let asked: string[];
let answer: boolean;
let told: string[];

/** An object that was made on this device, with all that lies in it, and a defect. */
beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  upload = TestBed.inject(ObjectUpload);
  [asked, told] = [[], []];
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(overlays, 'confirm').mockImplementation(async (text) => asked.push(text) > 0 && answer);
  answering(undefined, asked);
  listening(told);
  await insertPlaces(db);
  await insert(db, 'vrk_mangel', { id: A, objekt_id: A, raum_id: B, bezeichnung: 'Riss' });
});
afterEach(async () => {
  expect(await danglingReferences(db)).toEqual([]);
  await server.close();
});

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
const out = () => sql('SELECT id FROM vrk_objekte WHERE in_bearbeitung = 1');
const calls = () =>
  server.calls.map(({ call }) => call).filter((call) => call !== 'testConnection');
const named = (name: string) =>
  server.rows('vrk_raumbuch').filter(({ bezeichnung }) => bezeichnung === name);

it('counts a step for each kind in an object', async () => {
  expect(await getUploadTasks(db, A)).toBe(6);
  expect(await getUploadTasks(db, 7)).toBe(1);
});

it('sends all of an object before its defects, and gives it back', async () => {
  const files = TestBed.inject(Files);
  const store = TestBed.inject(Store);
  await store.set('defaultobjektid', `${A}`);
  await addPhoto(db, files, 'raeume', B);
  await addPhoto(db, files, 'mglbilder', A);
  const earlier = { objekt_id: 1, onlineid: 3, tosend: 1, fname: 'earlier.jpg' };
  await addPhoto(db, files, 'anlagen', 3, earlier);
  // taken over from the server, and locked there
  const known = { id: B, online_id: 1, objekt_id: A, bezeichnung: 'Rost' };
  await insert(db, 'vrk_mangel', known);
  await TestBed.inject(Locks).lock('mgl', [1]);
  // of an assessment that has yet to go up
  await insert(db, 'vrk_zustandsbewertung', { zb_id: A, objekt_id: A });
  await insert(db, 'vrk_mangel', { id: C, objekt_id: A, zb_id: A, bezeichnung: 'Moos' });

  const id = await upload.upload(A);
  const object = server.rows('vrk_objekte').at(-1)!;
  expect([object.kurzname, object.id]).toEqual(['OH', id]);
  expect([asked, told]).toEqual([[], ['1 Eintrag ist hochgeladen.']]);
  expect(calls().slice(2)).toEqual([
    ...['daUpload', 'blockMstIds', 'daUpload', 'daUpload', 'daUpload', 'daUpload'],
    ...['uploadmst', 'setAppNull', 'setAppNull', 'uploaddatei', 'uploaddatei', 'uploaddatei'],
  ]);
  const [room] = named('Heizung');
  const defects = server.rows('vrk_mangel');
  const riss = { bezeichnung: 'Riss', objekt_id: id, raum_id: room.id };
  expect(defects.at(-1)).toMatchObject(riss);
  expect(defects[0]).toMatchObject({ id: 1, bezeichnung: 'Rost', objekt_id: id });
  const call = await colleague(server);
  expect(await call('checkSperrung', { data1: [1] }, '&typ=mgl')).toEqual([]);

  expect([await out(), store.get('defaultobjektid')]).toEqual([[], '0']);
  expect(TestBed.inject(ToolsService).DefaultObjektId()).toBe(0);
  expect(await sql('SELECT bezeichnung FROM vrk_mangel')).toEqual([{ bezeichnung: 'Moos' }]);
  // the registers show it
  const values = await sql('SELECT target_id, value FROM vrk_spezifikation_value_raum');
  expect(values).toEqual([{ target_id: named('Flur')[0].id, value: 'raum' }]);
  expect(await sql('SELECT * FROM vrk_raumbuch WHERE in_bearbeitung = 1')).toEqual([]);
});

it('goes on under the new id after it broke between the object and its rooms', async () => {
  // object and building go well
  server.fail('daUpload', { kind: 'errorBefore', after: 2 });
  const id = await upload.upload(A);
  expect(told).toEqual([expect.stringMatching(/^Die Einträge sind noch auf dem.*Interner Fehler/)]);
  expect(await out()).toEqual([{ id }]);
  expect(calls()).not.toContain('setAppNull');

  answer = true;
  expect(await upload.upload(id)).toBe(id);
  // the server could have stored them all the same
  expect(asked).toEqual([expect.stringMatching(/keine klare Antwort.*: Raum Flur, Raum Heizung/)]);
  expect(told[1]).toBe('1 Eintrag ist hochgeladen.');
  expect([await out(), named('Heizung').length]).toEqual([[], 1]);
  // what was typed into the fields went along
  expect(server.rows('vrk_spezifikation_value_raum').at(-1)?.value).toBe('raum');
});

it.each([
  ['the upload of the object alone', () => upload.upload(A)],
  [
    'a synchronisation',
    () =>
      TestBed.inject(UpdateRun)
        .problems()
        .catch(() => ''),
  ],
])('keeps a new object from others after %s, until its rooms are there too', async (_, first) => {
  server.fail('daUpload', { kind: 'cutRequest', after: 1 });
  await first();
  const { id } = server.rows('vrk_objekte').at(-1)!;
  const call = await colleague(server);
  expect(await call('checkSperrung', { data1: [id] }, '&typ=objekt')).toEqual([`${id}`]);
});

it('knows again what the server has stored without a word', async () => {
  let id = A;
  // buildings, rooms, installations, components: each time all before them are there already
  for (const after of [1, 2, 3, 4]) {
    server.fail('daUpload', { kind: 'cutReply', after });
    id = await upload.upload(id);
  }
  await upload.upload(id);
  expect([asked, await out(), named('Keller').length]).toEqual([[], [], 1]);
  const [floor] = named('Keller');
  expect(named('Heizung')).toMatchObject([{ geschoss: floor.id, ks: 7 }]);
  const plant = server.rows('vrk_anlagen').filter(({ name }) => name === 'Kessel');
  expect(plant).toMatchObject([{ raum_id: named('Heizung')[0].id }]);
  const parts = server
    .rows('vrk_anlagen_teile')
    .filter(({ anlage_id }) => anlage_id === plant[0].id);
  expect(parts.length).toBe(1);
  expect(server.rows('vrk_spezifikation_value_raum').at(-1)?.value).toBe('raum');
});

it.each([
  ['defects', 0, /^1 Eintrag ist hochgeladen.*Die Mängel sind für andere noch gesperrt/],
  ['object', 1, /^1 Eintrag ist hochgeladen.<br><br>Die Objekte konnten nicht entsperrt werden/],
])('is done when only the locks of its %s could not be ended', async (_, after, text) => {
  server.fail('setAppNull', { kind: 'cutReply', after });
  await upload.upload(A);
  // otherwise the next upload would bring the old copy over what a colleague has changed since
  expect([await out(), told]).toEqual([[], [expect.stringMatching(text)]]);
  expect(await sql('SELECT typ FROM lokal_locks')).toEqual([{ typ: after ? 'objekt' : 'mgl' }]);
});

it('stops at an object that the reply does not name', async () => {
  server.fail('daUpload', { kind: 'omits', id: A });
  expect(await upload.upload(A)).toBe(A);
  expect(told).toEqual([expect.stringMatching(/^Die Einträge sind noch.*: Objekt OH$/)]);
  expect(calls().slice(1)).toEqual(['daUpload']);
  expect(await out()).toEqual([{ id: A }]);
});

it.each([
  ['yes', [], [{ bezeichnung: 'Heizung' }]],
  ['no', [{ kurzname: 'OH' }], []],
])('asks whether to release it without a room: %s', async (word, editing, marked) => {
  answer = word === 'yes';
  server.fail('daUpload', { kind: 'skips', id: B, after: 2 });
  await upload.upload(A);
  expect(asked).toEqual([
    expect.stringMatching(/: Raum Heizung.*<br><br>Objekt trotzdem freigeben/),
  ]);
  expect(told).toEqual([expect.stringMatching(/hochgeladen. Was fehlt, ist noch auf dem Gerät.$/)]);
  expect(await sql('SELECT kurzname FROM vrk_objekte WHERE in_bearbeitung = 1')).toEqual(editing);
  // the register of rooms shows it then
  const rooms = 'SELECT bezeichnung FROM vrk_raumbuch WHERE in_bearbeitung = 1';
  expect(await sql(rooms)).toEqual(marked);
});

it('goes without a room that the user leaves here, and asks before it is given back', async () => {
  answer = false;
  server.fail('daUpload', { kind: 'skips', id: B, after: 2 });
  const id = await upload.upload(A);
  answering(() => 'hier lassen', asked);
  await sql("UPDATE vrk_raumbuch SET bezeichnung = 'Diele' WHERE bezeichnung = 'Flur'");
  await upload.upload(id);
  expect(asked.slice(1)).toEqual([
    expect.stringMatching(/keine klare Antwort.*: Raum Heizung$/),
    expect.stringMatching(/Hier bleibt: Raum Heizung<br><br>Objekt trotzdem freigeben/),
  ]);
  expect([named('Diele').length, named('Heizung').length]).toEqual([1, 0]);
  expect(await out()).toEqual([{ id }]);
});

it('leaves a mark on all that the server did not take, or no list would show it', async () => {
  answer = true;
  const marked = async () => {
    const { rows } = await db.query<{ bezeichnung: string }>({
      sql: 'SELECT bezeichnung FROM vrk_raumbuch WHERE in_bearbeitung = 1 ORDER BY bezeichnung',
      parameters: [],
    });
    return rows.map(({ bezeichnung }) => bezeichnung);
  };
  // there its rooms name a floor that doesn't exist
  server.fail('daUpload', { kind: 'skips', id: C, after: 2 });
  const id = await upload.upload(A);
  expect([await out(), await marked()]).toEqual([[], ['Flur', 'Heizung']]);

  // the server has this room, but not its new name
  await sql('UPDATE vrk_objekte SET in_bearbeitung = 1');
  await sql('UPDATE vrk_raumbuch SET in_bearbeitung = 0');
  const [room] = await sql("SELECT id FROM vrk_raumbuch WHERE bezeichnung = 'Flur'");
  await sql(`UPDATE vrk_raumbuch SET bezeichnung = 'Diele' WHERE id = ${room['id']}`);
  server.fail('daUpload', { kind: 'skips', id: Number(room['id']) });
  await upload.upload(id);
  expect([await out(), await marked()]).toEqual([[], ['Diele']]);
});

it('asks before its defects take the place of what a colleague has changed since', async () => {
  await insert(db, 'vrk_mangel', { id: B, online_id: 1, objekt_id: A, bezeichnung: 'Rost' });
  await db.query(addNotes('notLocked', 'mangel', [B]));
  await upload.upload(A);
  expect(asked).toEqual([expect.stringMatching(/gilt nur Ihr Stand: Mangel Rost$/)]);
});

it('asks before a room takes the place of one that a colleague can have made', async () => {
  server.fail('daUpload', { kind: 'cutRequest', after: 2 });
  const id = await upload.upload(A);
  // a backup has brought it back
  await db.query(addNotes('notLocked', 'objekte', [id]));
  const [floor] = await sql("SELECT * FROM vrk_raumbuch WHERE bezeichnung = 'Keller'");
  await (
    await colleague(server)
  )('daUpload', { raume: [{ ...floor, flaeche: 99 }] });
  answering(() => 'hier lassen', asked);
  await upload.upload(id);
  expect(asked[0]).toMatch(/An derselben Stelle .*: Etage Keller</);
  expect(named('Keller')).toMatchObject([{ flaeche: 99 }]);
});
