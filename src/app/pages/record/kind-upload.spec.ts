/*
 * Runs `KindUpload` against a trial server whose replies can be made to fail, and checks what
 * happens when a record goes up again after an unclear result. Each test stores records locally,
 * breaks one call with `server.fail`, uploads once more and compares the rows of the server with
 * those left here. `asked` collects the questions put to the user, `answer` is the reply to them,
 * and `told` collects the messages. The main concern is that nothing is stored twice and nothing
 * of somebody else is overwritten unasked.
 */
import { TestBed } from '@angular/core/testing';
import { md5 } from 'js-md5';

import { colleague } from '../../../../e2e/colleague';
import type { TrialServer } from '../../../../server/server';
import { answering } from '../../../testing/answers';
import { A, addPhoto, B, C } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { listening } from '../../../testing/told';
import { Files } from '../../platform/files';
import { Store } from '../../platform/store';
import { DbService } from '../../services/db/db.service';
import { noted } from '../../services/elements/notes';
import { OverlaysService } from '../../services/screen/overlays.service';
import { ServerConnection } from '../../services/server/connection';
import { KindUpload } from './kind-upload.service';

let server: TrialServer;
let db: DbService;
let upload: KindUpload;
let asked: string[];
let told: string[];
let answer: string;
let objekt_id: number;
beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
  upload = TestBed.inject(KindUpload);
  // By default the user leaves a doubtful record on the device; tests that want it sent change
  // `answer`.
  [answer, told] = ['hier lassen', []];
  // Passed as a function, so `answer` is read when a question comes up and a test can change it
  // between two uploads.
  asked = answering(() => answer);
  const overlays = TestBed.inject(OverlaysService);
  // The general question before each upload is agreed to here and doesn't get into `asked`.
  vi.spyOn(overlays, 'confirm').mockResolvedValue(true);
  listening(told);
  // The local object takes the id of one on the server, so that uploaded records belong to an
  // object known there.
  objekt_id = server.rows('vrk_objekte')[0].id;
  await insert(db, 'vrk_objekte', { id: objekt_id, online_id: objekt_id });
});
// Each test has its own server, as `beforeEach` starts one.
afterEach(() => server.close());

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;

/** Somebody else does it. */
async function as(user: string, work: () => Promise<unknown>): Promise<void> {
  // Only the token is exchanged. The other user therefore uploads from the same local database,
  // and what they send has to be inserted here first.
  const store = TestBed.inject(Store);
  const token = store.get('token')!;
  const other = await TestBed.inject(ServerConnection).signIn(server.url, user, md5('demodemo'));
  await store.set('token', other.token);
  await work();
  await store.set('token', token);
}

/**
 * One time for all records, so that two of them can't be told apart by when they were made.
 */
const MADE = '2027-01-01 08:00:00';
/**
 * What differs between the kinds: `name` is the column that the tests correct, `call` the request
 * that they break, `by` the column with the maker, and `row` holds the values that records have in
 * common.
 */
const KINDS = {
  energie: {
    table: 'vrk_energie',
    name: 'e_bezeichnung',
    call: 'uploadEnergie',
    by: 'e_usererstellt',
    row: { e_datumerstellt: MADE, e_usererstellt: 1, barcode: 'NEU-1' },
  },
  equipment: {
    table: 'vrk_equipment',
    name: 'bezeichnung',
    call: 'uploadEq',
    by: 'erstellt_von',
    row: { erstellt_am: MADE, erstellt_von: 1, barcode: 'NEU-1', anzahl: 2 },
  },
  stoerungen: {
    table: 'vrk_stoerung',
    name: 'beschreibung',
    call: 'uploadmst',
    by: 'create_user',
    row: { create_time: MADE, create_user: 1, edit_user: 1, datum: MADE },
  },
} as const;

