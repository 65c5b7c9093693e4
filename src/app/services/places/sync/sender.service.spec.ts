import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../../server/server';
import { A, addPhoto, B, C, insertPlaces } from '../../../../testing/places';
import { danglingReferences } from '../../../../testing/references';
import { insert, row } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { Files } from '../../../platform/files';
import { Engine } from '../../../platform/sqlite/engine';
import { DbService } from '../../db/db.service';
import type { Row, TableName } from '../../db/schema';
import { insertMany } from '../../db/statements';
import { PLACE_KINDS, type PlaceKind, PLACES } from '../../elements/kinds';
import { addNotes } from '../../elements/notes';
import { Server } from '../../server/call';
import { UploadResults } from '../../transfer/upload/upload-results';
import { PlaceSender } from './sender.service';
import { UpdateRun } from './update-run.service';

let server: TrialServer;
let db: DbService;
let files: Files;
let upload: PlaceSender;

beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
  files = TestBed.inject(Files);
  upload = TestBed.inject(PlaceSender);
  await insertPlaces(db);
});
afterEach(async () => {
  expect(await danglingReferences(db)).toEqual([]);
  await server.close();
});

const all = async <T extends TableName>(table: T) =>
  (await db.query<Row<T>>({ sql: `SELECT * FROM ${table} ORDER BY 1`, parameters: [] })).rows;
const sql = (text: string) => db.query({ sql: text, parameters: [] });

/** What somebody does on the device while the next request is on its way. */
function meanwhile(work: () => Promise<unknown>): void {
  const gateway = TestBed.inject(Server);
  const call = gateway.call.bind(gateway);
  vi.spyOn(gateway, 'call').mockImplementationOnce(async (...args) => {
    const reply = await call(...args);
    await work();
    return reply;
  });
}

it('sends first where an installation stands, and is done with it', async () => {
  await addPhoto(db, files, 'anlagen', A);
  await sql('UPDATE vrk_anlagen SET in_bearbeitung = 1, bilder = 1');
  const [{ neuID }] = await upload.send('anlagen', [A], { mark: 0 });

  const [building] = await all('vrk_raumbuch_gebaeude');
  const stored = server.rows('vrk_anlagen').find(({ id }) => id === neuID);
  const [, room] = await all('vrk_raumbuch');
  const place = { geb_id: building.id, raum_id: room.id, objekt_id: building.objekt_id };
  expect(stored).toMatchObject(place);
  expect(server.rows('vrk_raumbuch').find(({ id }) => id === room.id)?.geschoss).toBe(
    room.geschoss,
  );

  const done = { id: neuID, online_id: neuID, in_bearbeitung: 0, bilder: 0 };
  expect(await all('vrk_anlagen')).toMatchObject([{ ...place, ...done }]);
  // its object is still out
  expect(await all('vrk_spezifikation_value_anlagen')).toMatchObject([{ target_id: neuID }]);
  // the photo waits where it is
  const photo = { lokalid: A, onlineid: neuID, tosend: 1, pfad: `Tarvo/anlagen/a${A}` };
  expect(await all('bilder_protokoll')).toMatchObject([photo]);
});

describe('after the server was restored, it gives ids that others here had', () => {
  /** What was made there after the backup: here it still has the id that comes next. */
  async function lost(kind: PlaceKind, given: object = {}): Promise<number> {
    const table = PLACES[kind].table as 'vrk_raumbuch';
    const id = Math.max(...server.rows(table).map((each) => each.id)) + 1;
    await insert(db, table, { ...given, id, online_id: id });
    return id;
  }
  const updaten = () => TestBed.inject(UpdateRun).DBUpdaten(new UploadResults());

  it('and mere copies go', async () => {
    const tables = PLACE_KINDS.map((kind) => PLACES[kind].table as 'vrk_raumbuch');
    const count = async () => (await Promise.all(tables.map(all))).map(({ length }) => length);
    const before = await count();
    for (const kind of PLACE_KINDS)
      // the server couldn't be asked for it
      await db.query(addNotes('notLocked', kind, [await lost(kind)]));
    await updaten();
    expect(await count()).toEqual(before);
  });

  it('and what work hangs on goes up once more, with that work', async () => {
    await insert(db, 'vrk_objekte', { id: 1, online_id: 1 });
    const id = await lost('anlagen', { objekt_id: 1, name: 'lost' });
    await insert(db, 'vrk_stoerung', { anlage_id: id });
    await addPhoto(db, files, 'anlagen', id, { onlineid: id, tosend: 1, fname: 'lost.jpg' });
    await addPhoto(db, files, 'anlagen', A, { fname: 'new.jpg' });
    await upload.send('anlagen', [A], { tosend: false, mark: 0 });

    const [{ name }, old] = await all('vrk_anlagen');
    expect([name, old.name, old.online_id]).toEqual(['Kessel', 'lost', 0]);
    expect(await all('vrk_stoerung')).toMatchObject([{ anlage_id: old.id }]);
    expect(await all('bilder_protokoll')).toMatchObject([
      { lokalid: old.id, onlineid: 0, tosend: 0 },
      { lokalid: id, onlineid: id },
    ]);
    const photos = [old.id, id].map((each) => files.list(`Tarvo/anlagen/a${each}`));
    expect(await Promise.all(photos)).toMatchObject([
      [{ name: 'lost.jpg' }],
      [{ name: 'new.jpg' }],
    ]);

    await updaten();
    expect(server.rows('vrk_anlagen').at(-1)?.name).toBe('lost');
  });

  it('and a new room stays on its floor', async () => {
    await insert(db, 'vrk_objekte', { id: 1, online_id: 1 });
    const floor = await lost('raeume', { objekt_id: 1, bezeichnung: 'lost' });
    await sql(`UPDATE vrk_raumbuch SET geschoss = ${floor} WHERE id = ${A}`);
    await updaten();
    await updaten();
    const rooms = server.rows('vrk_raumbuch');
    const room = rooms.find(({ bezeichnung }) => bezeichnung === 'Flur');
    expect(rooms.find(({ id }) => id === room?.geschoss)?.bezeichnung).toBe('lost');
  });

  it('and an object goes up once more with all that lies in it', async () => {
    const objekt_id = await lost('objekte');
    await insert(db, 'vrk_raumbuch', { id: 7, online_id: 7, objekt_id, bezeichnung: 'lost' });
    const [theirs] = server.rows('vrk_raumbuch').filter(({ id }) => id === 7);
    await updaten();
    await updaten();
    expect(server.rows('vrk_raumbuch').at(-1)?.bezeichnung).toBe('lost');
    expect(server.rows('vrk_raumbuch').find(({ id }) => id === 7)).toEqual(theirs);
  });
});

