/*
 * Plays a user's upload against a trial server on which a colleague holds or changes the same
 * records, and checks when the user is asked first. The tests share one setup: sign-in, a second
 * account reached through `call`, and downloaded places. Each test edits rows on the device by
 * SQL, lets the colleague act, then runs an upload or `find()`. The outcome is read from the
 * server's rows, from `asked` (texts of the choice dialog) and from `told` (messages shown). The
 * order matters: a colleague's lock or edit has to be there before the upload looks for it.
 */
import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { colleague } from '../../../../../e2e/colleague';
import type { TrialServer } from '../../../../../server/server';
import { downloadPlaces, firstInstallation } from '../../../../testing/downloaded';
import { A } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { listening } from '../../../../testing/told';
import { wanted } from '../../../../testing/wanted';
import { stoDownload } from '../../../pages/mst/sto/sto-download';
import { DbService } from '../../db/db.service';
import { addNotes } from '../../elements/notes';
import { RecordUpload } from '../../places/register/record-upload.service';
import { UpdateRun } from '../../places/sync/update-run.service';
import { OverlaysService } from '../../screen/overlays.service';
import { Locks } from '../../server/locks';
import { DownloadRoad } from '../download/download-road.service';
import { ModuleUpload } from '../modules/module-upload.service';
import { UploadResults } from '../upload/upload-results';
import { BeforeUpload } from './before-upload.service';
import { UnguardedRecords } from './unguarded.service';

let server: TrialServer;
let db: DbService;
let call: Awaited<ReturnType<typeof colleague>>;
let told: string[];
let asked: string[];
let agrees: boolean;

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  call = await colleague(server);
  [told, asked, agrees] = [[], [], true];
  const overlays = TestBed.inject(OverlaysService);
  // `told` is handed over here, so it must be a fresh array by now and may only be filled
  // afterwards. `asked` is looked up by the spy at each call and can be replaced in the middle of
  // a test.
  listening(told);
  vi.spyOn(overlays, 'confirm').mockResolvedValue(true);
  // the first answer keeps what is here as it is
  vi.spyOn(overlays, 'choose').mockImplementation(async (text) => {
    asked.push(text);
    // False gives 0, the first answer, and true gives 1, the second, which lets the user's records
    // go up.
    return Number(agrees);
  });
  await downloadPlaces(server, db);
});
afterEach(() => server.close());

const sql = async (text: string) => (await db.query({ sql: text, parameters: [] })).rows;

