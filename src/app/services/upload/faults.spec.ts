import { TestBed } from '@angular/core/testing';

import type { Fault } from '../../../../server/faults';
import type { TrialServer } from '../../../../server/server';
import { A, addPhoto, B, C, insertPlaces } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { danglingReferences, insertReferences } from '../../../testing/references';
import { signedIn } from '../../../testing/server';
import { Files } from '../../platform/files';
import { DbService } from '../db/db.service';
import { TABLE_NAMES } from '../db/schema';
import { PLACE_KINDS, type PlaceKind, PLACES } from '../elements/kinds';
import { MasterDataUpload } from './master-data.service';
import { NotConfirmedError } from './record-post.service';
import { UpdateRun } from './update-run.service';

let server: TrialServer;
let db: DbService;
let run: UpdateRun;

beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
  run = TestBed.inject(UpdateRun);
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
const rowsOf = (tables: Iterable<string>) =>
  Promise.all(Array.from(tables, (table) => sql(`SELECT * FROM ${table}`)));
const onServer = (table: 'vrk_objekte' | 'vrk_raumbuch', name: string) =>
  server.rows(table).filter((row) => Object.values(row).includes(name));

it('gives a kind all its new ids or none, wherever the database fails', async () => {
  await insertReferences(db);
  const silence = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const upload = TestBed.inject(MasterDataUpload);
  let objekte = [A];
  const steps: [PlaceKind, () => Promise<unknown>][] = [
    [
      'objekte',
      async () => (objekte = (await upload.objekthochladen(objekte)).map(({ neuID }) => neuID)),
    ],
    ['gebaeude', () => upload.gebhochladen(objekte)],
    ['raeume', () => upload.raumbuchhochladen({ objekte }, { deletespez: false })],
    ['anlagen', () => upload.anlagenhochladen({ objekte }, { deletespez: false })],
    ['teile', () => upload.bauteilehochladen({ objekte }, { deletespez: false })],
  ];
  for (const [kind, step] of steps) {
    const { table, references } = PLACES[kind];
    const plain = references.filter(({ where, list }) => !where && !list);
    const tables = new Set([table, 'bilder_protokoll', ...plain.map((place) => place.table)]);
    const before = await rowsOf(tables);
    for (const name of tables) {
      await sql(
        `CREATE TRIGGER stop BEFORE UPDATE ON ${name} BEGIN SELECT RAISE(ABORT, 'full'); END`,
      );
      await expect(step(), `${kind}: ${name}`).rejects.toThrow(
        'Fehler bei dem Update von lokalen Tabelle!',
      );
      expect(await rowsOf(tables)).toEqual(before);
      await sql('DROP TRIGGER stop');
    }
    await step();
  }
  silence.mockRestore();
}, 30_000);

const OFFLINE = 'Fehler bei Hochladen: Bitte überprüfen die Internet Verbindung!';
const LOGIN_PAGE = 'Die Antwort des Servers war nicht lesbar. Verlangt das WLAN eine Anmeldung?';

it.each<[Fault['kind'], string, number]>([
  ['errorBefore', OFFLINE, 1],
  // the server can't know that a second copy is the same object
  ['errorAfter', OFFLINE, 2],
  ['cutReply', OFFLINE, 2],
  ['loginPage', LOGIN_PAGE, 1],
  ['emptyReply', LOGIN_PAGE, 2],
  ['unknownToken', 'Ihre Anmeldung ist abgelaufen', 1],
])('%s changes nothing here, and all goes again', async (kind, text, copies) => {
  const before = await rowsOf(TABLE_NAMES);
  server.fail('daUpload', { kind });
  await expect(run.DBUpdaten()).rejects.toThrow(text);
  expect(await rowsOf(TABLE_NAMES)).toEqual(before);

  await run.DBUpdaten();
  expect(onServer('vrk_objekte', "O'Hara")).toHaveLength(copies);
  expect(await sql('SELECT * FROM vrk_anlagen_teile WHERE online_id = 0')).toEqual([]);
});

it.each([
  ['Raum Keller', C, { rooms: 1, installations: 0, components: 0 }],
  ['Raum Heizung, Anlage Kessel, Bauteil Pumpe', B, { rooms: 1, installations: 1, components: 1 }],
  ['Objekt OH', A, { rooms: 3, installations: 1, components: 1 }],
])('keeps and names what the server left out: %s', async (names, id, waiting) => {
  const unsent = async () =>
    (
      await sql(`SELECT (SELECT count(*) FROM vrk_raumbuch WHERE online_id = 0) AS rooms,
        (SELECT count(*) FROM vrk_anlagen WHERE online_id = 0) AS installations,
        (SELECT count(*) FROM vrk_anlagen_teile WHERE online_id = 0) AS components`)
    )[0];
  server.fail('daUpload', { kind: 'omits', id }, 9);
  const error = await run.DBUpdaten().catch((reason: unknown) => reason);
  expect(error).toBeInstanceOf(NotConfirmedError);
  expect((error as Error).message).toMatch(new RegExp(`: ${names}$`));
  expect(await unsent()).toEqual(waiting);
  expect(await danglingReferences(db)).toEqual([]);
  expect(onServer('vrk_raumbuch', 'Heizung').length).toBeLessThan(2);

  server.heal();
  await run.DBUpdaten();
  expect(await unsent()).toEqual({ rooms: 0, installations: 0, components: 0 });
});

it('runs once when it is started twice', async () => {
  await Promise.all([run.DBUpdaten(), run.DBUpdaten()]);
  expect(onServer('vrk_objekte', "O'Hara")).toHaveLength(1);

  const [floor] = await sql("SELECT * FROM vrk_raumbuch WHERE bezeichnung = 'Keller'");
  await insert(db, 'vrk_raumbuch', { ...floor, id: A, geschoss: floor['id'], online_id: 0 });
  const upload = TestBed.inject(MasterDataUpload);
  await Promise.all([upload.direktraumbuchhochladen([A]), upload.direktraumbuchhochladen([A])]);
  expect(onServer('vrk_raumbuch', 'Keller')).toHaveLength(2);
});
