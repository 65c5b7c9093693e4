/*
 * Tests the parent ids that a defect goes up with, and then uploads of faults, tickets, defects,
 * meters and equipment from a local database to a trial server. The device tests insert rows, send
 * them, and compare the returned pairs, the server's rows and what remains in local tables and
 * folders. Much of this is about what has to stay: records edited on their way, not confirmed, or
 * waiting for a place or an evaluation.
 */
import { TestBed } from '@angular/core/testing';
import { firstValueFrom } from 'rxjs';

import { day } from '../../../../../server/portfolio/day';
import type { TrialServer } from '../../../../../server/server';
import { A, addPhotoFile, B, C } from '../../../../testing/places';
import { insert, row } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { Files } from '../../../platform/files';
import { DbService } from '../../db/db.service';
import type { Row } from '../../db/schema';
import { ELEMENTS } from '../../elements/kinds';
import { Server } from '../../server/call';
import { SharedService } from '../../state/shared.service';
import { zbbildertasks } from '../evaluations/assessment-pictures';
import { UploadResults } from '../upload/upload-results';
import { defectEntry } from './defect-records';
import type { ParentPair } from './module-records';
import { ModuleUpload } from './module-upload.service';

/**
 * Both share one `altID`, once as a number and once as a text, so just `typ` tells which of them a
 * `qs_id` means.
 */
const pairs: ParentPair[] = [
  { altID: A, neuID: 1, typ: 'bew_rb' },
  { altID: String(A), neuID: '2', typ: 'qs' },
];
const none = { zb_id: 0, qs_id: 0, qc_id: 0, akt_id: 0 };

// A known defect sends zeros for its parents. Without pairs a `qs_id` of A becomes 0, as it is a
// number given on this device, while 7 and 3 stay. With pairs the first column above zero counts,
// in the order `zb_id`, `qs_id`, `akt_id`, `qc_id`: the assessment's defect sends `zb_id` 3 and
// drops its `qs_id`. A parent that no pair names gives 0.
it.each<[string, Partial<Row<'vrk_mangel'>>, ParentPair[], object]>([
  ['a known defect', { online_id: 7, qs_id: A }, [], none],
  ['a new one by itself', { qs_id: 7, akt_id: 3 }, [], { ...none, qs_id: 7, akt_id: 3 }],
  ['one of a check that was deleted here', { qs_id: A, akt_id: 3 }, [], { ...none, akt_id: 3 }],
  ['one of a service check', { qs_id: A }, pairs, { ...none, qs_id: 2 }],
  ['one of an assessment', { qs_id: A, zb_id: A }, [{ altID: A, neuID: 3 }], { ...none, zb_id: 3 }],
  ['one whose parent is missing', { qc_id: B }, pairs, none],
])('sends %s with its parent', (_, given, parents, expected) => {
  const defect = { ...none, online_id: 0, ...given } as Row<'vrk_mangel'>;
  expect(defectEntry(defect, parents)).toMatchObject(expected);
});