it('keeps what somebody changed while it was on its way', async () => {
  const [{ neuID }] = await upload.send('objekte', [A]);
  await upload.send('gebaeude', { objekte: [neuID] });
  await sql('UPDATE vrk_raumbuch SET in_bearbeitung = 1');
  meanwhile(async () => {
    await sql("UPDATE vrk_raumbuch SET bezeichnung = 'Diele' WHERE bezeichnung = 'Heizung'");
    await sql("UPDATE vrk_spezifikation_value_raum SET value = 'neu'");
  });
  await upload.send('raeume', [A, B, C], { mark: 0 });

  const rooms = await all('vrk_raumbuch');
  expect(rooms).toMatchObject([
    { bezeichnung: 'Flur', in_bearbeitung: 1 },
    { bezeichnung: 'Diele', in_bearbeitung: 1 },
    { bezeichnung: 'Keller', in_bearbeitung: 0 },
  ]);
  const values = await all('vrk_spezifikation_value_raum');
  expect(values).toMatchObject([{ target_id: rooms[0].id, value: 'neu' }]);
});

it('keeps the mark of a room that was changed while it went ahead of an installation', async () => {
  const [{ neuID }] = await upload.send('objekte', [A]);
  await upload.send('gebaeude', { objekte: [neuID] });
  await upload.send('raeume', [C], { mark: 0 });
  meanwhile(() => sql(`UPDATE vrk_raumbuch SET umfang = 5, in_bearbeitung = 1 WHERE id = ${B}`));
  await upload.send('anlagen', [A], { mark: 0 });
  expect((await all('vrk_raumbuch')).find(({ umfang }) => umfang === 5)?.in_bearbeitung).toBe(1);
});

it('asks the database as often for 1,000 rooms as for 100', async () => {
  await TestBed.inject(UpdateRun).DBUpdaten(new UploadResults());
  await sql('UPDATE vrk_objekte SET in_bearbeitung = 0');
  const [object] = await all('vrk_objekte');
  const spies = (['query', 'run'] as const).map((name) => vi.spyOn(Engine.prototype, name));
  const counts: number[][] = [];
  for (const count of [100, 1000]) {
    const ids = Array.from({ length: count }, (_, i) => 2 * A + i);
    const rooms = ids.map((id) => row('vrk_raumbuch', { id, objekt_id: object.id }));
    const values = ids.flatMap((target_id) =>
      [1, 2, 3, 4, 5].map((id) => ({ target_id, spez_id: 3, value: `${id}` })),
    );
    await db.querybatch([
      insertMany('vrk_raumbuch', rooms),
      insertMany('vrk_spezifikation_value_raum', values),
    ]);
    for (const spy of spies) spy.mockClear();
    await upload.send('raeume', 'changed', { tosend: false });
    counts.push(spies.map((spy) => spy.mock.calls.length));
    expect(await all('vrk_spezifikation_value_raum')).toHaveLength(1 + 5 * count);
    await sql("DELETE FROM vrk_raumbuch WHERE bezeichnung = ''");
    await sql('DELETE FROM lokal_notes WHERE record_id NOT IN (SELECT id FROM vrk_raumbuch)');
    await sql(
      'DELETE FROM vrk_spezifikation_value_raum WHERE target_id NOT IN (SELECT id FROM vrk_raumbuch)',
    );
  }
  expect(counts[1]).toEqual(counts[0]);
});
