import { TestBed } from '@angular/core/testing';

import type { Fault } from '../../../../../server/faults';
import type { TrialServer } from '../../../../../server/server';
import { answering } from '../../../../testing/answers';
import { A, addPhoto, B, C, insertPlaces } from '../../../../testing/places';
import { danglingReferences, insertReferences } from '../../../../testing/references';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { Files } from '../../../platform/files';
import { DbService } from '../../db/db.service';
import { TABLE_NAMES } from '../../db/schema';
import { PLACE_KINDS, PLACES } from '../../elements/kinds';
import { UploadResults } from '../../transfer/upload/upload-results';
import { PlaceSender, type UploadWay } from './sender.service';
import { UpdateRun } from './update-run.service';

let server: TrialServer;
let db: DbService;
let run: UpdateRun;

beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
  run = TestBed.inject(UpdateRun);
  answering(() => 'noch einmal senden');
  await insertPlaces(db);
  for (const kind of PLACE_KINDS) await addPhoto(db, TestBed.inject(Files), kind, A);
});

afterEach(async () => {
  const checks = await Promise.all([sql('PRAGMA integrity_check'), danglingReferences(db)]);
  expect(checks).toEqual([[{ integrity_check: 'ok' }], []]);
  await server.close();
});

const sql = async (text: string) =>
  (await db.query<Record<string, never>>({ sql: text, parameters: [] })).rows;
/** One run. Gives what the user is told. */
async function updaten(): Promise<string[]> {
  const results = new UploadResults();
  await run.alone(results).catch(({ message }) => results.failed(new Error(message)));
  return [...results.problems, ...results.left.map(({ name }) => name)];
}
const rowsOf = (tables: Iterable<string>) =>
  Promise.all(Array.from(tables, (table) => sql(`SELECT * FROM ${table}`)));
const onServer = (table: 'vrk_objekte' | 'vrk_raumbuch', name: string) =>
  server.rows(table).filter((row) => Object.values(row).includes(name));

it('gives a kind all its new ids or none, wherever the database fails', async () => {
  await insertReferences(db);
  const silence = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const upload = TestBed.inject(PlaceSender);
  let objekte = [A];
  for (const kind of PLACE_KINDS) {
    const step = () => upload.send(kind, kind === 'objekte' ? objekte : { objekte });
    const { table, references } = PLACES[kind];
    const plain = references.filter(({ where, list }) => !where && !list);
    const tables = new Set([table, 'bilder_protokoll', ...plain.map((place) => place.table)]);
    const before = await rowsOf(tables);
    for (const name of tables) {
      await sql(
        `CREATE TRIGGER stop BEFORE UPDATE ON ${name} BEGIN SELECT RAISE(ABORT, 'full'); END`,
      );
      await expect(step(), `${kind}: ${name}`).rejects.toThrow(
        'Der Server hat die Einträge, aber das Gerät konnte das nicht speichern',
      );
      expect(await rowsOf(tables)).toEqual(before);
      await sql('DROP TRIGGER stop');
    }
    const sent = await step();
    if (kind === 'objekte') objekte = sent.map(({ neuID }) => neuID);
  }
  silence.mockRestore();
});

const OFFLINE = 'Fehler beim Hochladen: Bitte überprüfen Sie die Internetverbindung!';
const EXPIRED =
  'Ihre Anmeldung ist abgelaufen. Bitte geben Sie Ihr Passwort neu ein. Öffnen Sie die Einstellungen, um sich neu anzumelden.';
const LOGIN_PAGE = 'Die Antwort des Servers war nicht lesbar. Verlangt das WLAN eine Anmeldung?';

it.each<[Fault['kind'], string[], copies: number]>([
  ['errorBefore', ['Interner Fehler', 'OH'], 1],
  // the server can't know that a second copy is the same object
  ['errorAfter', ['Interner Fehler', 'OH'], 2],
  ['cutReply', [OFFLINE], 2],
  ['loginPage', [LOGIN_PAGE, 'OH'], 1],
  ['emptyReply', [LOGIN_PAGE, 'OH'], 2],
  ['unknownToken', [EXPIRED], 1],
])('%s changes nothing here, and all goes again', async (kind, told, copies) => {
  const records = TABLE_NAMES.filter((name) => name !== 'lokal_notes');
  const before = await rowsOf(records);
  server.fail('daUpload', { kind });
  expect(await updaten()).toEqual(told);
  expect(await rowsOf(records)).toEqual(before);

  expect(await updaten()).toEqual([]);
  expect(onServer('vrk_objekte', "O'Hara")).toHaveLength(copies);
  expect(await sql('SELECT * FROM vrk_anlagen_teile WHERE online_id = 0')).toEqual([]);
});