describe('on a device', () => {
  let server: TrialServer;
  let db: DbService;
  let files: Files;
  let upload: ModuleUpload;

  beforeEach(async () => {
    server = await signedIn();
    db = TestBed.inject(DbService);
    files = TestBed.inject(Files);
    upload = TestBed.inject(ModuleUpload);
  });
  afterEach(() => server.close());

  const sql = async (text: string) =>
    (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
  // Searches by text because the new id isn't known beforehand, and returns a list so that a
  // duplicate would show.
  const onServer = (text: string) =>
    server.rows('vrk_stoerung').filter(({ beschreibung }) => beschreibung === text);

  const inFolder = async (pfad: string) => (await files.list(pfad)).map(({ name }) => name);

  it('keeps a fault that was changed on its way, and sends it again as the same', async () => {
    await insert(db, 'vrk_stoerung', { id: A, beschreibung: 'Laut' });
    const gateway = TestBed.inject(Server);
    const call = gateway.call.bind(gateway);
    // The edit happens after the server has stored the old text and before the upload sees the
    // reply. `editedSince` then finds a row that differs from what was sent, so it is given its
    // `online_id` but not put away.
    vi.spyOn(gateway, 'call').mockImplementationOnce(async (...args) => {
      const reply = await call(...args);
      await sql("UPDATE vrk_stoerung SET beschreibung = 'Sehr laut'");
      return reply;
    });
    // it hasn't left the device: its lock has to stay
    expect(await upload.send('stoerungen', [A])).toEqual([]);
    const [{ id: neuID }] = onServer('Laut');
    expect(await sql('SELECT id, online_id FROM vrk_stoerung')).toEqual([
      { id: A, online_id: neuID },
    ]);

    // With the `online_id` from the first upload the server changes its row instead of adding a
    // second one, so the old text is gone there.
    expect(await upload.send('stoerungen', [A])).toMatchObject([{ altID: A, neuID }]);
    expect([onServer('Laut').length, onServer('Sehr laut').length]).toEqual([0, 1]);
    expect(await sql('SELECT id FROM vrk_stoerung')).toEqual([]);
  });

  it('keeps a fault that the reply names without an id', async () => {
    await insert(db, 'vrk_stoerung', { id: A, beschreibung: 'Laut' });
    // The reply does name A, but a `neuID` of 0 confirms nothing. Putting the row away on `altID`
    // alone would lose the fault.
    vi.spyOn(TestBed.inject(Server), 'call').mockResolvedValue({ ids: [{ altID: A, neuID: 0 }] });
    const results = new UploadResults();
    expect(await upload.send('stoerungen', [A], { results })).toEqual([]);
    expect([results.complete, await sql('SELECT id FROM vrk_stoerung')]).toEqual([
      false,
      [{ id: A }],
    ]);
  });

  it('sends a fault once, though upload was tapped twice', async () => {
    await insert(db, 'vrk_stoerung', { id: A, beschreibung: 'Laut' });
    // Neither call waits for the other here; `inTurn` has to keep the second from sending the row
    // that the first is still sending.
    await Promise.all([upload.send('stoerungen', [A]), upload.send('stoerungen', [A])]);
    expect(onServer('Laut')).toHaveLength(1);
  });

  it('keeps a ticket at a room that the server does not know', async () => {
    await insert(db, 'vrk_raumbuch', { id: A, bezeichnung: 'Keller' });
    const ticket = { typ: 'raum', target: A, beschreibung: 'Umzug' };
    // Both targets have the number A, but `typ` tells what it counts. For the first it is the
    // unsent room, while the second means an installation and goes up, although the call fails
    // because of the first.
    await insert(db, 'vrk_ticket', { ...ticket, id: A }, { ...ticket, id: B, typ: 'anlage' });
    await expect(upload.send('ticket', [A, B])).rejects.toThrow(
      /Der Ort .*: Ticket Umzug<br>In „Räume“ wartet: Etage Keller$/,
    );
    expect(await sql('SELECT id FROM vrk_ticket')).toEqual([{ id: A }]);
  });

  it.each([
    ['vrk_zustandsbewertung', 'zb_id', 'zb_id'],
    ['vrk_audits', 'id', 'qs_id'],
    ['vrk_raumbuch_quickcheck', 'id', 'qc_id'],
  ] as const)('keeps the defects of a new row of %s until that goes up', async (table, key, of) => {
    await insert(db, table, { [key]: A });
    const riss = { bezeichnung: 'Riss', [of]: A };
    // The defect B has an `online_id`, so it goes up without its evaluation; A is new and has to
    // wait.
    await insert(db, 'vrk_mangel', { ...riss, id: A }, { ...riss, id: B, online_id: 7 });
    await expect(upload.send('mangel', [A, B])).rejects.toThrow(
      /Geht mit der zugehörigen Bewertung hoch: Mangel Riss<br>In „/,
    );
    expect(await sql('SELECT id FROM vrk_mangel')).toEqual([{ id: A }]);
    // the same upload can bring the evaluation after it was held back
    const results = new UploadResults();
    await upload.send('mangel', [A], { results });
    const parents = [{ altID: A, neuID: 12 }];
    // The call before has noted this defect as held in the same `results`. That must not count as
    // settled, or the row would be filtered out before it is sent with its parent.
    const [{ neuID }] = await upload.send('mangel', [A], { parents, results });
    expect(server.rows('vrk_mangel').find(({ id }) => id === neuID)).toMatchObject({ [of]: 12 });
  });

  it('sends no id of a place that was deleted here, and keeps what was in a deleted object', async () => {
    await insert(db, 'vrk_objekte', { id: A, online_id: 1 });
    // No local row exists for the building and the room B, so their ids go up as 0. The object A
    // is there and known to the server, and 5 is no number of this device, so both are kept.
    const place = { objekt_id: A, geb_id: B, raum_id: B, anlage_id: 5, beschreibung: 'Laut' };
    await insert(db, 'vrk_stoerung', { ...place, id: A }, { ...place, id: B, objekt_id: B });
    await expect(upload.send('stoerungen', [A, B])).rejects.toThrow(
      /Das Objekt dazu gibt es hier nicht mehr: Störung Laut$/,
    );
    expect(onServer('Laut')).toMatchObject([{ objekt_id: A, geb_id: 0, raum_id: 0, anlage_id: 5 }]);
    expect(await sql('SELECT id FROM vrk_stoerung')).toEqual([{ id: B }]);
  });

  it('takes away the copies of pictures that the server has, and nothing else', async () => {
    // The second name has no file, which must not fail the upload. The third leads out of the
    // record's folder and must not delete `other.jpg` there.
    const bilderliste = JSON.stringify(['server.jpg', 'gone.jpg', '../m1/other.jpg']);
    // The evaluation column decides on the folder: `zb_id` leads to `zbmglbilder`, `qc_id` to
    // `qcmglbilder`, neither to `mglbilder`.
    const defects = [
      { id: A, online_id: 1, bilderliste },
      { id: B, online_id: 2, bilderliste, zb_id: 4 },
      { id: C, online_id: 3, bilderliste, qc_id: 4 },
    ];
    await insert(db, 'vrk_mangel', ...defects.map((each) => row('vrk_mangel', each)));
    const folders = [
      await addPhotoFile(files, 'mglbilder', A, 'server.jpg'),
      await addPhotoFile(files, 'zbmglbilder', B, 'server.jpg'),
      await addPhotoFile(files, 'qcmglbilder', C, 'server.jpg'),
      await addPhotoFile(files, 'mglbilder', A, 'own.jpg'),
      await addPhotoFile(files, 'mglbilder', 1, 'other.jpg'),
    ];
    await upload.send('mangel', [A, B, C]);
    // The first and the fourth entry are the same folder, where `own.jpg` stays because the list
    // from the server doesn't name it.
    expect(await Promise.all(folders.map(inFolder))).toEqual([
      ['own.jpg'],
      [],
      [],
      ['own.jpg'],
      ['other.jpg'],
    ]);
  });

  it.each([
    ['stoerungen', 'stobilder'],
    ['ticket', 'ticketbilder'],
  ] as const)('takes away the copies of pictures that came with %s too', async (kind, tp) => {
    const known = { id: A, online_id: 1, bilderliste: '["server.jpg"]' };
    await insert(db, ELEMENTS[kind].table as 'vrk_ticket', known);
    const folder = await addPhotoFile(files, tp, A, 'server.jpg');
    await upload.send(kind, [A]);
    expect(await inFolder(folder)).toEqual([]);
  });

  it('says on the way that defects go up, which often come along with something else', async () => {
    await insert(db, 'vrk_mangel', { id: A });
    await upload.send('mangel', [A]);
    const { textSubject } = TestBed.inject(SharedService);
    // Subscribing after the upload works because the subject hands its latest value to a new
    // subscriber.
    expect(await firstValueFrom(textSubject)).toBe('Die Mängel werden hochgeladen');
  });

  it('has the pictures of assessed installations sent that the server knows', async () => {
    // The first is found by its object 9, the others by the installations 5 and A. Just the second
    // becomes due, as it alone has an `onlineid`.
    await insert(
      db,
      'bilder_protokoll',
      { id: 1, tp: 'zbmnbilder', objekt_id: 9 },
      { id: 2, tp: 'anlagen', lokalid: 5, onlineid: 5 },
      { id: 3, tp: 'anlagen', lokalid: A },
    );
    expect(await zbbildertasks(db, [9], [5, A])).toEqual([1, 2, 3]);
    expect(await sql('SELECT id FROM bilder_protokoll WHERE tosend = 1')).toEqual([{ id: 2 }]);
  });

  it('sends meters with their readings whole, and keeps one in a place that has yet to go up', async () => {
    const [known] = server.rows('vrk_energie');
    const reading = {
      id: 99,
      ev_datum: `${day(0)}T08:00:00.000Z`,
      ev_zaehlerstand: 99999,
      online_id: 0,
    };
    const readings = [...(JSON.parse(known.verbrauch!) as object[]), reading];
    // The meter goes up under its `online_id`, so the pair gives back the id that the server had
    // already. The second one is in a room that is still unsent and has to stay.
    await insert(
      db,
      'vrk_energie',
      { ...known, id: A, online_id: known.id, verbrauch: JSON.stringify(readings) },
      { id: B, e_bezeichnung: 'Im neuen Raum', raum_id: A },
    );
    await insert(db, 'vrk_energie_spez', { target_id: A, spez_id: 32, value: 'Stadtwerke' });
    await insert(db, 'vrk_spezifikationen', { id: 32, speztyp: 'energie' });
    await insert(db, 'vrk_raumbuch', { id: A });

    const results = new UploadResults();
    const pairs = await upload.send('energie', [A, B], { results });
    expect(pairs.map(({ altID, neuID }) => [altID, neuID])).toEqual([[A, known.id]]);
    const by = [{ id: A, floor: true }];
    expect(results.left).toMatchObject([{ name: 'Im neuen Raum', why: 'placefirst', by }]);
    expect(await sql('SELECT id FROM vrk_energie')).toEqual([{ id: B }]);
    expect(await sql('SELECT id FROM vrk_energie_spez')).toEqual([]);

    // The older readings have to come back exactly as they were; the new one is stored with its
    // day, without the time.
    const stored = JSON.parse(server.rows('vrk_energie')[0].verbrauch!) as object[];
    expect(stored.slice(0, -1)).toEqual(readings.slice(0, -1));
    expect(stored.at(-1)).toMatchObject({ ev_datum: day(0), ev_zaehlerstand: 99999 });
    const values = server
      .rows('vrk_energie_spez')
      .filter(({ target_id }) => target_id === known.id);
    expect(values.map(({ value }) => value)).toContain('Stadtwerke');
  });

  it('sends a reading once, though the answer to the first upload was lost', async () => {
    const [known] = server.rows('vrk_energie');
    const reading = { id: 7, ev_datum: `${day(0)}T08:00:00.000Z`, ev_zaehlerstand: 10000.5 };
    const verbrauch = JSON.stringify([
      ...(JSON.parse(known.verbrauch!) as object[]),
      { ...reading, online_id: 0 },
    ]);
    await insert(db, 'vrk_energie', { ...known, id: A, online_id: known.id, verbrauch });
    // The server stores the reading and then answers with an error, so the device keeps the meter
    // and sends the same reading again, still with `online_id` 0. The stored text must not change
    // by that.
    server.fail('uploadEnergie', { kind: 'errorAfter' });
    await expect(upload.send('energie', [A])).rejects.toThrow();
    const stored = () => server.rows('vrk_energie')[0].verbrauch;
    const first = stored();
    expect(first).toContain('10000.5');

    await upload.send('energie', [A]);
    expect(stored()).toBe(first);
  });

  it('keeps equipment while inventories count it, and names it there by its new id', async () => {
    const item = { id: A, bezeichnung: "Beamer 'neu'", objekt_id: 2, in_bearbeitung: 1 };
    await insert(db, 'vrk_equipment', item);
    await insert(db, 'vrk_equipment', { id: B, bezeichnung: 'Im neuen Raum', raum_id: A });
    await insert(db, 'vrk_raumbuch', { id: A });
    await insert(db, 'vrk_equipment_inventur', { id: 901 });
    // This count refers to the item by its local id. Were the item put away now, the inventory
    // would lose it, so it stays with its `online_id` and the count takes over the new id.
    await insert(db, 'vrk_equipment_inventur_detail', { inventur_id: 901, equipment_id: A });
    // it was taken before the item came into another object
    await insert(db, 'bilder_protokoll', { id: 1, tp: 'eqbilder', lokalid: A, objekt_id: 1 });

    const results = new UploadResults();
    const [{ neuID }] = await upload.send('equipment', [A, B], { results });
    expect(results.left).toMatchObject([{ name: 'Im neuen Raum', why: 'placefirst' }]);
    expect(await sql('SELECT id, online_id, in_bearbeitung FROM vrk_equipment')).toEqual([
      { id: A, online_id: neuID, in_bearbeitung: 0 },
      { id: B, online_id: 0, in_bearbeitung: 0 },
    ]);
    expect(await sql('SELECT equipment_id FROM vrk_equipment_inventur_detail')).toEqual([
      { equipment_id: neuID },
    ]);
    // The queued picture also moves from object 1 to 2, where the item is now.
    expect(await sql('SELECT lokalid, objekt_id, tosend FROM bilder_protokoll')).toEqual([
      { lokalid: neuID, objekt_id: 2, tosend: 1 },
    ]);

    // Once the inventory is gone, nothing holds the item: the next upload sends it as the same
    // record and takes it off the device.
    await sql('DELETE FROM vrk_equipment_inventur');
    expect(await upload.send('equipment', [A])).toMatchObject([{ altID: A, neuID }]);
    expect(await sql('SELECT id FROM vrk_equipment')).toEqual([{ id: B }]);
  });
});