describe.each(Object.keys(KINDS) as (keyof typeof KINDS)[])('%s', (kind) => {
  const { table, name, call, row } = KINDS[kind];
  // The server has rows of its own, so only those with the two names used here are compared.
  const names = () =>
    server
      .rows(table)
      .map((each) => (each as unknown as Record<string, string>)[name])
      .filter((each) => ['alt', 'neu'].includes(each));
  beforeEach(() => insert(db, table, { ...row, id: A, objekt_id, [name]: 'alt' }));

  it('is there once though no answer came, as it was corrected here since', async () => {
    // The server stores the record but its answer is lost: the row is there, while the device
    // can't know it.
    server.fail(call, { kind: 'cutReply' });
    await upload.upload(kind, [A]);
    expect(names()).toEqual(['alt']);
    await sql(`UPDATE ${table} SET ${name} = 'neu'`);
    // another label than the one that the server knows
    if (kind !== 'stoerungen') await sql(`UPDATE ${table} SET barcode = 'NEU-2'`);

    await upload.upload(kind, [A]);
    // No question, one row with the corrected name instead of two, and nothing left on the device.
    expect([asked, names(), await sql(`SELECT * FROM ${table}`)]).toEqual([[], ['neu'], []]);
  });

  it('asks before it goes up once more when the server has only a like one of a colleague', async () => {
    const { by } = KINDS[kind];
    // Same values but another maker, and sent under that account, so the server ends up with a
    // like record that isn't this user's.
    await insert(db, table, { ...row, id: B, objekt_id, [name]: 'alt', [by]: 2 });
    await as('demo', () => upload.upload(kind, [B]));
    // This time the request itself is lost. The "alt" on the server is the colleague's alone.
    server.fail(call, { kind: 'cutRequest' });
    await upload.upload(kind, [A]);
    await sql(`UPDATE ${table} SET ${name} = 'neu'`);

    await upload.upload(kind, [A]);
    expect(asked).toEqual([expect.stringMatching(/keine klare Antwort.* neu$/)]);
    // Left on the device, the record changes nothing on the server.
    expect([names(), told.at(-1)]).toEqual([['alt'], 'Die Einträge sind noch auf dem Gerät.']);
    // Agreeing to send again adds a second row and leaves that of the colleague as it was.
    answer = 'noch einmal senden';
    await upload.upload(kind, [A]);
    expect(names()).toEqual(['alt', 'neu']);
  });
});

it('notes that somebody has changed a fault since, which the upload would undo', async () => {
  const { row } = KINDS.stoerungen;
  await insert(db, 'vrk_stoerung', { ...row, id: A, objekt_id, beschreibung: 'Laut' });
  server.fail('uploadmst', { kind: 'cutReply' });
  await upload.upload('stoerungen', [A]);
  // The row that the lost answer was about is the newest one on the server.
  const { id: online_id } = server.rows('vrk_stoerung').at(-1)!;
  const edited = { ...row, objekt_id, beschreibung: 'Laut', status: 1, edit_user: 2 };
  // With this `online_id` the second record stands for the same fault, as the colleague has edited
  // it.
  await insert(db, 'vrk_stoerung', { ...edited, id: B, online_id });
  await as('demo', () => upload.upload('stoerungen', [B]));

  // The sending fails too, so what is checked below comes from the comparison before it: the
  // record has got its `online_id` although it never went up again.
  server.fail('uploadmst', { kind: 'unknownToken' });
  await upload.upload('stoerungen', [A]);
  expect(await sql('SELECT id, online_id FROM vrk_stoerung')).toEqual([{ id: A, online_id }]);
  // The note is kept for this record because the server's version has another editor by now.
  expect(await noted(db, 'notLocked', 'stoerungen')).toEqual(new Set([A]));
});

it('asks about a fault that its maker has changed on another device since, as it is there', async () => {
  const { row } = KINDS.stoerungen;
  await insert(db, 'vrk_stoerung', { ...row, id: A, objekt_id, beschreibung: 'Laut' });
  server.fail('uploadmst', { kind: 'cutReply' });
  await upload.upload('stoerungen', [A]);
  const { id: online_id } = server.rows('vrk_stoerung').at(-1)!;
  const edited = { beschreibung: 'Sehr laut', edit_time: '2027-01-01 09:00:00' };
  // Carries the `online_id` of the first record, so its upload changes that row on the server and
  // adds none.
  await insert(db, 'vrk_stoerung', { ...row, ...edited, id: B, objekt_id, online_id });
  await upload.upload('stoerungen', [B]);

  // From here on the default answers of the helper apply, and they lead to sending.
  asked = answering();
  await upload.upload('stoerungen', [A]);
  // First comes what the server has now, then the values that differ on both sides.
  expect(asked).toEqual([
    expect.stringMatching(/hat der Server jetzt: Störung Sehr laut/),
    expect.stringContaining('(hier Laut, dort Sehr laut)'),
  ]);
  // Still the same row, now with the text from this device.
  expect(server.rows('vrk_stoerung').at(-1)).toMatchObject({ id: online_id, beschreibung: 'Laut' });
});

it('takes no fault for another one that this user has made in the same second', async () => {
  const fault = { ...KINDS.stoerungen.row, objekt_id, beschreibung: 'Licht aus' };
  // The two faults differ only in their room.
  await insert(
    db,
    'vrk_stoerung',
    { ...fault, id: A, raum_id: 1 },
    { ...fault, id: B, raum_id: 2 },
  );
  await upload.upload('stoerungen', [A]);
  // The second fault never arrives, so the like one on the server is the first.
  server.fail('uploadmst', { kind: 'cutRequest' });
  await upload.upload('stoerungen', [B]);
  answer = 'noch einmal senden';
  await upload.upload('stoerungen', [B]);
  const sent = server.rows('vrk_stoerung').filter((each) => each.beschreibung === 'Licht aus');
  // One question, and each room has its own fault in the end.
  expect([asked.length, sent.map(({ raum_id }) => raum_id)]).toEqual([1, [1, 2]]);
});