it.each([
  [['Keller'], C, { rooms: 1, installations: 0, components: 0 }],
  [['Heizung', 'Kessel', 'Pumpe'], B, { rooms: 1, installations: 1, components: 1 }],
  [['OH'], A, { rooms: 3, installations: 1, components: 1 }],
])('keeps and names what the server left out: %s', async (names, id, waiting) => {
  const unsent = async () =>
    (
      await sql(`SELECT (SELECT count(*) FROM vrk_raumbuch WHERE online_id = 0) AS rooms,
        (SELECT count(*) FROM vrk_anlagen WHERE online_id = 0) AS installations,
        (SELECT count(*) FROM vrk_anlagen_teile WHERE online_id = 0) AS components`)
    )[0];
  server.fail('daUpload', { kind: 'omits', id }, 9);
  expect(await updaten()).toEqual(names);
  expect(await unsent()).toEqual(waiting);
  expect(await danglingReferences(db)).toEqual([]);
  expect(onServer('vrk_raumbuch', 'Heizung').length).toBeLessThan(2);

  server.heal();
  expect(await updaten()).toEqual([]);
  expect(await unsent()).toEqual({ rooms: 0, installations: 0, components: 0 });
});

/** Ids of this device in the server's columns: nobody there knows what they mean. */
const strayIds = () =>
  server.rows('vrk_raumbuch').filter((room) => Math.max(room.geschoss, room.gebaeude ?? 0) >= A);

describe('where the server refuses', () => {
  beforeEach(async () => {
    await TestBed.inject(PlaceSender).send('objekte', [A]);
    await sql('UPDATE vrk_objekte SET in_bearbeitung = 0');
    await sql('UPDATE vrk_raumbuch SET in_bearbeitung = 1 WHERE geschoss > 0');
  });
  const upload = (ids: readonly number[], task: UploadWay = {}) =>
    TestBed.inject(PlaceSender).send('raeume', ids, { mark: 0, ...task });

  it('a building, only what lies in it waits, though just its floor names it', async () => {
    const [{ id: objekt_id }] = await sql('SELECT id FROM vrk_objekte');
    await sql('UPDATE vrk_raumbuch SET gebaeude = 0 WHERE geschoss > 0');
    await insert(db, 'vrk_raumbuch_gebaeude', { id: B, objekt_id, bezeichnung: 'Neubau' });
    const room = { objekt_id, in_bearbeitung: 1 };
    await insert(db, 'vrk_raumbuch', { ...room, id: A + 5, gebaeude: B, bezeichnung: 'Dach' });
    const results = new UploadResults();
    server.fail('daUpload', { kind: 'skips', id: A });
    await upload([A, C, A + 5], { results });
    expect(results.left.map(({ name }) => name)).toEqual(['Altbau', 'Keller', 'Flur']);
    expect(onServer('vrk_raumbuch', 'Dach')).toHaveLength(1);
    expect(strayIds()).toEqual([]);
  });

  it('a floor, its rooms go up once more with it', async () => {
    server.fail('daUpload', { kind: 'skips', id: C, after: 1 });
    await expect(upload([A, C])).rejects.toThrow(/: Etage Keller$/);
    const [room] = await sql("SELECT * FROM vrk_raumbuch WHERE bezeichnung = 'Flur'");
    expect(room).toMatchObject({ in_bearbeitung: 1, geschoss: C });
    expect(await sql('SELECT target_id FROM vrk_spezifikation_value_raum')).toEqual([
      { target_id: room['id'] },
    ]);

    await upload([room['id'], C]);
    expect(strayIds()).toEqual([]);
    expect(
      await sql('SELECT * FROM vrk_raumbuch WHERE id < 1000000 AND in_bearbeitung = 1'),
    ).toEqual([]);
  });
});

it('runs once when it is started twice', async () => {
  await Promise.all([updaten(), updaten()]);
  expect(onServer('vrk_objekte', "O'Hara")).toHaveLength(1);

  const [floor] = await sql("SELECT * FROM vrk_raumbuch WHERE bezeichnung = 'Keller'");
  await insert(db, 'vrk_raumbuch', { ...floor, id: A, geschoss: floor['id'], online_id: 0 });
  const upload = TestBed.inject(PlaceSender);
  await Promise.all([
    upload.send('raeume', [A], { mark: 0 }),
    upload.send('raeume', [A], { mark: 0 }),
  ]);
  expect(onServer('vrk_raumbuch', 'Keller')).toHaveLength(2);
});
