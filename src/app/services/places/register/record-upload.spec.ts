import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { colleague } from '../../../../../e2e/colleague';
import type { TrialServer } from '../../../../../server/server';
import { answering } from '../../../../testing/answers';
import { downloadPlaces, firstInstallation } from '../../../../testing/downloaded';
import { A, addPhoto, B } from '../../../../testing/places';
import { danglingReferences } from '../../../../testing/references';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { listening } from '../../../../testing/told';
import { Files } from '../../../platform/files';
import { Http, HttpError } from '../../../platform/http';
import { Store } from '../../../platform/store';
import { DbService } from '../../db/db.service';
import { OverlaysService } from '../../screen/overlays.service';
import { Locks } from '../../server/locks';
import { ModuleStart } from '../../start/module-start.service';
import { UnclearUploads } from '../../transfer/before/unclear-uploads.service';
import { UploadResults } from '../../transfer/upload/upload-results';
import { RecordUpload } from './record-upload.service';

let server: TrialServer;
let db: DbService;
let upload: RecordUpload;
let asked: string[];
let told: string[];
/** An installation that the server knows, one of its components, and its object. */
let anlage: number;
let teil: number;
let objekt_id: number;

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  upload = TestBed.inject(RecordUpload);
  asked = [];
  told = [];
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(overlays, 'confirm').mockImplementation(async (text) => asked.push(text) > 0);
  answering(undefined, asked);
  listening(told);
  await downloadPlaces(server, db);

  const first = firstInstallation(server);
  anlage = first.anlage.id;
  teil = first.teile[0].id;
  ({ objekt_id } = first.anlage);
});
afterEach(async () => {
  expect(await danglingReferences(db)).toEqual([]);
  await server.close();
});

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
const marked = async () =>
  (await sql('SELECT name FROM vrk_anlagen WHERE in_bearbeitung = 1')).map(({ name }) => name);
const onServer = (name: string) =>
  server.rows('vrk_anlagen_teile').filter(({ bezeichnung }) => bezeichnung === name);
const called = () =>
  server.calls.map(({ call }) => call).filter((call) => call !== 'testConnection');

/** A changed installation with a changed component, and a new one with a new one. */
async function changeInstallations(): Promise<void> {
  await sql(`UPDATE vrk_anlagen SET name = 'Kessel', in_bearbeitung = 1 WHERE id = ${anlage}`);
  await sql(`UPDATE vrk_anlagen_teile SET bezeichnung = 'Pumpe' WHERE id = ${teil}`);
  await insert(db, 'vrk_anlagen', { id: A, objekt_id, name: 'Lüfter', in_bearbeitung: 1 });
  await insert(db, 'vrk_anlagen_teile', { id: A, anlage_id: A, bezeichnung: 'Filter' });
}

/** A fault at the installation and a defect at its component, each with a photo. */
async function addRecords(): Promise<void> {
  const fault = { id: A, objekt_id, anlage_id: anlage, beschreibung: 'Laut' };
  // found during an activity
  await insert(db, 'vrk_stoerung', { ...fault, akt_id: 5 });
  await insert(db, 'vrk_stoerungen_spez', { target_id: A, spez_id: 26, value: '1' });
  await insert(db, 'vrk_mangel', { id: A, objekt_id, teil_id: teil, bezeichnung: 'Rost' });
  const files = TestBed.inject(Files);
  await addPhoto(db, files, 'aktstobilder', A, { fname: 'laut.jpg', objekt_id: 5 });
  await addPhoto(db, files, 'mglbilder', A, { fname: 'rost.jpg', objekt_id });
}