it('sends what the server surely has not stored, and of other records what the user agrees to', async () => {
  const made = { objekt_id, anzahl: 1, erstellt_von: 1 };
  await insert(db, 'vrk_equipment', { ...made, id: A, bezeichnung: 'Säge', barcode: 'NEU-1' });
  // The request is lost and the server has no like item, so the next upload needs no question.
  server.fail('uploadEq', { kind: 'cutRequest' });
  await upload.upload('equipment', [A]);
  await upload.upload('equipment', [A]);
  expect([asked, server.rows('vrk_equipment').at(-1)!.bezeichnung]).toEqual([[], 'Säge']);

  const defect = { objekt_id, bezeichnung: 'Rost' };
  await insert(db, 'vrk_mangel', { ...defect, id: A }, { ...defect, id: B, bezeichnung: 'Moos' });
  // The server passes over the first defect, so only "Moos" leaves the device.
  server.fail('uploadmst', { kind: 'skips', id: A });
  await upload.upload('mangel', [A, B]);
  await insert(db, 'vrk_mangel', { ...defect, id: C, bezeichnung: 'Riss' });
  // "Rost" has an open result from the upload before and is asked about; "Riss" is new and goes up
  // without a question.
  await upload.upload('mangel', [A, C]);
  expect(asked).toEqual([expect.stringMatching(/: Mangel Rost$/)]);
  expect(told.at(-1)).toBe('1 Eintrag ist hochgeladen.');
  expect(await sql('SELECT bezeichnung FROM vrk_mangel')).toEqual([{ bezeichnung: 'Rost' }]);
});

it('takes one item of the server for one here only, though two have had its label', async () => {
  const item = { ...KINDS.equipment.row, objekt_id };
  // Both carry the same label, as it comes from the shared row.
  await insert(
    db,
    'vrk_equipment',
    { ...item, id: A, bezeichnung: 'Säge' },
    { ...item, id: B, bezeichnung: 'Bohrer' },
  );
  // "Säge" is stored without an answer, "Bohrer" doesn't arrive at all. One item on the server now
  // fits both records here.
  server.fail('uploadEq', { kind: 'cutReply' });
  await upload.upload('equipment', [A]);
  server.fail('uploadEq', { kind: 'cutRequest' });
  await upload.upload('equipment', [B]);
  answer = 'noch einmal senden';
  await upload.upload('equipment', [A, B]);
  const names = server.rows('vrk_equipment').map(({ bezeichnung }) => bezeichnung);
  // "Säge" was matched with the stored item and "Bohrer" was added, so neither is missing or there
  // twice.
  expect(names.slice(-2)).toEqual(['Säge', 'Bohrer']);
});

/** The second one doesn't arrive. */
async function sendTwoWithOneLabel(): Promise<void> {
  // The first item goes up and leaves the device. The second has its label, so afterwards the
  // server has a like item that isn't the one waiting here.
  const item = { ...KINDS.equipment.row, objekt_id };
  await insert(db, 'vrk_equipment', { ...item, id: A, bezeichnung: 'Säge' });
  await upload.upload('equipment', [A]);
  await insert(db, 'vrk_equipment', { ...item, id: B, bezeichnung: 'Bohrer' });
  server.fail('uploadEq', { kind: 'cutRequest' });
  await upload.upload('equipment', [B]);
}

it('asks before an item takes the place of one that this user has sent with the same label', async () => {
  await sendTwoWithOneLabel();
  // Says that the item on the server is a different one, so "Bohrer" is added beside it.
  answer = 'ist ein anderer';
  await upload.upload('equipment', [B]);
  expect(asked).toEqual([expect.stringMatching(/hat der Server jetzt: Equipment Säge</)]);
  const names = server.rows('vrk_equipment').map(({ bezeichnung }) => bezeichnung);
  expect(names.slice(-2)).toEqual(['Säge', 'Bohrer']);
});

it('sends nothing when the question about a like one is left', async () => {
  await sendTwoWithOneLabel();
  // This one has never been sent and would raise no question by itself.
  await insert(db, 'vrk_equipment', { id: C, objekt_id, bezeichnung: 'Leiter' });
  // Stands for closing the question without a choice. That stops the whole upload, also for the
  // item that wasn't asked about.
  vi.mocked(TestBed.inject(OverlaysService).choose).mockResolvedValue(undefined);
  await upload.upload('equipment', [B, C]);
  expect(server.rows('vrk_equipment').at(-1)!.bezeichnung).toBe('Säge');
});

