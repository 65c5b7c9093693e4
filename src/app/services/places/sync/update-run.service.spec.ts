import { TestBed } from '@angular/core/testing';
import { md5 } from 'js-md5';

import type { TrialServer } from '../../../../../server/server';
import { answering } from '../../../../testing/answers';
import { A, addPhoto, B, C, insertPlaces } from '../../../../testing/places';
import { danglingReferences, insertReferences } from '../../../../testing/references';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { Files } from '../../../platform/files';
import { Store } from '../../../platform/store';
import { DbService } from '../../db/db.service';
import type { TableName } from '../../db/schema';
import { PLACE_KINDS, PLACES, recordFolder } from '../../elements/kinds';
import { ServerConnection } from '../../server/connection';
import { Locks } from '../../server/locks';
import { SharedService } from '../../state/shared.service';
import { UploadResults } from '../../transfer/upload/upload-results';
import { UpdateRun } from './update-run.service';

let server: TrialServer;
let db: DbService;
let files: Files;
let run: UpdateRun;

beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
  files = TestBed.inject(Files);
  run = TestBed.inject(UpdateRun);
});
afterEach(() => server.close());

const all = async <T extends TableName>(table: T) =>
  (await db.query<Record<string, never>>({ sql: `SELECT * FROM ${table}`, parameters: [] })).rows;

const sql = (text: string) => db.query<Record<string, never>>({ sql: text, parameters: [] });

/** Gives the names of what the server doesn't have afterwards. */
async function updaten(): Promise<string[]> {
  const results = new UploadResults();
  await run.alone(results);
  expect([...results.problems]).toEqual([]);
  return results.left.map(({ name }) => name);
}

it('takes a whole object up, and everything names it by the ids of the server', async () => {
  await insertPlaces(db);
  for (const kind of PLACE_KINDS) {
    await addPhoto(db, files, kind, A);
    const sql = `UPDATE ${PLACES[kind].table} SET bilder = 1 WHERE id = ${A}`;
    await db.query({ sql, parameters: [] });
  }
  await insertReferences(db);
  await insert(db, 'vrk_stoerung', { id: 98, raum_id: A, anlage_id: A }, { id: 99, raum_id: B });
  await insert(db, 'vrk_ticket', { id: 98, objekt_id: A, typ: 'raum', target: B });
  await insert(db, 'vrk_ticket', { id: 99, objekt_id: A, typ: 'anlage', target: A });
  await insert(db, 'vrk_raumbuch_quickcheck', {
    objekt_id: A,
    typ: 'raum',
    elemente: `[${A},"${B}"]`,
  });
  await insert(db, 'vrk_zustandsbewertung', {
    objekt_id: A,
    zb_typ: 'anlage',
    elemente: `["${A}"]`,
  });
  await insert(db, 'vrk_zustandsbewertung', { objekt_id: A, zb_typ: 'raum', elemente: '' });
  await insert(
    db,
    'bilder_protokoll',
    { tp: 'qcrbilder', lokalid: A, onlineid: A, objekt_id: A, itemid: B },
    { tp: 'stobilder', lokalid: 99, objekt_id: A, itemid: B },
    { tp: 'stobilder', lokalid: 98, objekt_id: A, itemid: A },
    { tp: 'ticketbilder', lokalid: 99, objekt_id: A, itemid: A },
  );
  await TestBed.inject(Store).set('default_etage_id', String(C));

  expect(await updaten()).toEqual([]);

  expect(await danglingReferences(db)).toEqual([]);
  const [object] = await all('vrk_objekte');
  const [building] = await all('vrk_raumbuch_gebaeude');
  const [hall, room, floor] = await all('vrk_raumbuch');
  const [installation] = await all('vrk_anlagen');
  const [component] = await all('vrk_anlagen_teile');
  expect(object).toMatchObject({ name: "O'Hara", in_bearbeitung: 1, online_id: object['id'] });
  expect(room).toMatchObject({ geschoss: floor['id'], gebaeude: building['id'], ks: 7 });
  expect(installation).toMatchObject({ raum_id: room['id'], aks: 'H.1' });
  // the photos stay on the device, so they count
  const photographed = [object, building, hall, installation, component];
  expect(photographed.map(({ bilder }) => bilder)).toEqual([1, 1, 1, 1, 1]);
  expect(TestBed.inject(SharedService).objekte()[0].id).toBe(object['id']);
  expect(TestBed.inject(Store).get('default_etage_id')).toBe(String(floor['id']));

  // the server has the same picture of it
  const stored = server.rows('vrk_anlagen_teile').find(({ id }) => id === component['id']);
  expect(stored).toMatchObject({ anlage_id: installation['id'], raum_id: room['id'] });
  expect(server.calls).toContainEqual({ call: 'blockMstIds', status: 200 });

  const checks = [
    ...(await all('vrk_raumbuch_quickcheck')),
    ...(await all('vrk_zustandsbewertung')),
  ];
  expect(checks.map(({ elemente }) => elemente).filter((list) => list !== '[]')).toEqual([
    `[${hall['id']},"${room['id']}"]`,
    `["${installation['id']}"]`,
    '',
  ]);

  const photos = await all('bilder_protokoll');
  for (const { tp, lokalid, onlineid, objekt_id, tosend, pfad, fname } of photos.slice(0, 5)) {
    expect([onlineid, objekt_id, tosend]).toEqual([lokalid, object['id'], 0]);
    expect(pfad).toBe(recordFolder(tp, lokalid));
    expect((await files.entry(`${pfad}/${fname}`)).isFile).toBe(true);
  }
  // the object of a quick check's photo is the check, which has the same number here
  expect(photos.slice(5)).toMatchObject([
    { objekt_id: A, itemid: room['id'] },
    { objekt_id: object['id'], itemid: room['id'] },
    { objekt_id: object['id'], itemid: installation['id'] },
    { objekt_id: object['id'], itemid: installation['id'] },
  ]);
});