it('sends installations with all that belongs to them, and is done with them', async () => {
  await changeInstallations();
  await addRecords();
  await addPhoto(db, TestBed.inject(Files), 'anlagen', A, { fname: 'luefter.jpg', objekt_id });
  // a double tap
  await Promise.all([upload.upload('anlagen', [anlage, A]), upload.upload('anlagen', [A])]);

  expect(asked).toEqual(['Möchten Sie 2 Anlagen hochladen?']);
  expect(told).toEqual(['2 Einträge sind hochgeladen.']);
  expect(called()).toEqual([
    ...['anmeldung', 'checkSperrung', 'daUpload', 'daUpload', 'setAppNull'],
    ...['uploadmst', 'setAppNull', 'uploadmst', 'setAppNull'],
    ...['uploaddatei', 'uploaddatei', 'uploaddatei'],
  ]);
  const [part] = onServer('Filter');
  expect(server.rows('vrk_anlagen').find(({ id }) => id === part.anlage_id)?.name).toBe('Lüfter');
  expect(onServer('Pumpe')).toHaveLength(1);
  const fault = server.rows('vrk_stoerung').at(-1)!;
  const defect = server.rows('vrk_mangel').at(-1)!;
  expect(fault).toMatchObject({ beschreibung: 'Laut', anlage_id: anlage });
  expect(defect).toMatchObject({ bezeichnung: 'Rost', teil_id: teil });
  const value = { target_id: fault.id, value: '1' };
  expect(server.rows('vrk_stoerungen_spez').at(-1)).toMatchObject(value);
  expect(server.photos().map(({ kette, name }) => [name, kette])).toEqual([
    ['luefter.jpg', `anlagen_${A}_${part.anlage_id}_${objekt_id}_0`],
    ['rost.jpg', `mglbilder_${defect.id}_${defect.id}_${objekt_id}_0`],
    ['laut.jpg', `aktstobilder_${fault.id}_${fault.id}_5_0`],
  ]);

  expect(await marked()).toEqual([]);
  for (const table of ['vrk_stoerung', 'vrk_stoerungen_spez', 'vrk_mangel', 'bilder_protokoll'])
    expect(await sql(`SELECT * FROM ${table}`), table).toEqual([]);
});

it('leaves field values here, which the next form needs without a network', async () => {
  await changeInstallations();
  const [{ id: spez_id }] = await sql(
    "SELECT id FROM vrk_spezifikationen WHERE speztyp = 'anlage'",
  );
  const value = { target_id: A, spez_id: spez_id as number };
  await insert(db, 'vrk_spezifikation_value_anlagen', { ...value, value: 'Abluft' });
  await insert(db, 'vrk_spezifikation_value_bauteile', { ...value, value: 'Gewebe' });
  await upload.upload('anlagen', [A]);
  const values = await sql(`SELECT value FROM vrk_spezifikation_value_anlagen JOIN vrk_anlagen A
      ON A.id = target_id WHERE A.name = 'Lüfter' UNION ALL
    SELECT value FROM vrk_spezifikation_value_bauteile JOIN vrk_anlagen_teile T ON T.id = target_id
      WHERE T.bezeichnung = 'Filter'`);
  expect(values.map((row) => row['value'])).toEqual(['Abluft', 'Gewebe']);
});

it('empties on the server what was emptied here, and nothing that never came', async () => {
  const values = (id: number) =>
    server
      .rows('vrk_spezifikation_value_anlagen')
      .filter(({ target_id }) => target_id === id)
      .map(({ spez_id, value }) => [spez_id, value]);
  const [first, other] = [anlage, server.rows('vrk_anlagen').find(({ id }) => id !== anlage)!.id];
  const [[emptied], ...rest] = values(first);
  const theirs = values(other);
  const table = 'vrk_spezifikation_value_anlagen';
  await sql(`UPDATE ${table} SET value = '' WHERE target_id = ${first} AND spez_id = ${emptied}`);
  // an older version has thrown them away
  await sql(`DELETE FROM ${table} WHERE target_id = ${other}`);
  await sql(`UPDATE vrk_anlagen SET in_bearbeitung = 1 WHERE id IN (${first}, ${other})`);
  await upload.upload('anlagen', [first, other]);
  expect(told).toEqual(['2 Einträge sind hochgeladen.']);
  expect([values(first), values(other)]).toEqual([rest, theirs]);
  expect(theirs.length).toBeGreaterThan(0);
});

