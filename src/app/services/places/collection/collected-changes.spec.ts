import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { colleague } from '../../../../../e2e/colleague';
import type { TrialServer } from '../../../../../server/server';
import { answering } from '../../../../testing/answers';
import { downloadPlaces } from '../../../../testing/downloaded';
import { A, addPhoto } from '../../../../testing/places';
import { danglingReferences } from '../../../../testing/references';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { listening } from '../../../../testing/told';
import { Files } from '../../../platform/files';
import { DbService } from '../../db/db.service';
import { OverlaysService } from '../../screen/overlays.service';
import { Server } from '../../server/call';
import { UploadResults } from '../../transfer/upload/upload-results';
import { ChangeMarks } from '../register/change-marks.service';
import { RecordRefresh } from '../register/record-refresh.service';
import { UpdateRun } from '../sync/update-run.service';
import { CheckOut } from './check-out.service';
import { ObjectUpload } from './object-upload.service';

let server: TrialServer;
let db: DbService;
let asked: string[];
let told: string[];
let answer: string;
let objekt_id: number;
/** How often somebody else has sent something. */
let others: number;
/** Two rooms of an object that is out for data collection. */
let [here, there]: number[] = [];

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  others = 0;
  [asked, told, answer] = [[], listening(), 'trotzdem hochladen'];
  answering(() => answer, asked);
  vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValue(true);
  await downloadPlaces(server, db);
  const [object] = server.rows('vrk_objekte');
  objekt_id = object.id;
  const rooms = server.rows('vrk_raumbuch').filter((each) => each.objekt_id === objekt_id);
  [here, there] = rooms.filter(({ geschoss }) => geschoss).map(({ id }) => id);
  expect(await TestBed.inject(CheckOut).checkOut([object])).toBe(true);
});
afterEach(async () => {
  expect(await danglingReferences(db)).toEqual([]);
  await server.close();
});

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
const rename = (id: number, name: string) =>
  sql(`UPDATE vrk_raumbuch SET bezeichnung = '${name}' WHERE id = ${id}`);
const nameOf = (id: number) =>
  server.rows('vrk_raumbuch').find((room) => room.id === id)?.bezeichnung;
const marked = async () =>
  (await sql('SELECT id FROM vrk_raumbuch WHERE in_bearbeitung = 1')).map(({ id }) => id);
const uploads = () => server.calls.filter(({ call }) => call === 'daUpload').length - others;

/** Somebody else gives a room another name. */
async function renameThere(id: number, bezeichnung: string): Promise<void> {
  const room = server.rows('vrk_raumbuch').find((each) => each.id === id)!;
  const call = await colleague(server);
  await call('daUpload', { raume: [{ ...room, online_id: id, bezeichnung }] });
  others++;
}

async function updaten(): Promise<void> {
  const results = new UploadResults();
  await TestBed.inject(UpdateRun).alone(results);
  expect([[...results.problems], results.left]).toEqual([[], []]);
}
const upload = () => TestBed.inject(ObjectUpload).upload(objekt_id);

/** What somebody does on the device while the next rooms are on their way. */
function meanwhile(work: () => Promise<unknown>): void {
  const gateway = TestBed.inject(Server);
  const call = gateway.call.bind(gateway);
  vi.spyOn(gateway, 'call').mockImplementation(async (func, params, options) => {
    const reply = await call(func, params, options);
    const isUpload = func === 'daUpload' && 'raume' in ((options?.body ?? {}) as object);
    if (isUpload) await work();
    return reply;
  });
}

it('sends nothing while nothing was changed, and photos all the same', async () => {
  await renameThere(there, 'Pumpenraum');
  await updaten();
  expect([uploads(), nameOf(there)]).toEqual([0, 'Pumpenraum']);

  // it was changed in its register while the object was out
  await sql(`UPDATE vrk_raumbuch SET in_bearbeitung = 1 WHERE id = ${here}`);
  await addPhoto(db, TestBed.inject(Files), 'raeume', here, { onlineid: here, objekt_id });
  await upload();
  expect([uploads(), nameOf(there), server.photos().length]).toEqual([0, 'Pumpenraum', 1]);
  expect([asked, told]).toEqual([[], ['1 Eintrag ist hochgeladen.']]);
  expect([await marked(), await sql('SELECT 1 FROM vrk_objekte WHERE in_bearbeitung = 1')]).toEqual(
    [[], []],
  );
});

it('sends what was changed, also an emptied field, and leaves the rest to others', async () => {
  const [{ spez_id }] = await sql(
    `SELECT spez_id FROM vrk_spezifikation_value_raum WHERE target_id = ${here}`,
  );
  const which = `target_id = ${here} AND spez_id = ${spez_id}`;
  const fields = () =>
    server.rows('vrk_spezifikation_value_raum').filter(({ target_id }) => target_id === here);
  const before = fields().length;
  await renameThere(there, 'Pumpenraum');
  await sql(`UPDATE vrk_spezifikation_value_raum SET value = '' WHERE ${which}`);
  await updaten();
  expect([uploads(), nameOf(there), fields().length]).toEqual([1, 'Pumpenraum', before - 1]);
  // the server has it now
  await updaten();
  expect(uploads()).toBe(1);
});