describe('rooms that were changed without a network', () => {
  /** A colleague has the first one now, and had the second. */
  let ids: number[];
  beforeEach(async () => {
    const rooms = server.rows('vrk_raumbuch').filter(({ geschoss }) => geschoss > 0);
    ids = rooms.slice(0, 2).map(({ id }) => id);
    await sql(`UPDATE vrk_raumbuch SET bezeichnung = 'Mein ' || id, in_bearbeitung = 1
      WHERE id IN (${ids.join()})`);
    // Both rooms get the note, but the colleague's lock below covers only the first. So `#free`
    // gives the first its result "held" and drops it, and only the second reaches `#late`, which
    // leaves it to the user.
    await db.query(addNotes('notLocked', 'raeume', ids));
    await call('blockMstIds', { data1: [ids[0]] }, '&typ=raeume');
  });
  // Reads the server anew at each call: a name beginning with "Mein" can only have come from this
  // device.
  const replaced = () =>
    server
      .rows('vrk_raumbuch')
      .flatMap(({ id, bezeichnung }) => (bezeichnung.startsWith('Mein') ? [id] : []));

  it.each([
    ['from their register', () => TestBed.inject(RecordUpload).upload('raeume', ids)],
    ['ahead of an evaluation', async () => told.push(await TestBed.inject(UpdateRun).problems())],
  ])("take the place of a colleague's only when the user wants that: %s", async (_, upload) => {
    agrees = false;
    await upload();
    // One question for two rooms: the one that the colleague has is settled without asking, and
    // the answer 0 keeps the other here as well.
    expect([replaced(), asked.length]).toEqual([[], 1]);
    expect(asked[0]).toContain(`gilt nur Ihr Stand: Raum Mein ${ids[1]}`);

    agrees = true;
    await upload();
    expect(replaced()).toEqual([ids[1]]);
    expect(told.at(-1)).toContain(`Bearbeitet gerade jemand anders: Raum Mein ${ids[0]}`);
    expect(await sql('SELECT id FROM vrk_raumbuch WHERE in_bearbeitung = 1')).toContainEqual({
      id: ids[0],
    });

    // the server has it now as it is here
    await call('setAppNull', { data1: ids }, '&typ=raeume');
    // With the colleague's lock gone, the first room is free and still marked as changed here, so
    // now it is the one to ask about. The pattern allows no comma after its name, so a second room
    // in the list would fail the test.
    asked = [];
    await TestBed.inject(UpdateRun).problems();
    expect(asked).toEqual([
      expect.stringMatching(`gilt nur Ihr Stand: Raum Mein ${ids[0]} [^,]*$`),
    ]);
  });

  it('stay when the question before theirs is left', async () => {
    await insert(db, 'vrk_objekte', { id: A, kurzname: 'Neubau' });
    await db.query(addNotes('unclear', 'objekte', [A]));
    // Undefined is a question closed without an answer, unlike 0, which is a decision to keep. The
    // object noted as unclear brings up a question ahead of that about the rooms, and leaving it
    // has to stop them too.
    vi.mocked(TestBed.inject(OverlaysService).choose).mockResolvedValue(undefined);
    await TestBed.inject(UpdateRun).problems();
    expect(replaced()).toEqual([]);
  });

  it('stay when nobody can tell who has them', async () => {
    // When the locks of others can't be read, `#free` refuses each room that isn't among the
    // user's own locks. Both rooms share the reason, hence a single message.
    server.fail('checkSperrung', { kind: 'errorBefore' });
    await TestBed.inject(RecordUpload).upload('raeume', ids);
    expect([replaced(), told]).toEqual([[], [expect.stringContaining('Interner Fehler')]]);
  });
});

// Without a `kind` the lock query succeeds and the installation is "held"; with one it fails and
// the installation is "refused". Both branches of `#free` have to keep the components. The last
// column is the start of a regular expression.
it.each([
  ['has', undefined, 'jemand anders: '],
  ['may have', 'errorBefore', 'Interner Fehler.*'],
] as const)('keeps the components of an installation that a colleague %s', async (_, kind, why) => {
  const { anlage, teile } = firstInstallation(server);
  await sql(`UPDATE vrk_anlagen SET in_bearbeitung = 1 WHERE id = ${anlage.id}`);
  await sql(`UPDATE vrk_anlagen_teile SET bezeichnung = 'Meins' WHERE id = ${teile[0].id}`);
  await call('blockMstIds', { data1: [anlage.id] }, '&typ=anlagen');
  if (kind) server.fail('checkSperrung', { kind });
  await TestBed.inject(RecordUpload).upload('anlagen', [anlage.id]);
  const parts = server.rows('vrk_anlagen_teile').map(({ bezeichnung }) => bezeichnung);
  expect(parts).not.toContain('Meins');
  // Exactly one message, ending with the installation's name: its component stays without being
  // mentioned.
  expect(told).toEqual([expect.stringMatching(`${why}Anlage ${anlage.name}$`)]);
});

it('names only those faults of a backup that were edited on the server since', async () => {
  const faults = server.rows('vrk_stoerung').slice(0, 2);
  const ids = faults.map(({ id }) => id);
  const { fetch } = TestBed.runInInjectionContext(stoDownload);
  const download = () =>
    TestBed.inject(DownloadRoad).take('sto', wanted(ids), (_, take) => fetch([ids, []], [], take));
  await download();
  await sql("UPDATE vrk_stoerung SET beschreibung = 'Meins'");
  // The locks have to go before `noteRestored()` runs, as it notes only those records as
  // "notLocked" that the user no longer holds.
  await TestBed.inject(Locks).release('sto', ids);
  const unguarded = TestBed.inject(UnguardedRecords);
  await db.transaction((tx) => unguarded.noteRestored(tx));
  const edited = { ...faults[1], online_id: ids[1], beschreibung: 'Seins' };
  await call('uploadmst', { sto: [edited] });

  // Faults have their own ids on the device, and `find()` takes those. The server's ids are found
  // in `online_id`, by which the result is checked.
  const here = (await sql('SELECT id FROM vrk_stoerung')) as { id: number }[];
  const records = { stoerungen: here.map(({ id }) => id) };
  const late = await unguarded.find(records, new UploadResults());
  // Both faults were edited here and noted as not locked. Only the second was changed on the
  // server, so the comparison drops the first.
  expect(late.map(({ online_id }) => online_id)).toEqual([ids[1]]);

  agrees = true;
  await download();
  expect(await unguarded.find(records, new UploadResults())).toEqual([]);
});