it('goes on after it broke between the installations and their components', async () => {
  await changeInstallations();
  await addPhoto(db, TestBed.inject(Files), 'anlagen', A, { fname: 'luefter.jpg', objekt_id });
  server.fail('daUpload', { kind: 'slow', ms: 0 });
  server.fail('daUpload', { kind: 'errorBefore' });
  server.fail('uploaddatei', { kind: 'errorBefore' });
  await upload.upload('anlagen', [anlage, A]);
  expect(told).toEqual([
    expect.stringMatching(/^Die Einträge.*Interner Fehler.*: Bauteil Pumpe, Bauteil Filter$/),
  ]);
  expect(await marked()).toEqual(['Kessel', 'Lüfter']);

  const ids = (await sql('SELECT id FROM vrk_anlagen WHERE in_bearbeitung = 1')).map(
    ({ id }) => id,
  );
  await upload.upload('anlagen', ids as number[]);
  expect(told[1]).toBe('2 Einträge sind hochgeladen.');
  expect(await marked()).toEqual([]);
  for (const name of ['Pumpe', 'Filter']) expect(onServer(name), name).toHaveLength(1);
  expect(server.photos().map(({ name }) => name)).toEqual(['luefter.jpg']);
  expect(server.rows('vrk_anlagen').filter(({ name }) => name === 'Lüfter')).toHaveLength(1);
});

it('marks them again when the app ended in between', async () => {
  await changeInstallations();
  server.fail('daUpload', { kind: 'slow', ms: 0 });
  server.fail('daUpload', { kind: 'slow', ms: 2000 });
  const running = upload.upload('anlagen', [anlage]);
  await vi.waitFor(async () => expect(await marked()).toEqual(['Lüfter']), 1500);
  await TestBed.inject(ModuleStart).start();
  expect(await marked()).toEqual(['Kessel', 'Lüfter']);
  await running;
});

it('keeps and names the component that the server left out', async () => {
  await changeInstallations();
  server.fail('daUpload', { kind: 'slow', ms: 0 });
  server.fail('daUpload', { kind: 'omits', id: teil });
  await upload.upload('anlagen', [anlage, A]);
  expect(told).toEqual([expect.stringMatching(/hat das nicht angenommen.*: Bauteil Pumpe$/)]);
  expect(await marked()).toEqual(['Kessel']);
});

it('tells a refused release, and leaves the pictures for later', async () => {
  await changeInstallations();
  await addRecords();
  server.fail('setAppNull', { kind: 'errorBefore' });
  await upload.upload('anlagen', [anlage]);
  expect(asked).toEqual(['Möchten Sie die Anlage hochladen?']);
  expect(told).toEqual([
    expect.stringMatching(
      /^1 Eintrag ist hochgeladen. Was fehlt, ist noch auf dem Gerät.<br><br>Nicht alle Fotos.*Die Anlagen sind für andere noch gesperrt: Interner Fehler$/,
    ),
  ]);
  expect(await marked()).toEqual(['Lüfter']);
  expect(await sql('SELECT id FROM vrk_stoerung')).toEqual([]);
  expect(server.photos()).toEqual([]);
  expect(await sql('SELECT DISTINCT tosend FROM bilder_protokoll')).toEqual([{ tosend: 1 }]);
});