it('takes along what was changed outside of data collection, and leaves marked and locked what has photos', async () => {
  await insertPlaces(db);
  await updaten();
  await sql('UPDATE vrk_objekte SET in_bearbeitung = 0');
  await sql("UPDATE vrk_anlagen SET in_bearbeitung = 1, name = 'Therme'");
  // an older version has marked this floor: the server may know it better
  await sql("UPDATE vrk_raumbuch SET in_bearbeitung = 1, umfang = 5 WHERE bezeichnung = 'Keller'");
  const [{ id: objekt_id }] = await all('vrk_objekte');
  const building = { id: A, objekt_id, bezeichnung: 'Neubau' };
  await insert(db, 'vrk_raumbuch_gebaeude', building, { ...building, id: B, bezeichnung: 'Leer' });
  const place = { objekt_id, gebaeude: A };
  await insert(db, 'vrk_raumbuch', { ...place, id: A, bezeichnung: 'Dach' });
  await insert(db, 'vrk_raumbuch', { ...place, id: B, geschoss: A, bezeichnung: 'Kammer' });

  const [{ id: part }] = await all('vrk_anlagen_teile');
  await addPhoto(db, files, 'teile', part, { onlineid: part, objekt_id });

  const { textSubject } = TestBed.inject(SharedService);
  textSubject.next('Checks werden hochgeladen');
  await updaten();
  expect(textSubject.value).toBe('Checks werden hochgeladen');
  expect(await danglingReferences(db)).toEqual([]);
  expect(server.rows('vrk_raumbuch_gebaeude').at(-1)?.bezeichnung).toBe('Leer');
  expect(server.rows('vrk_raumbuch').filter(({ umfang }) => umfang === 5)).toEqual([]);
  expect(server.rows('vrk_anlagen').at(-1)?.name).toBe('Therme');
  expect(await all('vrk_spezifikation_value_anlagen')).toHaveLength(1);
  const { rows } = await sql('SELECT id, bezeichnung FROM vrk_raumbuch WHERE in_bearbeitung = 1');
  expect(rows).toMatchObject([{ bezeichnung: 'Keller' }]);
  const [installation] = await all('vrk_anlagen');
  expect(installation['in_bearbeitung']).toBe(1);

  const connection = TestBed.inject(ServerConnection);
  const colleague = await connection.signIn(server.url, 'demo', md5('demodemo'));
  await TestBed.inject(Store).set('token', colleague.token);
  const locks = TestBed.inject(Locks);
  const ids = server.rows('vrk_raumbuch').map(({ id }) => id);
  expect(await locks.checkSperrung('raeume', ids)).toEqual([]);
  expect(await locks.checkSperrung('anlagen', [installation['id']])).toHaveLength(1);
});

it('asks before it sends again what the server may have, and can leave it here', async () => {
  await insertPlaces(db);
  server.fail('daUpload', { kind: 'skips', id: B, after: 2 });
  expect(await updaten()).toEqual(['Heizung', 'Kessel', 'Pumpe']);
  let answer = 'hier lassen';
  const asked = answering(() => answer);
  const before = server.rows('vrk_raumbuch').length;
  expect(await updaten()).toEqual(['Kessel', 'Pumpe']);
  expect(asked).toEqual([expect.stringMatching(/: Raum Heizung$/)]);
  expect(server.rows('vrk_raumbuch')).toHaveLength(before);

  answer = 'noch einmal senden';
  expect(await updaten()).toEqual([]);
  expect(server.rows('vrk_raumbuch')).toHaveLength(before + 1);
});