it('replaces nothing that was entered after a backup without a question', async () => {
  const made = { id: A, online_id: 0, create_user: 1, st_anmerkung: '' };
  const fault = { ...server.rows('vrk_stoerung')[0], ...made };
  await insert(db, 'vrk_stoerung', { ...fault, st_anmerkung: 'Lager bestellt' });
  await TestBed.inject(ModuleUpload).send('stoerungen', [A]);
  // Puts the fault back as a backup would: under the same id, still new with `online_id` 0, and
  // without the remark that has gone up meanwhile.
  await insert(db, 'vrk_stoerung', fault);
  await db.transaction((tx) => TestBed.inject(UnguardedRecords).noteRestored(tx));
  const sends = async () => ({ stoerungen: [A] });
  await TestBed.inject(BeforeUpload).settle(sends, new UploadResults());
  expect(asked).toEqual([expect.stringContaining('(hier leer, dort Lager bestellt)')]);
});

it('asks once more when a colleague goes on while the question stands open', async () => {
  const [fault] = server.rows('vrk_stoerung');
  const { fetch } = TestBed.runInInjectionContext(stoDownload);
  await TestBed.inject(DownloadRoad).take('sto', wanted([fault.id]), (_, take) =>
    fetch([[fault.id], []], [], take),
  );
  await sql("UPDATE vrk_stoerung SET beschreibung = 'Meins'");
  // as his second device does, where he has uploaded it
  await TestBed.inject(Locks).release('sto', [fault.id]);
  const describe = (beschreibung: string) =>
    call('uploadmst', { sto: [{ ...fault, online_id: fault.id, beschreibung }] });
  await describe('Morgens');
  vi.mocked(TestBed.inject(OverlaysService).choose).mockImplementation(async (text) => {
    // `push` returns the new length, so only the first question has length 1 and triggers the
    // colleague's edit before it is answered. The second one gets its answer straight away, and
    // `settle()` can end.
    if (asked.push(text) === 1) await describe('Mittags');
    return 1;
  });
  const [{ id }] = (await sql('SELECT id FROM vrk_stoerung')) as { id: number }[];
  const sends = async () => ({ stoerungen: [id] });
  expect(await TestBed.inject(BeforeUpload).settle(sends, new UploadResults())).toBe(true);
  const named = (there: string) => expect.stringContaining(`dort ${there}`);
  expect(asked).toEqual([named('Morgens'), named('Mittags')]);
});

it('sends a changed fault also when the full storage takes no note of it', async () => {
  const [fault] = server.rows('vrk_stoerung');
  const { fetch } = TestBed.runInInjectionContext(stoDownload);
  await TestBed.inject(DownloadRoad).take('sto', wanted([fault.id]), (_, take) =>
    fetch([[fault.id], []], [], take),
  );
  await sql("UPDATE vrk_stoerung SET edit_time = '2027-01-01 08:00:00'");
  // Only inserts into the notes fail, other writes still work. Being temporary, the trigger
  // belongs to the connection and isn't stored in the database.
  await sql(`CREATE TEMP TRIGGER full BEFORE INSERT ON lokal_notes
    BEGIN SELECT raise(FAIL, 'database or disk is full'); END`);
  const [{ id }] = (await sql('SELECT id FROM vrk_stoerung')) as { id: number }[];
  await TestBed.inject(ModuleUpload).send('stoerungen', [id]);
  // A fault that has gone up leaves the device, so the empty table shows that it was sent.
  expect(await sql('SELECT id FROM vrk_stoerung')).toEqual([]);
});