it('frees the faults and defects that went up with it, and no others', async () => {
  await changeInstallations();
  const call = await colleague(server);
  const held = (typ: string) => call('checkSperrung', { data1: [1, 2] }, `&typ=${typ}`);
  // taken over from the server, and locked there
  const taken = [1, 2].map((id) => ({ id: A + id, online_id: id, objekt_id, anlage_id: anlage }));
  await insert(db, 'vrk_stoerung', ...taken);
  await insert(db, 'vrk_mangel', ...taken);
  for (const kind of ['sto', 'mgl'] as const) await TestBed.inject(Locks).lock(kind, [1, 2]);

  server.fail('uploadmst', { kind: 'omits', id: A + 2 });
  server.fail('setAppNull', { kind: 'slow', ms: 0 }, 2);
  server.fail('setAppNull', { kind: 'errorBefore' });
  await upload.upload('anlagen', [anlage]);
  expect([await held('sto'), await held('mgl')]).toEqual([['2'], ['1', '2']]);
  expect(told[0]).toContain('Die Mängel sind für andere noch gesperrt: Interner Fehler');
});

it.each([
  ['fault', 'vrk_stoerung', 'Störung Laut', 0],
  ['defect', 'vrk_mangel', 'Mangel Rost', 1],
])('keeps the %s that the reply lacks, with its photo', async (_, table, name, earlier) => {
  await changeInstallations();
  await addRecords();
  if (earlier) server.fail('uploadmst', { kind: 'slow', ms: 0 });
  server.fail('uploadmst', { kind: 'omits', id: A });
  await upload.upload('anlagen', [anlage]);
  expect(told).toEqual([expect.stringMatching(new RegExp(`: ${name}$`))]);
  expect(await sql(`SELECT id FROM ${table}`)).toEqual([{ id: A }]);
  expect(await sql('SELECT lokalid, tosend FROM bilder_protokoll')).toEqual([
    { lokalid: A, tosend: 0 },
  ]);
  expect(server.photos()).toHaveLength(1);
});

it('sends the defects and photos of the installation also when its faults are refused', async () => {
  await changeInstallations();
  await addRecords();
  await addPhoto(db, TestBed.inject(Files), 'anlagen', A, { fname: 'luefter.jpg', objekt_id });
  server.fail('uploadmst', { kind: 'errorBefore' });
  await upload.upload('anlagen', [anlage, A]);
  expect(told).toEqual([
    expect.stringMatching(/^2 .* ist noch auf dem Gerät.*Interner Fehler.*: Störung Laut$/),
  ]);
  expect(server.photos().map(({ name }) => name)).toEqual(['luefter.jpg', 'rost.jpg']);
  expect(await sql('SELECT beschreibung FROM vrk_stoerung')).toEqual([{ beschreibung: 'Laut' }]);
});

it('sends rooms with new floors and buildings, and starts the next room afresh', async () => {
  // there are no faults or defects that could fail
  server.fail('uploadmst', { kind: 'errorBefore' });
  const store = TestBed.inject(Store);
  await store.set('default_etage_id', '5');
  const place = { objekt_id, gebaeude: A };
  await insert(db, 'vrk_raumbuch_gebaeude', { id: A, objekt_id, bezeichnung: 'Anbau' });
  await insert(db, 'vrk_raumbuch', { ...place, id: A, bezeichnung: 'Keller' });
  const room = { ...place, geschoss: A, bezeichnung: 'Werkstatt', in_bearbeitung: 1 };
  await insert(db, 'vrk_raumbuch', { ...room, id: B });
  // an object that the server doesn't know, with a room that has to wait
  await insert(db, 'vrk_objekte', { id: A, kurzname: 'Neubau <1>', in_bearbeitung: 1 });
  await insert(db, 'vrk_raumbuch', { id: A + 5, objekt_id: A, bezeichnung: 'Dach' });
  const waiting = { id: A + 6, objekt_id: A, geschoss: A + 5, in_bearbeitung: 1 };
  await insert(db, 'vrk_raumbuch', waiting);

  await upload.upload('raeume', [B, A + 6]);
  expect(asked).toEqual([
    expect.stringMatching(
      /Neubau &lt;1&gt;<br><br>Möchten Sie den Raum hochladen\?<br><br>Neue Etagen gehen mit hoch: Keller$/,
    ),
  ]);
  expect(told).toEqual(['1 Eintrag ist hochgeladen.']);
  const stored = server.rows('vrk_raumbuch').slice(-2);
  expect(stored.map(({ bezeichnung }) => bezeichnung)).toEqual(['Keller', 'Werkstatt']);
  expect(stored[1].geschoss).toBe(stored[0].id);
  expect(server.rows('vrk_raumbuch_gebaeude').at(-1)?.bezeichnung).toBe('Anbau');
  expect(store.get('default_etage_id')).toBe('0');
  expect(await sql('SELECT id FROM vrk_raumbuch WHERE in_bearbeitung = 1')).toEqual([
    { id: A + 6 },
  ]);

  await upload.upload('raeume', [A + 6]);
  expect(asked).toHaveLength(1);
  expect(told[1]).toContain('Neubau &lt;1&gt;');
});