it.each([
  ['an object', 'objektes', 'vrk_objekte', 'kurzname', 'vrk_spezifikation_value_objekte'],
  ['a building', 'gebaeude', 'vrk_raumbuch_gebaeude', 'bezeichnung', 'vrk_spezifikation_value_geb'],
] as const)(
  'leaves the fields of %s to others while none was changed here',
  async (_, list, table, name, values) => {
    const column = table === 'vrk_objekte' ? 'id' : 'objekt_id';
    const [{ id }] = await sql(`SELECT id FROM ${table} WHERE ${column} = ${objekt_id}`);
    const record = () => server.rows(table).find((each) => each.id === id) as object;
    const fields = () =>
      server
        .rows(values)
        .filter(({ target_id }) => target_id === id)
        .map(({ spez_id, value }) => ({ spez_id, value, target_id: id }));
    const spez = fields().map((each, i) => ({ ...each, value: `neu ${i}` }));
    const call = await colleague(server);
    await call('daUpload', { [list]: [{ ...record(), online_id: id }], spez });

    await sql(`UPDATE ${table} SET ${name} = 'Neubau' WHERE id = ${id}`);
    server.fail('daUpload', { kind: 'cutReply' });
    await TestBed.inject(UpdateRun)
      .problems()
      .catch(() => '');
    await updaten();
    expect([record(), fields()]).toEqual([expect.objectContaining({ [name]: 'Neubau' }), spez]);

    await sql(`UPDATE ${values} SET value = '' WHERE target_id = ${id}`);
    await updaten();
    expect(fields()).toEqual([]);
  },
);

it('asks nothing where the server writes the same number with a comma', async () => {
  await sql(`UPDATE vrk_raumbuch SET flaeche = 1234.5 WHERE id = ${here}`);
  await updaten();
  const room = server.rows('vrk_raumbuch').find(({ id }) => id === here)!;
  const call = await colleague(server);
  await call('daUpload', { raume: [{ ...room, online_id: here, flaeche: '1.234,50' }] });
  await rename(here, 'Kesselraum');
  await upload();
  expect([asked, nameOf(here)]).toEqual([[], 'Kesselraum']);
});

it('tells a text field with "0" from an empty one', async () => {
  const [{ id }] = await sql(`SELECT id FROM vrk_anlagen WHERE objekt_id = ${objekt_id}`);
  const remark = () => server.rows('vrk_anlagen').find((each) => each.id === id)?.bemerkung;
  for (const text of ['', '0', '']) {
    await sql(`UPDATE vrk_anlagen SET bemerkung = '${text}' WHERE id = ${id}`);
    await updaten();
    expect(remark()).toBe(text);
  }
});