it('asks before a new meter takes the place of what was changed there since its lost answer', async () => {
  await insert(db, 'vrk_energie', { ...KINDS.energie.row, id: A, objekt_id, e_faktor: '1.00' });
  server.fail('uploadEnergie', { kind: 'cutReply' });
  await upload.upload('energie', [A]);
  const meter = server.rows('vrk_energie').at(-1)!;
  const call = await colleague(server);
  // A colleague changes the factor of the stored meter, from 1.00 to 20.00, while this device
  // still waits for its answer.
  await call('uploadEnergie', { eqs: [{ ...meter, online_id: meter.id, e_faktor: '20.00' }] });
  answer = 'hier lassen';
  await upload.upload('energie', [A]);
  // The question names the field with both values, shown without their trailing zeros.
  expect(asked).toEqual([expect.stringMatching(/Faktor \(hier 1, dort 20\)$/)]);
  // The colleague's factor stays, as the meter was left on the device.
  expect(server.rows('vrk_energie').at(-1)).toMatchObject({ e_faktor: '20.00' });
});

it('asks about new equipment where the server does not say whether it has it', async () => {
  await insert(db, 'vrk_equipment', { ...KINDS.equipment.row, id: A, objekt_id });
  // Counted beforehand: the first upload adds one item, and the second must add no more.
  const count = server.rows('vrk_equipment').length;
  server.fail('uploadEq', { kind: 'cutReply' });
  await upload.upload('equipment', [A]);
  // The lookup of what the server has comes back empty, so the device can't tell whether the item
  // arrived.
  server.fail('loadEq', { kind: 'emptyReply' });
  answer = 'hier lassen';
  await upload.upload('equipment', [A]);
  expect([asked.length, server.rows('vrk_equipment').length]).toEqual([1, count + 1]);
});

it('asks about a meter that somebody has renamed on the server since', async () => {
  const meter = { ...KINDS.energie.row, objekt_id, e_bezeichnung: 'Strom' };
  await insert(db, 'vrk_energie', { ...meter, id: A });
  server.fail('uploadEnergie', { kind: 'cutReply' });
  await upload.upload('energie', [A]);
  const { id: online_id } = server.rows('vrk_energie').at(-1)!;
  // The renamed meter has the `online_id` of the first, so its upload changes that row.
  await insert(db, 'vrk_energie', { ...meter, id: B, online_id, e_bezeichnung: 'Strom Halle 2' });
  await as('demo', () => upload.upload('energie', [B]));
  await upload.upload('energie', [A]);
  // It is recognised in spite of its new name, and the question shows that name.
  expect(asked).toEqual([expect.stringMatching(/hat der Server jetzt: .*Strom Halle 2</)]);
});

it('sends a photo that an earlier upload left behind, though its record is still here', async () => {
  // the whole stock is here
  await insert(db, 'vrk_equipment', { id: 1, online_id: 1, online: 0 });
  await insert(db, 'vrk_equipment', { ...KINDS.equipment.row, id: A, objekt_id });
  await addPhoto(db, TestBed.inject(Files), 'eqbilder', A);
  // The photo fails, so the server has none after the first upload.
  server.fail('uploaddatei', { kind: 'errorBefore' });
  await upload.upload('equipment', [A]);
  const photos = () => server.rows('server_photos' as never).length;
  expect(photos()).toBe(0);
  // Marks the item as changed here, as if it had been edited between the two uploads.
  await sql(`UPDATE vrk_equipment SET anmerkung = 'neu', in_bearbeitung = 1 WHERE id = ${A}`);
  await upload.upload('equipment', [A]);
  // The photo has gone along with the second upload of its item, once.
  expect([told.at(-1), photos()]).toEqual(['1 Eintrag ist hochgeladen.', 1]);
});

it('sends photos of standard measures that stayed behind, not those of evaluations', async () => {
  const files = TestBed.inject(Files);
  await insert(db, 'vrk_massnahmen', { id: A, objekt_id, mn_art: 'Standart' });
  await addPhoto(db, files, 'stmnbilder', A);
  // Leaves one photo of each kind waiting for a record 5 that isn't part of this upload.
  for (const tp of ['stmnbilder', 'mnbilder'] as const)
    await addPhoto(db, files, tp, 5, { onlineid: 5, tosend: 1 });
  await upload.upload('massnahmen', [A]);
  // Only `stmnbilder` go along as leftovers with standard measures, so the photo of the other kind
  // is still queued.
  expect(await sql('SELECT tp, lokalid FROM bilder_protokoll')).toEqual([
    { tp: 'mnbilder', lokalid: 5 },
  ]);
});