it('sends the photos of a new room with the installation in it, as no list shows the room then', async () => {
  const known = server.rows('vrk_raumbuch').find((each) => each.geschoss === 0)!;
  const room = { id: A, objekt_id: known.objekt_id, geschoss: known.id, bezeichnung: 'Werkstatt' };
  await insert(db, 'vrk_raumbuch', { ...room, in_bearbeitung: 1 });
  await addPhoto(db, TestBed.inject(Files), 'raeume', A, { fname: 'werkstatt.jpg', objekt_id });
  await insert(db, 'vrk_anlagen', { id: A, objekt_id, raum_id: A, name: 'Lüfter' });
  await upload.upload('anlagen', [A]);
  expect(told).toEqual(['1 Eintrag ist hochgeladen.']);
  expect(server.photos().map(({ name }) => name)).toEqual(['werkstatt.jpg']);
  expect(await sql('SELECT * FROM bilder_protokoll')).toEqual([]);
});

it('sends the rooms of other buildings when a new one is refused, and asks before it goes again', async () => {
  const [known] = server.rows('vrk_raumbuch').filter((each) => each.geschoss > 0);
  await sql(
    `UPDATE vrk_raumbuch SET bezeichnung = 'Lager', in_bearbeitung = 1 WHERE id = ${known.id}`,
  );
  await insert(db, 'vrk_raumbuch_gebaeude', { id: A, objekt_id, bezeichnung: 'Anbau' });
  await insert(db, 'vrk_raumbuch', { id: A, objekt_id, gebaeude: A, bezeichnung: 'Keller' });
  const room = { objekt_id, geschoss: A, bezeichnung: 'Werkstatt', in_bearbeitung: 1 };
  await insert(db, 'vrk_raumbuch', { ...room, id: B });

  server.fail('daUpload', { kind: 'errorAfter' });
  await upload.upload('raeume', [known.id, B]);
  expect(told).toEqual([
    expect.stringMatching(
      /^1 Eintrag.*Interner Fehler.*: Gebäude Anbau<br>.*: Etage Keller, Raum Werkstatt<br>In „Räume“ wartet: Gebäude Anbau$/,
    ),
  ]);
  expect(server.rows('vrk_raumbuch').find(({ id }) => id === known.id)?.bezeichnung).toBe('Lager');
  expect(await sql('SELECT id FROM vrk_raumbuch WHERE in_bearbeitung = 1')).toEqual([{ id: B }]);

  await upload.upload('raeume', [B]);
  expect(asked.at(-1)).toMatch(/keine klare Antwort.*: Gebäude Anbau<br>/);
  expect(told.at(-1)).toBe('1 Eintrag ist hochgeladen.');
  expect(server.rows('vrk_raumbuch').at(-1)?.bezeichnung).toBe('Werkstatt');
});