it.each([
  ['', false],
  [', also from a full storage', true],
])('sends what was changed back after an answer was lost%s', async (_, full) => {
  if (full)
    await sql(`CREATE TEMP TRIGGER no_room BEFORE INSERT ON lokal_notes WHEN NEW.note LIKE 'posted %'
      BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  const name = nameOf(here)!;
  await rename(here, 'Irrtum');
  server.fail('daUpload', { kind: 'cutReply' });
  await TestBed.inject(UpdateRun)
    .problems()
    .catch(() => '');
  expect(nameOf(here)).toBe('Irrtum');
  await rename(here, name);
  await updaten();
  // what went up found no room among the notes, so it can be anybody's
  expect([nameOf(here), asked.length]).toEqual([name, Number(full)]);
});

it('sends once more what was changed while it was on its way', async () => {
  await rename(here, 'Diele');
  meanwhile(() => rename(here, 'Windfang'));
  await upload();
  expect([nameOf(here), await marked()]).toEqual(['Diele', [here]]);
  vi.restoreAllMocks();
  answering(() => answer, asked);
  await updaten();
  expect([nameOf(here), await marked(), asked]).toEqual(['Windfang', [], []]);
});

it('sends a room again with the floor that the server left out', async () => {
  const [{ gebaeude }] = await sql(`SELECT gebaeude FROM vrk_raumbuch WHERE id = ${here}`);
  const floor = { id: A, objekt_id, gebaeude: Number(gebaeude), bezeichnung: 'Empore' };
  await insert(db, 'vrk_raumbuch', floor);
  await sql(`UPDATE vrk_raumbuch SET geschoss = ${A} WHERE id = ${here}`);
  server.fail('daUpload', { kind: 'skips', id: A });
  await TestBed.inject(UpdateRun).problems();
  answer = 'noch einmal senden';
  await updaten();
  const empore = server.rows('vrk_raumbuch').find(({ bezeichnung }) => bezeichnung === 'Empore')!;
  const room = server.rows('vrk_raumbuch').find(({ id }) => id === here)!;
  expect(room.geschoss).toBe(empore.id);
});

it('sends all that an older version has taken out, once', async () => {
  await sql("DELETE FROM lokal_notes WHERE note LIKE 'server %'");
  // the notes find no room: that holds up nothing
  await sql('VACUUM');
  const [{ page_count }] = await sql('PRAGMA page_count');
  await sql(`PRAGMA max_page_count = ${page_count}`);
  await updaten();
  const first = uploads();
  expect(first).toBeGreaterThan(4);
  await sql('PRAGMA max_page_count = 1000000');
  await updaten();
  const all = uploads();
  expect(all).toBeGreaterThan(first);
  await updaten();
  expect(uploads()).toBe(all);
});

it('asks also about a room that has gone up from a full storage, and that others have changed since', async () => {
  await rename(here, 'Heizungsraum');
  await sql(`CREATE TEMP TRIGGER full BEFORE INSERT ON lokal_notes
    BEGIN SELECT raise(FAIL, 'database or disk is full'); END`);
  await updaten();
  await sql('DROP TRIGGER full');
  await renameThere(here, 'Pumpenraum');
  answer = 'hier lassen';
  await upload();
  const question = /Raumname \(hier Heizungsraum, dort Pumpenraum\)/;
  expect([asked, nameOf(here)]).toEqual([[expect.stringMatching(question)], 'Pumpenraum']);
});

it('asks about what both have changed; what stays is marked and asked about again', async () => {
  await renameThere(here, 'Pumpenraum');
  await rename(here, 'Heizungsraum');
  answer = 'hier lassen';
  await upload();
  const question = /Raumname \(hier Heizungsraum, dort Pumpenraum\)/;
  expect([asked, nameOf(here)]).toEqual([[expect.stringMatching(question)], 'Pumpenraum']);
  expect(await marked()).toEqual([here]);

  answer = 'trotzdem hochladen';
  await updaten();
  expect(asked[1]).toMatch(question);
  expect([nameOf(here), await marked()]).toEqual(['Heizungsraum', []]);
});

it('asks before an installation goes back that others have moved to another object', async () => {
  const plant = () => server.rows('vrk_anlagen').find((each) => each.objekt_id === objekt_id)!;
  const { id } = plant();
  const call = await colleague(server);
  await call('daUpload', { anlagen: [{ ...plant(), online_id: id, objekt_id: objekt_id + 1 }] });
  await sql(`UPDATE vrk_anlagen SET bemerkung = 'Meine' WHERE id = ${id}`);
  answer = 'hier lassen';
  await upload();
  expect(asked).toEqual([expect.stringMatching(/: Objekt \(hier .+, dort .+\)$/)]);
  expect(server.rows('vrk_anlagen').find((each) => each.id === id)).toMatchObject({
    objekt_id: objekt_id + 1,
  });
});

it('leaves an installation to others that they have moved into it, also after a look at it here', async () => {
  const other = server.rows('vrk_anlagen').find((each) => each.objekt_id !== objekt_id)!;
  const call = await colleague(server);
  const send = (bemerkung: string) =>
    call('daUpload', { anlagen: [{ ...other, online_id: other.id, objekt_id, bemerkung }] });
  await send('');
  await TestBed.inject(RecordRefresh).refresh('anlagen', other.id);
  await send('Seine');
  await upload();
  const now = server.rows('vrk_anlagen').find(({ id }) => id === other.id);
  expect([now?.bemerkung, asked]).toEqual(['Seine', []]);
});

it.each([
  ['comes along', false],
  ['has changes on this device', true],
])(
  'leaves a component where others have moved it, also when its old installation %s',
  async (_, changed) => {
    const plant = server.rows('vrk_anlagen').filter((each) => each.objekt_id !== objekt_id);
    const part = server
      .rows('vrk_anlagen_teile')
      .find((each) => plant.some(({ id }) => id === each.anlage_id))!;
    const old = plant.find(({ id }) => id === part.anlage_id)!;
    const anlage_id = plant.find(({ id }) => id !== old.id)!.id;
    const taken = server
      .rows('vrk_objekte')
      .find(({ id }) => ![objekt_id, old.objekt_id].includes(id))!;
    const call = await colleague(server);
    await call('daUpload', { bauteile: [{ ...part, online_id: part.id, anlage_id }] });
    await call('daUpload', { anlagen: [{ ...old, online_id: old.id, objekt_id: taken.id }] });
    if (changed) {
      const set = `UPDATE vrk_anlagen_teile SET spez1 = 'Meins' WHERE id = ${part.id}`;
      await TestBed.inject(ChangeMarks).mark('teile', part.id, true, [
        { sql: set, parameters: [] },
      ]);
    }
    expect(await TestBed.inject(CheckOut).checkOut([taken])).toBe(true);
    await TestBed.inject(ObjectUpload).upload(taken.id);
    const now = server.rows('vrk_anlagen_teile').find(({ id }) => id === part.id);
    expect([now?.anlage_id, asked]).toEqual([anlage_id, []]);
    expect(await sql(`SELECT spez1 FROM vrk_anlagen_teile WHERE id = ${part.id}`)).toEqual(
      changed ? [{ spez1: 'Meins' }] : [],
    );
  },
);
