import type { Opener } from '../../src/app/platform/sqlite/connection';
import { DbService } from '../../src/app/services/db/db.service';
import { insertMany, qb } from '../../src/app/services/db/statements';
import { PlaceSender } from '../../src/app/services/places/sync/sender.service';
import { noteHere } from '../../src/app/services/records/server-notes';
import type { ScreenMeasure } from './measure';
import { openDatabase, signInAt, startServices } from './services';

const FIRST_ID = 1_000_000;

let calls = 0;
const counted: Opener = async (elsewhere) => {
  const opened = await openDatabase(elsewhere);
  const { query, run } = opened.connection;
  const connection = {
    ...opened.connection,
    query: (...given: Parameters<typeof query>) => (calls++, query(...given)),
    run: (...given: Parameters<typeof run>) => (calls++, run(...given)),
  };
  return { ...opened, connection };
};

const injector = await startServices({ open: counted });
const db = injector.get(DbService);
const upload = injector.get(PlaceSender);

export async function signIn(url: string): Promise<void> {
  await signInAt(url, injector);
  const nothing = { adress_id: 0, admin: 0, pdf_protection: '', showwatermark: 0, pos: 0 };
  const texts = { name: '', kurzname: '', module: '', archiv: 0, sibling: '', kv: '' };
  await db.querybatch([
    insertMany('vrk_objekte', [{ id: 1, online_id: 1, ...nothing, ...texts }]),
    insertMany('vrk_spezifikationen', [{ id: 1, name: '', speztyp: 'raum', typ: 'text' }]),
  ]);
}

export async function run(): Promise<ScreenMeasure[]> {
  const few = await send(100);
  const many = await send(1000);
  if (few.calls !== many.calls)
    throw new Error(`${few.calls} database calls for 100 rooms, ${many.calls} for 1,000`);
  const name = `Longest standstill while 1,000 changed rooms go up, with ${many.calls} database calls as for 100`;
  return [
    { name, ms: many.standstill, limit: 100 },
    await giveBack(1000, 150),
    await giveBack(5000, 500),
  ];
}

/** Installations of an object that was taken out, none of which was changed. */
async function giveBack(count: number, limit: number): Promise<ScreenMeasure> {
  const ids = Array.from({ length: count }, (_, i) => i + 1);
  const rows = ids.map((id) => ({ id, online_id: id, objekt_id: 1, name: `Leuchte ${id}` }));
  await db.querybatch([
    qb.deleteFrom('vrk_anlagen'),
    qb.deleteFrom('lokal_notes'),
    qb.updateTable('vrk_objekte').set({ in_bearbeitung: 1 }),
    insertMany('vrk_anlagen', rows),
  ]);
  await db.transaction((tx) => noteHere(tx, 'anlagen', ids));
  const begin = performance.now();
  const sent = await upload.send('anlagen', { objekte: [1] }, { mark: 0 });
  const ms = performance.now() - begin;
  if (sent.length !== count) throw new Error(`${sent.length} of ${count} are back`);
  return { name: `${count} unchanged installations of an object are given back`, ms, limit };
}

/** Rooms that are new to the server, with five field values each. */
async function send(count: number): Promise<{ calls: number; standstill: number }> {
  const ids = Array.from({ length: count }, (_, i) => FIRST_ID + i);
  const room = { objekt_id: 1, tech_id: 5, kostenstelle: 'Verwaltung', in_bearbeitung: 1 };
  await db.querybatch([
    qb.deleteFrom('vrk_raumbuch'),
    qb.deleteFrom('vrk_spezifikation_value_raum'),
    insertMany(
      'vrk_raumbuch',
      ids.map((id) => ({ ...room, id, bezeichnung: `Büro ${id}`, barcode: `R-${id}` })),
    ),
    insertMany(
      'vrk_spezifikation_value_raum',
      [1, 2, 3, 4, 5].flatMap((value) =>
        ids.map((target_id) => ({ target_id, spez_id: 1, value: `Linoleum ${value}` })),
      ),
    ),
  ]);
  calls = 0;
  const standstill = await longestStandstill(() => upload.send('raeume', ids, { mark: 0 }));
  return { calls, standstill };
}

/** The longest time in which the page could not have answered a touch. */
async function longestStandstill(work: () => Promise<unknown>): Promise<number> {
  const { port1, port2 } = new MessageChannel();
  let longest = 0;
  let last = performance.now();
  port1.onmessage = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    port2.postMessage(0);
  };
  port2.postMessage(0);
  await work();
  port1.close();
  return longest;
}