describe('a new room whose upload had no clear answer', () => {
  const rooms = () => server.rows('vrk_raumbuch').filter(({ flaeche }) => flaeche === 17);
  let answer: string;
  let room: object;
  beforeEach(async () => {
    answering(() => answer, asked);
    const floor = server.rows('vrk_raumbuch').find((each) => !each.geschoss)!;
    const { objekt_id, gebaeude, id: geschoss } = floor;
    room = { objekt_id, gebaeude, geschoss, bezeichnung: 'WC', flaeche: 17 };
    await insert(db, 'vrk_raumbuch', { ...room, id: A, in_bearbeitung: 1 });
  });
  const here = () => sql('SELECT bezeichnung, in_bearbeitung FROM vrk_raumbuch WHERE flaeche = 17');

  it('is known again on its floor, and goes on as a change', async () => {
    server.fail('daUpload', { kind: 'cutReply' });
    await upload.upload('raeume', [A]);
    await sql(`UPDATE vrk_raumbuch SET bezeichnung = 'WC Damen' WHERE id = ${A}`);
    answer = 'ist derselbe';
    await upload.upload('raeume', [A]);
    expect(asked.at(-1)).toMatch(/An derselben Stelle .*: Raum WC Damen<br><br>/);
    expect(rooms().map(({ bezeichnung }) => bezeichnung)).toEqual(['WC Damen']);
    expect(await here()).toEqual([{ bezeichnung: 'WC Damen', in_bearbeitung: 0 }]);
  });

  it('stays on the floor that it was moved to since', async () => {
    await sql(`UPDATE vrk_raumbuch SET barcode = 'R-17' WHERE id = ${A}`);
    server.fail('daUpload', { kind: 'cutReply' });
    await upload.upload('raeume', [A]);
    const [, { id: geschoss }] = server.rows('vrk_raumbuch').filter((each) => !each.geschoss);
    await sql(`UPDATE vrk_raumbuch SET geschoss = ${geschoss} WHERE id = ${A}`);
    answer = 'ist derselbe';
    await upload.upload('raeume', [A]);
    expect(rooms()).toMatchObject([{ geschoss }]);
  });

  it.each(['', 'R-17'])('is known again in another object, with the code "%s"', async (code) => {
    await sql(`UPDATE vrk_raumbuch SET barcode = '${code}' WHERE id = ${A}`);
    server.fail('daUpload', { kind: 'cutReply' });
    await upload.upload('raeume', [A]);
    const [{ objekt_id }] = rooms();
    const floor = server
      .rows('vrk_raumbuch')
      .find((each) => !each.geschoss && each.objekt_id !== objekt_id)!;
    await sql(`UPDATE vrk_raumbuch SET objekt_id = ${floor.objekt_id}, geschoss = ${floor.id},
      gebaeude = ${floor.gebaeude} WHERE id = ${A}`);
    answer = 'ist derselbe';
    await upload.upload('raeume', [A]);
    expect(rooms()).toMatchObject([{ objekt_id: floor.objekt_id, geschoss: floor.id }]);
  });

  it.each([
    [
      'by an upload that breaks off',
      () => {
        server.fail('daUpload', { kind: 'cutRequest' });
        return upload.upload('raeume', [A]);
      },
    ],
    [
      'before a download of the account',
      () => TestBed.inject(UnclearUploads).settlePlaces(new UploadResults()),
    ],
  ])(
    'leaves what the user has entered on his second device since it was known again %s',
    async (_, knownAgain) => {
      server.fail('daUpload', { kind: 'cutReply' });
      await upload.upload('raeume', [A]);
      answer = 'ist derselbe';
      await knownAgain();
      const [there] = rooms();
      const call = await colleague(server);
      await call('daUpload', { raume: [{ ...there, online_id: there.id, umfang: 12 }] });
      answer = 'hier lassen';
      await upload.upload('raeume', [there.id]);
      expect(asked.at(-1)).toMatch(/: Umfang \(hier leer, dort 12\)$/);
      expect(rooms()).toMatchObject([{ umfang: 12 }]);
    },
  );

  it('is asked about as long as nobody can tell who has changed it, as it went up from a full storage', async () => {
    await sql(`CREATE TEMP TRIGGER full BEFORE INSERT ON lokal_notes WHEN NEW.note LIKE 'posted %'
      BEGIN SELECT raise(FAIL, 'database or disk is full'); END`);
    server.fail('daUpload', { kind: 'cutReply' });
    await upload.upload('raeume', [A]);
    await sql('DROP TRIGGER full');
    answer = 'ist derselbe';
    await TestBed.inject(UnclearUploads).settlePlaces(new UploadResults());
    const [there] = rooms();
    const call = await colleague(server);
    await call('daUpload', { raume: [{ ...there, online_id: there.id, umfang: 12 }] });
    answer = 'hier lassen';
    await upload.upload('raeume', [there.id]);
    expect(asked.at(-1)).toMatch(/^Vielleicht haben andere das inzwischen geändert.*: Raum WC/);
    expect(rooms()).toMatchObject([{ umfang: 12 }]);
  });

  it("doesn't take the place of a colleague's of the same name", async () => {
    server.fail('daUpload', { kind: 'cutRequest' });
    await upload.upload('raeume', [A]);
    // made and sent elsewhere
    await insert(db, 'vrk_raumbuch', { ...room, id: B, in_bearbeitung: 1 });
    await upload.upload('raeume', [B]);
    await sql('DELETE FROM vrk_raumbuch WHERE flaeche = 17 AND online_id > 0');
    await sql("DELETE FROM lokal_notes WHERE kind = 'raeume' AND record_id < 1000000");
    answer = 'hier lassen';
    await upload.upload('raeume', [A]);
    expect([rooms().length, await here()]).toEqual([1, [{ bezeichnung: 'WC', in_bearbeitung: 1 }]]);
    answer = 'ist ein anderer';
    await upload.upload('raeume', [A]);
    expect(rooms()).toHaveLength(2);
  });

  it('is asked about when it can have got another code there', async () => {
    await sql(`UPDATE vrk_raumbuch SET barcode = 'R-17' WHERE id = ${A}`);
    server.fail('daUpload', { kind: 'cutReply' });
    await upload.upload('raeume', [A]);
    const [there] = rooms();
    const relabelled = { ...there, online_id: there.id, barcode: 'R-99' };
    await (
      await colleague(server)
    )('daUpload', { raume: [relabelled] });
    answer = 'hier lassen';
    await upload.upload('raeume', [A]);
    expect([asked.length, rooms().length]).toEqual([3, 1]);
  });

  it.each([
    ['the line was found dead', new HttpError('stalled')],
    ['a gateway had given up', new HttpError('status', 504)],
  ])('is there once when the server was still at work after %s', async (_, failure) => {
    await sql(`UPDATE vrk_raumbuch SET barcode = 'R-17' WHERE id = ${A}`);
    server.fail('daUpload', { kind: 'slow', ms: 1000 });
    const http = TestBed.inject(Http);
    const json = http.json.bind(http);
    let late: Promise<unknown> | undefined;
    vi.spyOn(http, 'json').mockImplementation(async (address, call) => {
      const reply = json(address, call);
      if (late || !address.includes('daUpload')) return reply as never;
      late = reply;
      throw failure;
    });
    await upload.upload('raeume', [A]);
    answer = 'hier lassen';
    await upload.upload('raeume', [A]);
    await late;
    answer = 'ist derselbe';
    await upload.upload('raeume', [A]);
    expect(rooms()).toHaveLength(1);
  });

  it('goes up without a question when the server has nothing with its code', async () => {
    await sql(`UPDATE vrk_raumbuch SET barcode = 'R-17' WHERE id = ${A}`);
    server.fail('daUpload', { kind: 'cutRequest' });
    await upload.upload('raeume', [A]);
    await upload.upload('raeume', [A]);
    expect([asked.length, rooms().length]).toEqual([2, 1]);
  });
});
